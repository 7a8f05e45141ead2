#include "modra/parts/arena.h"

#include <algorithm>
#include <cstdlib>

#include <sys/mman.h>

namespace modra {

constexpr size_t hugePage = 2 << 20;
constexpr size_t largestBlock = hugePage - 64; // with the allocator's own notes, the next one can begin right behind it

// The largest blocks are huge pages: a large module spends most of its time on the first touch of small ones.
static void* allocateBlock(size_t size) {
    if (size != largestBlock) return std::malloc(size);
    void* block = nullptr;
    if (posix_memalign(&block, hugePage, size) == 0)
        madvise(block, hugePage, MADV_HUGEPAGE); // only advice: it may fail
    return block;
}

Arena::~Arena() {
    destroyObjects();
    freeRetired();
    while (blocks_)
        std::free(std::exchange(blocks_, blocks_->previous));
}

void Arena::retireBlockAt(const void* start) {
    Block** link = &blocks_;
    while (*link + 1 != start)
        link = &(*link)->previous;
    Block* block = std::exchange(*link, (*link)->previous);
    block->previous = std::exchange(retired_, block);
}

void Arena::freeRetired() {
    while (retired_)
        std::free(std::exchange(retired_, retired_->previous));
}

void Arena::destroyObjects() {
    while (Cleanup* cleanup = cleanups_) {
        cleanups_ = cleanup->previous;
        cleanup->destroy(cleanup->object);
    }
}

void* Arena::allocateInNewBlock(size_t size) {
    // Something large gets a block of its own, so that the rest of the current one isn't lost.
    if (size > nextBlockSize_ / 4 || size >= large) return addBlock(size);
    const size_t room = nextBlockSize_ - sizeof(Block);
    char* start = addBlock(room);
    free_ = start + size;
    end_ = start + room;
    nextBlockSize_ = std::min(nextBlockSize_ * 2, largestBlock);
    return start;
}

char* Arena::addBlock(size_t size) {
    void* memory = allocateBlock(sizeof(Block) + size);
    if (!memory) throw std::bad_alloc();
    blocks_ = new (memory) Block{blocks_};
    return reinterpret_cast<char*>(blocks_ + 1);
}

}
