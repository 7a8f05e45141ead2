#pragma once
// The two clients of a watch: a memory reader that answers when it is told to, and the sink.

#include "common/model/value.h"
#include "interfaces/wexo.h"
#include "system/bytes.h"
#include "system/calls.h"
#include "system/object.h"
#include "system/properties.h"
#include "system/text.h"

#include <bit>
#include <deque>
#include <functional>

class LateReader final : public com::Object<IKvMemoryReader> {
public:
    static constexpr LONG noGetter = -1;
    static constexpr ULONG_PTR wholeString = KV_NONE;

    struct Request {
        LONG getter;
        ULONG_PTR address, size;
        Ref<IKvOnMemoryReadComplete> sink;
        ULONG_PTR handle;
    };

    HRESULT ReadMemory(ULONG_PTR address, ULONG_PTR size, IKvOnMemoryReadComplete* sink, ULONG_PTR* read) override {
        return ReadProperty(noGetter, address, size, sink, read);
    }
    HRESULT ReadString(ULONG_PTR address, IKvOnMemoryReadComplete* sink, ULONG_PTR* read) override {
        return ReadProperty(noGetter, address, wholeString, sink, read);
    }
    HRESULT ReadStringProperty(LONG getter, ULONG_PTR address, IKvOnMemoryReadComplete* sink,
                               ULONG_PTR* read) override {
        return ReadProperty(getter, address, wholeString, sink, read);
    }
    HRESULT ReadProperty(LONG getter, ULONG_PTR address, ULONG_PTR size, IKvOnMemoryReadComplete* sink,
                         ULONG_PTR* read) override {
        if (FAILED(refusal)) return com::fail(refusal, u"no device");
        pending.push_back({getter, address, size, sink, *read = ++reads});
        if (onCall) onCall();
        return S_OK;
    }
    HRESULT Cancel(ULONG_PTR read) override { // the answer comes all the same
        cancelled.push_back(read);
        if (onCall) onCall();
        return S_OK;
    }
    HRESULT CancelAll() override { return E_NOTIMPL; }

    // Answers the oldest request, and gives what the watch said to that.
    HRESULT answer(std::span<const BYTE> bytes, HRESULT result = S_OK) {
        const Request request = std::move(pending.front());
        pending.pop_front();
        return request.sink->OnMemoryReadComplete(request.handle, result, request.address, bytes.data(), bytes.size());
    }

    std::deque<Request> pending;
    std::vector<ULONG_PTR> cancelled;
    ULONG_PTR reads = 0;
    HRESULT refusal = S_OK;
    std::function<void()> onCall;
};

class WatchSink final : public com::Object<IKvOnWatchComplete> {
public:
    HRESULT OnWatchComplete(HRESULT result, IKvWatchValue* given) override {
        results.push_back(result);
        value = given;
        com::ErrorObject error;
        reason = com::takeErrorObject(error) && FAILED(result) ? text::narrow(error.description) : "";
        if (onComplete) onComplete();
        return E_FAIL; // which is nothing to the watch
    }

    std::vector<HRESULT> results;
    Ref<IKvWatchValue> value;
    std::string reason;
    std::function<void()> onComplete;
};

// -3, 2.5, true, "text", &1024 for a pointer, {6} for six bytes of anything else
inline std::string valueText(IKvModule& module, IKvValue& value) {
    const std::span<const BYTE> bytes = bytesOf(value);
    LONG number = 0;
    const bool isNumber = com::get(module, &IKvModule::get_MoveMgr)->CastValueToLong(&value, &number) == S_OK;
    switch (com::get(*com::get(value, &IKvValue::get_Type), &IKvType::get_Type)) {
    case EKvType_Bool: return number == 0 ? "false" : number == 1 ? "true" : "neither";
    case EKvType_Float: return text::format("%g", std::bit_cast<float>(ByteReader(bytes).read<uint32_t>()));
    case EKvType_String: return text::format("\"%s\"", textOf(ByteReader(bytes.subspan(2)).readBytes(bytes[0])));
    case EKvType_Pointer: return text::format("&%u", number);
    case EKvType_UInt32: return text::format("%u", number);
    default: return isNumber ? std::to_string(number) : text::format("{%d}", bytes.size());
    }
}

// The value of a prepared watch, or the reason why it has none. `serve` gives the bytes for a request.
template <class Serve> std::string fetchedText(IKvWatch& watch, IKvModule& module, LateReader& reader, Serve serve) {
    const auto sink = com::make<WatchSink>();
    watch.Fetch(&reader, sink.get());
    while (!reader.pending.empty())
        reader.answer(serve(reader.pending.front()));
    if (sink->results.size() != 1) return text::format("%d completions", sink->results.size());
    return sink->value ? valueText(module, *com::get(*sink->value, &IKvWatchValue::get_Value)) : sink->reason;
}
