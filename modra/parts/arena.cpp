#include "modra/parts/arena.h"

#include <algorithm>
#include <cstdlib>

#include <sys/mman.h>

namespace modra {

constexpr size_t hugePage = 2 << 20;

// The largest blocks are huge pages: a large module spends most of its time on the first touch of small ones.
static void* allocateBlock(size_t size) {
    if (size != hugePage) return std::malloc(size);
    void* block = std::aligned_alloc(hugePage, hugePage);
    if (block) madvise(block, hugePage, MADV_HUGEPAGE); // only advice: it may fail
    return block;
}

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
    nextBlockSize_ = std::min(nextBlockSize_ * 2, hugePage);
    return start;
}

char* Arena::addBlock(size_t size) {
    void* memory = allocateBlock(sizeof(Block) + size);
    if (!memory) throw std::bad_alloc();
    blocks_ = new (memory) Block{blocks_};
    return reinterpret_cast<char*>(blocks_ + 1);
}

}
