#pragma once
// Uploads an application image or a firmware file in blocks of 128 bytes.
//
//     X                    which firmware and which application do you have?
//     Q                    an upload begins ("QF": of firmware)
//     D M M D D ...        a block; blocks that the device holds already
//     T                    check it and start it ("N", "EC" for firmware)

#include "common/device/transport.h"
#include "common/device/upload_plan.h"
#include "interfaces/norik.h"
#include "system/dispatch.h"
#include "system/events.h"

#include <optional>

class CKvLoaderImpl : public com::Dispatched<CKvLoaderImpl, com::Part<IKvCachingLoader>> {
public:
    CKvLoaderImpl(IUnknown& object, CKvTransport& transport) : Dispatched(object), transport_(transport) {}
    com::SinkList events{_IKvLoaderEvents::iid};

    HRESULT Load(BSTR path, int flags) override;
    HRESULT Cancel() override;
    HRESULT get_CacheUnit(LONG* size) override;
    HRESULT put_CacheUnit(LONG size) override;
    HRESULT ClearCache() override;
    static std::span<const com::Member<CKvLoaderImpl>> members();

    void giveUp(); // an upload that runs has failed

private:
    // What the device is to answer next.
    enum class Stage { version, start, blocks, applicationEnd, confirmation, firmwareEnd, restart };

    struct Upload {
        Upload(CKvTransport& transport, CKvTransport::ReplyHandler handler) : channel(transport, std::move(handler)) {}

        int flags = 0;
        std::vector<uint8_t> image;
        Stage stage = Stage::version;
        CKvTransport::Channel channel;
        CKvTransport::Request request; // of every stage but the blocks

        std::deque<BlockRun> runs; // still to go
        uint32_t nextBlock = 0;
        std::map<uint32_t, CKvTransport::Request> sent; // by their first block
        uint32_t requests = 0, acknowledged = 0;
        int refusals = 0; // of the first block that was sent
    };

    bool isApplication() const { return upload_->flags & KLOAD_APPLICATION; }
    void ask(Stage stage, std::string_view command);
    void start();

    void handleReply(std::string_view reply);
    void handleVersion(std::string_view reply);
    std::string firmwareMismatch(std::string_view version) const;
    void handleStart(std::string_view reply);
    void handleBlockReply(std::string_view reply);
    void handleRefusedBlock(uint32_t block);
    void fillWindow();
    void handleApplicationEnd(std::string_view reply);
    void handleConfirmation(std::string_view reply);
    void handleFirmwareEnd(std::string_view reply);
    void handleRestart(std::string_view reply);

    void fireProgress(int percentage);
    void fail(char status);
    void finish(LONG error, std::string_view details);

    CKvTransport& transport_;
    std::optional<Upload> upload_;
    uint32_t window_ = 1; // blocks that the device accepts at once
    uint32_t cacheUnit_ = 0;
    std::vector<uint8_t> cachedImage_; // what the device holds, as far as this object knows
    int64_t lastProgress_ = 0;         // nanoseconds
};
