#pragma once
// Instructions are many and short-lived: each takes the place of an earlier one of its size.

#include "modra/parts/arena.h"

namespace modra {

class TacMemory {
public:
    static constexpr size_t largest = 320;

    explicit TacMemory(Arena& arena) : arena_(arena) {}

#ifdef __SANITIZE_ADDRESS__ // which must see each instruction come and go
    void* take(size_t size) { return operator new(size); }
    void giveBack(void* place, size_t) { operator delete(place); }
#else
    void* take(size_t size) {
        Cell*& first = free_[size / sizeof(Cell)];
        return first ? std::exchange(first, first->next) : arena_.allocate(size);
    }
    void giveBack(void* place, size_t size) {
        Cell*& first = free_[size / sizeof(Cell)];
        first = new (place) Cell{first};
    }
#endif

private:
    struct Cell {
        Cell* next;
    };

    Arena& arena_;
    Cell* free_[largest / sizeof(Cell) + 1] = {};
};

}
