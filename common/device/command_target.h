#pragma once
// Sends any command to the device and gives its reply back as text.

#include "common/device/transport.h"
#include "interfaces/norpak.h"
#include "system/dispatch.h"
#include "system/events.h"

#include <list>
#include <optional>

class CKvCmdTargetImpl : public com::Dispatched<CKvCmdTargetImpl, com::Part<IKvCmdTarget>> {
public:
    CKvCmdTargetImpl(IUnknown& object, CKvTransport& transport) : Dispatched(object), transport_(transport) {}
    com::SinkList events{_IKvCmdTargetEvents::iid};

    HRESULT get_Flags(LONG* flags) override;
    HRESULT put_Flags(LONG flags) override;
    HRESULT Command(BSTR command, LONG_PTR object) override;
    HRESULT Cancel() override;
    static std::span<const com::Member<CKvCmdTargetImpl>> members();

    struct Result {
        LONG error;
        std::string_view details;
        std::optional<std::string> response; // from the status letter on, without tag
    };
    using Completion = std::function<void(const Result& result)>;
    // The number by which the command can be withdrawn; 0 when it was not sent, because an untagged one is running.
    uint64_t send(std::string_view command, Completion done);
    void withdraw(uint64_t number); // no completion follows

private:
    struct PendingCommand {
        CKvTransport::Request request;
        Completion complete;
    };
    using Commands = std::list<PendingCommand>;

    bool isUntagged() const { return flags_ & KCMD_UNTAGGED; }
    void handleReply(std::string_view reply);
    PendingCommand take(Commands::iterator command);

    CKvTransport& transport_;
    LONG flags_ = 0;
    Commands pending_; // the oldest first
    std::optional<CKvTransport::Channel> channel_;
};
