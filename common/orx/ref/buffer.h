#pragma once
// The counted buffers behind strings, arrays and error records.

#include "common/orx/ref/ref_count.h"

namespace orx::ref {

// The payload follows the header directly.
class alignas(std::max_align_t) BufHdr : public RefCount {
public:
    explicit BufHdr(size_t bufferSize) : bufferSize_(uint32_t(bufferSize)) {}

    size_t GetBufferSize() const { return bufferSize_; }
    void* GetPayload() { return this + 1; }
    // The bytes from an address to the end of the payload; 0 for an address outside of it.
    size_t GetRoomAt(const void* p) const {
        const uintptr_t offset = uintptr_t(p) - uintptr_t(this + 1);
        return offset < bufferSize_ ? bufferSize_ - offset : 0;
    }
    bool Contains(const void* p) const { return GetRoomAt(p) != 0; }

private:
    uint32_t bufferSize_;
};

// The capacity in bytes for a number of elements: a power of two below 4 MiB, a multiple of 4 from there on. A large
// buffer that has outgrown its capacity takes at least half as much again, so that appending stays linear.
size_t GetCapacity(size_t count, size_t elementSize = 1, size_t outgrown = 0);

// A buffer with one reference for the caller; null without memory.
template <class Hdr = BufHdr> Hdr* CreateBuffer(size_t capacity) {
    static_assert(sizeof(Hdr) == sizeof(BufHdr), "the payload begins behind a plain header");
    return CreateBlock<Hdr>(capacity, capacity);
}

// Room on the stack for a short-lived string, which moves to the heap only when it needs more.
class StackBuffer : public BufHdr {
public:
    StackBuffer() : BufHdr(size) {
        SetStatic();
        AddRef();
    }

private:
    static constexpr size_t size = 232;
    alignas(BufHdr) char payload_[size] = {};
};

}
