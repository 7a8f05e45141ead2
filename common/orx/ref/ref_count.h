#pragma once
// Counted objects, the blocks of memory that they live in, and the handle that holds one.

#include <atomic>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <new>
#include <utility>

#include <sys/single_threaded.h>

namespace orx::ref {

// Memory for free(), or null with error 1450 as the thread's last error. Sizes have 31 bits; more is refused.
void* Allocate(size_t size);
constexpr size_t maxAllocation = INT32_MAX;

// The part of a counted object that outlives it, for as long as a weak reference keeps its memory.
class Counts {
public:
    enum Flag : uint32_t {
        HeapBlock = 1, // lies in memory from Allocate
        Static = 4,    // lies on a stack or in static storage: holders copy it, they don't share it
    };

    int32_t GetRefCount() const { return strong_.load(std::memory_order_acquire); }
    // Only the sole holder of a buffer may write it.
    bool IsExclusive() const { return GetRefCount() == 1; }
    bool IsStatic() const { return flags_ & Static; }

    void AddWeakRef() { Add(weak_, 1); }
    int32_t WeakRelease(); // gives the new count; the last one frees the memory

    // An object that is a member of a counted one keeps its parent's memory. The parent must not destroy it.
    void Embed(Counts& parent);
    void SetHeapBlock(void* block);
    void SetStatic() { flags_ |= Static; }

protected:
    // A process with one thread, as the compiler is, needn't pay for locked instructions.
    static int32_t Add(std::atomic<int32_t>& count, int32_t step) {
        if (!__libc_single_threaded) return count.fetch_add(step, std::memory_order_acq_rel) + step;
        const int32_t sum = count.load(std::memory_order_relaxed) + step;
        count.store(sum, std::memory_order_relaxed);
        return sum;
    }

    std::atomic<int32_t> strong_ = 0;

private:
    std::atomic<int32_t> weak_ = 1; // all strong references together hold one
    uint32_t parentOffset_ = 0;     // back to the start of the heap block, or else to the parent's counts
    uint32_t flags_ = 0;
};

class RefCount : public Counts {
public:
    RefCount() = default;
    RefCount(const RefCount&) = delete;
    RefCount& operator=(const RefCount&) = delete;

    void AddRef() { Add(strong_, 1); }
    // Gives the new count; the last one destroys the object.
    int32_t Release() {
        const int32_t left = Add(strong_, -1);
        if (left == 0) OnLastRelease();
        return left;
    }

protected:
    virtual ~RefCount() = default;

private:
    void OnLastRelease();
};

// One strong reference. The object may be a member or a base of the counted one that keeps it alive.
template <class T> class StrongRef {
public:
    StrongRef() = default;
    StrongRef(std::nullptr_t) {}
    StrongRef(T* p, RefCount* refCount) : p_(p), refCount_(refCount) {
        if (refCount_) refCount_->AddRef();
    }
    template <std::derived_from<RefCount> U> StrongRef(U* p) : StrongRef(p, p) {}
    StrongRef(const StrongRef& other) : StrongRef(other.p_, other.refCount_) {}
    StrongRef(StrongRef&& other) noexcept
        : p_(std::exchange(other.p_, nullptr)), refCount_(std::exchange(other.refCount_, nullptr)) {}
    template <class U>
        requires std::convertible_to<U*, T*>
    StrongRef(const StrongRef<U>& other) : StrongRef(other.Get(), other.GetRefCount()) {}
    ~StrongRef() {
        if (refCount_) refCount_->Release();
    }
    StrongRef& operator=(StrongRef other) noexcept {
        std::swap(p_, other.p_);
        std::swap(refCount_, other.refCount_);
        return *this;
    }

    void Release() { *this = nullptr; }

    T* Get() const { return p_; }
    RefCount* GetRefCount() const { return refCount_; }
    T* operator->() const { return p_; }
    auto& operator*() const { return *p_; }
    explicit operator bool() const { return p_ != nullptr; }
    bool operator==(const StrongRef& other) const { return p_ == other.p_; }

private:
    T* p_ = nullptr;
    RefCount* refCount_ = nullptr;
};

// Counts a value that has no counts of its own.
template <class T> struct Box : RefCount {
    template <class... Arguments>
    explicit Box(Arguments&&... arguments) : value(std::forward<Arguments>(arguments)...) {}
    T value;
};

// A counted object with `extra` bytes behind it and one reference for the caller; null without memory.
template <class T, class... Arguments> T* CreateBlock(size_t extra, Arguments&&... arguments) {
    static_assert(alignof(T) <= alignof(std::max_align_t));
    void* block = Allocate(sizeof(T) + extra);
    if (!block) return nullptr;
    T* object = new (block) T(std::forward<Arguments>(arguments)...);
    object->SetHeapBlock(block);
    object->AddRef();
    return object;
}

// A new object of any type, in a box if it needs one; null without memory.
template <class T, class... Arguments> StrongRef<T> Create(Arguments&&... arguments) {
    if constexpr (std::derived_from<T, RefCount>) {
        StrongRef<T> object = CreateBlock<T>(0, std::forward<Arguments>(arguments)...);
        if (object) object.GetRefCount()->Release();
        return object;
    } else {
        const StrongRef<Box<T>> box = Create<Box<T>>(std::forward<Arguments>(arguments)...);
        return box ? StrongRef<T>(&box->value, box.Get()) : nullptr;
    }
}

}
