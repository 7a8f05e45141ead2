#include "modra/parts/arena.h"

#include <algorithm>
#include <cstdlib>

namespace modra {

constexpr size_t largestBlockSize = 1 << 20;

Arena::~Arena() {
    destroyObjects();
    while (blocks_)
        std::free(std::exchange(blocks_, blocks_->previous));
}

void Arena::destroyObjects() {
    while (Cleanup* cleanup = cleanups_) {
        cleanups_ = cleanup->previous;
        cleanup->destroy(cleanup->object);
    }
}

void* Arena::allocateInNewBlock(size_t size) {
    // Something large gets a block of its own, so that the rest of the current one isn't lost.
    if (size > nextBlockSize_ / 4) return addBlock(size);
    const size_t room = nextBlockSize_ - sizeof(Block);
    char* start = addBlock(room);
    free_ = start + size;
    end_ = start + room;
    nextBlockSize_ = std::min(nextBlockSize_ * 2, largestBlockSize);
    return start;
}

char* Arena::addBlock(size_t size) {
    void* memory = std::malloc(sizeof(Block) + size);
    if (!memory) throw std::bad_alloc();
    blocks_ = new (memory) Block{blocks_};
    return reinterpret_cast<char*>(blocks_ + 1);
}

}
