#pragma once
// Many small objects that live as long as the compilation: they keep their places, are visited in the order in which
// they were made, and cost no allocation of their own.

#include <cstddef>
#include <memory>
#include <new>
#include <utility>
#include <vector>

template <class T> class Pool {
public:
    Pool() = default;
    Pool(const Pool&) = delete;
    ~Pool() {
        if constexpr (!std::is_trivially_destructible_v<T>)
            for (T& object : *this)
                object.~T();
    }

    template <class... Arguments> T& emplace_back(Arguments&&... arguments) {
        if (size_ == blocks_.size() * perBlock) blocks_.emplace_back(new Place[perBlock]);
        T* object = new (blocks_.back()[size_ % perBlock].bytes) T(std::forward<Arguments>(arguments)...);
        ++size_;
        return *object;
    }

    T& operator[](size_t index) { return *reinterpret_cast<T*>(blocks_[index / perBlock][index % perBlock].bytes); }
    size_t size() const { return size_; }

    class Iterator {
    public:
        Iterator(Pool& pool, size_t index) : pool_(&pool), index_(index) {}
        T& operator*() const { return (*pool_)[index_]; }
        Iterator& operator++() { return ++index_, *this; }
        bool operator==(const Iterator& other) const { return index_ == other.index_; }

    private:
        Pool* pool_;
        size_t index_;
    };
    Iterator begin() { return {*this, 0}; }
    Iterator end() { return {*this, size_}; }

private:
    static constexpr size_t perBlock = 256;
    struct Place {
        alignas(T) std::byte bytes[sizeof(T)];
    };
    std::vector<std::unique_ptr<Place[]>> blocks_;
    size_t size_ = 0;
};
