#pragma once
// The memory of a module's parts: cut from large blocks, and given back all at once.

#include <cstddef>
#include <cstdint>
#include <new>
#include <sanitizer/asan_interface.h>
#include <type_traits>
#include <utility>

namespace modra {

class Arena {
public:
    Arena() = default;
    Arena(const Arena&) = delete;
    Arena& operator=(const Arena&) = delete;
    ~Arena();

    // Not cleared; aligned for a pointer.
    void* allocate(size_t size) {
        const size_t room = (size + gap + alignment - 1) / alignment * alignment;
        const bool fits = room <= size_t(end_ - free_) && (room < large || isReserved_);
        void* start = fits ? std::exchange(free_, free_ + room) : allocateInNewBlock(room);
        ASAN_UNPOISON_MEMORY_REGION(start, size);
        return start;
    }

    // For one who is about to allocate so much, in arrays that won't be outgrown: all of it comes in huge pages.
    void reserve(size_t size);

    // An object that lives as long as the arena. Most have nothing to destroy, and cost nothing at the end.
    template <class T, class... Arguments> T& make(Arguments&&... arguments) {
        static_assert(alignof(T) <= alignment);
        if constexpr (std::is_trivially_destructible_v<T>) {
            return *new (allocate(sizeof(T))) T(std::forward<Arguments>(arguments)...);
        } else {
            void* note = allocate(sizeof(Cleanup));
            T* object = new (allocate(sizeof(T))) T(std::forward<Arguments>(arguments)...);
            cleanups_ = new (note) Cleanup{cleanups_, object, [](void* object) { static_cast<T*>(object)->~T(); }};
            return *object;
        }
    }

    // Something of this arena that is no longer needed, but may still be read until freeRetired. Small things just
    // stay.
    void retire(const void* start, size_t size) {
        if (size >= large) retireBlockAt(start);
    }
    void freeRetired();

    // Runs the destructors, the youngest object's first. The memory stays.
    void destroyObjects();

private:
    static constexpr size_t alignment = alignof(void*);
#ifdef __SANITIZE_ADDRESS__
    static constexpr size_t gap = alignment; // for the address sanitizer, which then sees what leaves its part
#else
    static constexpr size_t gap = 0;
#endif
    static constexpr size_t large = 64 << 10; // gets a block of its own, unless there is a reserved one

    struct Block {
        Block* previous;
        size_t size;
    };
    struct Cleanup {
        Cleanup* previous;
        void* object;
        void (*destroy)(void*);
    };

    static Block* takeBlock(size_t size);
    static void freeBlocks(Block*& last);
    void* allocateInNewBlock(size_t size);
    char* addBlock(size_t size);
    void retireBlockAt(const void* start);

    char* free_ = nullptr;
    char* end_ = nullptr;
    bool isReserved_ = false; // the current block
    size_t nextBlockSize_ = 8 << 10;
    Block* blocks_ = nullptr;
    Block* retired_ = nullptr;
    Cleanup* cleanups_ = nullptr;
};

}
