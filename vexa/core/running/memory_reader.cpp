#include "vexa/core/running/memory_reader.h"

#include "system/errors.h"
#include "vexa/core/core.h"

namespace vexa {

CVexaMemoryReader::CVexaMemoryReader(Core& core) : core_(core) {
    core.target.readComplete.listen(listening_, std::bind_front(&CVexaMemoryReader::OnReadComplete, this));
    core.target.gone.listen(listening_, [this] {
        for (const uint32_t handle : handles())
            OnReadComplete(errors::cancelled, 0, {}, handle);
    });
}

HRESULT CVexaMemoryReader::ReadMemory(ULONG_PTR address, ULONG_PTR size, IKvOnMemoryReadComplete* onComplete,
                                      ULONG_PTR* read) {
    return issue(onComplete, read, [&](IKvDebuggee& device, LONG_PTR tag) {
        return device.ReadMemory(ULONG(address), ULONG(size), tag);
    });
}

HRESULT CVexaMemoryReader::ReadString(ULONG_PTR address, IKvOnMemoryReadComplete* onComplete, ULONG_PTR* read) {
    return issue(onComplete, read,
                 [&](IKvDebuggee& device, LONG_PTR tag) { return device.ReadString(ULONG(address), tag); });
}

HRESULT CVexaMemoryReader::ReadProperty(LONG syscall, ULONG_PTR address, ULONG_PTR size,
                                        IKvOnMemoryReadComplete* onComplete, ULONG_PTR* read) {
    return issue(onComplete, read, [&](IKvDebuggee& device, LONG_PTR tag) {
        return device.ReadProperty(syscall, ULONG(address), ULONG(size), tag);
    });
}

HRESULT CVexaMemoryReader::ReadStringProperty(LONG syscall, ULONG_PTR address, IKvOnMemoryReadComplete* onComplete,
                                              ULONG_PTR* read) {
    return issue(onComplete, read, [&](IKvDebuggee& device, LONG_PTR tag) {
        return device.ReadStringProperty(syscall, ULONG(address), tag);
    });
}

HRESULT CVexaMemoryReader::issue(IKvOnMemoryReadComplete* onComplete, ULONG_PTR* read,
                                 const std::function<HRESULT(IKvDebuggee&, LONG_PTR tag)>& request) {
    if (!core_.target) return com::fail(HRESULT_FROM_WIN32(errors::notReady));
    return com::guard([&] {
        while (nextHandle_ == 0 || pending_.contains(nextHandle_))
            ++nextHandle_;
        const uint32_t handle = nextHandle_++;
        pending_[handle] = onComplete;
        if (read) *read = handle;
        const HRESULT result = request(*core_.target.debuggee, handle);
        if (FAILED(result)) pending_.erase(handle);
        return result;
    });
}

void CVexaMemoryReader::OnReadComplete(LONG error, ULONG address, std::span<const BYTE> bytes, LONG_PTR tag) {
    const auto read = pending_.extract(uint32_t(tag));
    if (!read) return;
    if (read.mapped())
        read.mapped()->OnMemoryReadComplete(read.key(), HRESULT_FROM_WIN32(error), address, bytes.data(), bytes.size());
    if (isReading()) return;
    core_.progress(0);
    idle();
}

HRESULT CVexaMemoryReader::Cancel(ULONG_PTR read) {
    const auto found = pending_.find(uint32_t(read));
    if (found == pending_.end() || !found->second) return S_FALSE;
    const Ref<IKvOnMemoryReadComplete> dropped = std::exchange(found->second, nullptr);
    return core_.target ? core_.target.debuggee->CancelRead(LONG_PTR(read)) : S_OK;
}

HRESULT CVexaMemoryReader::CancelAll() {
    for (const uint32_t handle : handles())
        if (core_.target && pending_.contains(handle)) core_.target.debuggee->CancelRead(handle);
    return S_OK;
}

// A copy, because reads end inside the calls that cancel them.
std::vector<uint32_t> CVexaMemoryReader::handles() const {
    std::vector<uint32_t> handles;
    for (const auto& read : pending_)
        handles.push_back(read.first);
    return handles;
}

Ref<IKvOnMemoryReadComplete> CVexaMemoryReader::sink(Completion completion) {
    struct Sink : com::Object<IKvOnMemoryReadComplete> {
        explicit Sink(Completion completion) : completion(std::move(completion)) {}
        HRESULT OnMemoryReadComplete(ULONG_PTR, HRESULT result, ULONG_PTR address, const BYTE* bytes,
                                     ULONG_PTR size) override {
            return com::guard([&] { completion(result, uint32_t(address), {bytes, size}); });
        }
        Completion completion;
    };
    return com::make<Sink>(std::move(completion));
}

}
