#pragma once

#include "modra/parts/arena.h"

#include <algorithm>
#include <cstring>

namespace modra {

// A growing array of plain values in an arena. An empty one owns no memory.
template <class T> class Sequence {
    static_assert(std::is_trivially_copyable_v<T>);

public:
    Sequence() = default;
    Sequence(const Sequence&) = delete;
    Sequence& operator=(const Sequence&) = delete;

    uint32_t size() const { return size_; }
    uint32_t capacity() const { return capacity_; }
    bool empty() const { return size_ == 0; }
    T* begin() const { return data_; }
    T* end() const { return data_ + size_; }
    T& operator[](size_t index) const { return data_[index]; }
    T& front() const { return data_[0]; }
    T& back() const { return data_[size_ - 1]; }

    // A loop that is under way goes on safely over the elements that it began with.
    void add(Arena& memory, T element) {
        if (size_ == capacity_) grow(memory, capacity_ ? size_t(capacity_) * 2 : 1);
        data_[size_++] = element;
    }
    // For a number that is known: an array that is outgrown stays in the arena.
    void makeRoom(Arena& memory, size_t count) {
        if (size_ + count > capacity_) grow(memory, capacityFor(count));
    }
    size_t capacityFor(size_t count) const {
        return size_ + count > capacity_ ? std::max(size_ + count, size_t(size_) * 2) : capacity_;
    }
    void removeLast() { --size_; }
    void clear() { size_ = 0; }

private:
    void grow(Arena& memory, size_t capacity) {
        if (capacity > UINT32_MAX) throw std::bad_alloc();
        T* data = static_cast<T*>(memory.allocate(capacity * sizeof(T)));
        if (size_) std::memcpy(data, data_, size_ * sizeof(T));
        memory.retire(data_, capacity_ * sizeof(T));
        data_ = data;
        capacity_ = uint32_t(capacity);
    }

    T* data_ = nullptr;
    uint32_t size_ = 0;
    uint32_t capacity_ = 0;
};

}
