#pragma once
// An array whose copies share one buffer until one of them is written. What allocates gives false, -1 or null without
// memory and leaves the array as it was.

#include "common/orx/ref/buffer.h"

#include <algorithm>
#include <cstring>
#include <initializer_list>
#include <type_traits>

namespace orx::sl {

inline void FillElements(void* target, const void* element, size_t size, size_t count) {
    for (size_t i = 0; i < count; ++i)
        std::memcpy(static_cast<char*>(target) + i * size, element, size);
}

template <class T> struct ArrayDetails {
    struct Hdr : ref::BufHdr {
        using BufHdr::BufHdr;
        ~Hdr() override { Destroy(GetElements(), count); }
        T* GetElements() { return static_cast<T*>(GetPayload()); }

        uint32_t count = 0;
    };

    static void Construct(T* elements, size_t count) {
        for (size_t i = 0; i < count; ++i)
            new (elements + i) T();
    }
    static void Destroy(T* elements, size_t count) {
        for (size_t i = 0; i < count; ++i)
            elements[i].~T();
    }
    // Into raw memory. Elements that others hold too are copied; those that can't be copied are never shared.
    static void Transfer(T* target, T* source, size_t count, bool isShared) {
        if constexpr (std::is_trivially_copyable_v<T>) {
            if (count != 0) std::memcpy(static_cast<void*>(target), source, count * sizeof(T));
        } else {
            for (size_t i = 0; i < count; ++i) {
                if constexpr (std::is_copy_constructible_v<T>)
                    new (target + i) T(isShared ? T(source[i]) : std::move(source[i]));
                else
                    new (target + i) T(std::move(source[i]));
            }
        }
    }
};

// Indexing and range loops only read, so that they never copy a shared buffer; Edit() is the way to write.
template <class T> class Array {
public:
    Array() = default;
    Array(std::initializer_list<T> elements) { Copy(elements.begin(), elements.size()); }
    Array(const Array& other) : p_(other.p_), hdr_(other.hdr_), count_(other.count_) {
        static_assert(std::is_copy_constructible_v<T>);
        if (hdr_) hdr_->AddRef();
    }
    Array(Array&& other) noexcept { Swap(other); }
    ~Array() {
        if (hdr_) hdr_->Release();
    }
    Array& operator=(Array other) noexcept {
        Swap(other);
        return *this;
    }
    void Move(Array& source) { *this = std::move(source); }

    size_t GetCount() const { return count_; }
    bool IsEmpty() const { return count_ == 0; }
    size_t GetCapacity() const { return hdr_ ? hdr_->GetBufferSize() / sizeof(T) : 0; }
    const T* GetData() const { return p_; }
    const T& operator[](size_t index) const { return p_[index]; }
    const T& GetLast() const { return p_[count_ - 1]; }
    const T* begin() const { return p_; }
    const T* end() const { return p_ + count_; }

    // The elements in a buffer of the array's own. They are not to be written after the array has been copied again.
    T* Edit() { return Reserve(count_) ? p_ : nullptr; }

    bool Reserve(size_t count) {
        if (IsExclusive() && count <= GetCapacity()) return true;
        return (count == 0 && !hdr_) || Reallocate(std::max(count, count_), count_);
    }

    // New elements are zero.
    bool SetCount(size_t count) {
        if (count == count_) return true;
        if (!IsExclusive() || count > GetCapacity()) {
            if (count == 0) return Release(), true;
            if (!Reallocate(count, std::min(count, count_))) return false;
        }
        if (count > count_)
            Details::Construct(p_ + count_, count - count_);
        else
            Details::Destroy(p_ + count, count_ - count);
        Count(count);
        return true;
    }

    bool Append(T element) {
        if (!Reserve(count_ + 1)) return false;
        new (p_ + count_) T(std::move(element));
        Count(count_ + 1);
        return true;
    }

    // Both give the new count. The source may be a part of the array; without one, zeros are inserted.
    ptrdiff_t Copy(const T* source, size_t count) {
        const Array held = HoldIfInside(source);
        if (!SetCount(count) || !Reserve(count)) return -1;
        std::copy_n(source, count, p_);
        return ptrdiff_t(count_);
    }
    ptrdiff_t Insert(size_t index, const T* source, size_t count) {
        if (count == 0) return ptrdiff_t(count_);
        const Array held = HoldIfInside(source);
        const size_t oldCount = count_;
        if (!SetCount(oldCount + std::min(count, ref::maxAllocation))) return -1;
        T* const gap = p_ + std::min(index, oldCount);
        std::move_backward(gap, p_ + oldCount, p_ + count_);
        source ? std::copy_n(source, count, gap) : std::fill_n(gap, count, T());
        return ptrdiff_t(count_);
    }

    void Clear() { SetCount(0); } // a buffer that nobody else holds stays
    void Release() { *this = Array(); }

private:
    using Details = ArrayDetails<T>;
    using Hdr = typename Details::Hdr;

    bool IsExclusive() const { return hdr_ && hdr_->IsExclusive(); }
    void Count(size_t count) { count_ = count, hdr_->count = uint32_t(count); }
    void Swap(Array& other) { std::swap(p_, other.p_), std::swap(hdr_, other.hdr_), std::swap(count_, other.count_); }

    // With a second holder the array moves to a new buffer, and the source stays readable in the old one.
    Array HoldIfInside(const T* source) const { return hdr_ && hdr_->Contains(source) ? *this : Array(); }

    bool Reallocate(size_t capacity, size_t kept) {
        const size_t outgrown = hdr_ ? hdr_->GetBufferSize() : 0;
        Hdr* const hdr = ref::CreateBuffer<Hdr>(ref::GetCapacity(capacity, sizeof(T), outgrown));
        if (!hdr) return false;
        Details::Transfer(hdr->GetElements(), p_, kept, !IsExclusive());
        if (hdr_) hdr_->Release();
        p_ = hdr->GetElements(), hdr_ = hdr;
        Count(kept);
        return true;
    }

    T* p_ = nullptr;
    Hdr* hdr_ = nullptr;
    size_t count_ = 0;
};

}
