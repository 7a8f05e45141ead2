#pragma once
// Every read of the device's memory goes through here: those of the watches, the debugger's views and the debug prints.

#include "interfaces/norpak.h"
#include "interfaces/wexo.h"
#include "system/object.h"
#include "vexa/core/notification.h"

#include <map>

namespace vexa {

class Core;

class CVexaMemoryReader : public com::Object<IKvMemoryReader> {
public:
    explicit CVexaMemoryReader(Core& core);

    HRESULT ReadMemory(ULONG_PTR address, ULONG_PTR size, IKvOnMemoryReadComplete* onComplete,
                       ULONG_PTR* read) override;
    HRESULT ReadString(ULONG_PTR address, IKvOnMemoryReadComplete* onComplete, ULONG_PTR* read) override;
    HRESULT ReadProperty(LONG syscall, ULONG_PTR address, ULONG_PTR size, IKvOnMemoryReadComplete* onComplete,
                         ULONG_PTR* read) override;
    HRESULT ReadStringProperty(LONG syscall, ULONG_PTR address, IKvOnMemoryReadComplete* onComplete,
                               ULONG_PTR* read) override;
    HRESULT Cancel(ULONG_PTR read) override; // its sink is not called
    HRESULT CancelAll() override;            // their sinks hear of it

    // A function as the sink of a read. The bytes are there during the call only.
    using Completion = std::function<void(HRESULT result, uint32_t address, std::span<const BYTE> bytes)>;
    static Ref<IKvOnMemoryReadComplete> sink(Completion completion);

    bool isReading() const { return !pending_.empty(); }
    Notification<> idle; // the last read has ended

private:
    HRESULT issue(IKvOnMemoryReadComplete* onComplete, ULONG_PTR* read,
                  const std::function<HRESULT(IKvDebuggee&, LONG_PTR tag)>& request);
    void OnReadComplete(LONG error, ULONG address, std::span<const BYTE> bytes, LONG_PTR tag);
    std::vector<uint32_t> handles() const;

    Core& core_;
    std::map<uint32_t, Ref<IKvOnMemoryReadComplete>> pending_; // by handle; a cancelled one has no sink
    uint32_t nextHandle_ = 1;
    Listening listening_;
};

}
