#include "modra/parts/arena.h"

#include <algorithm>
#include <cstdlib>

#include <sys/mman.h>
#include <unistd.h>

namespace modra {

constexpr size_t hugePage = 2 << 20;

// A large module would spend most of its time on the first touch of small pages. Huge ones can't come from malloc,
// whose own notes touch them before the advice is given.
static void* mapHugePages(size_t size) {
    void* const mapped = mmap(nullptr, size + hugePage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (mapped == MAP_FAILED) return nullptr;
    const size_t lead = -uintptr_t(mapped) % hugePage;
    char* const start = static_cast<char*>(mapped) + lead;
    if (lead) munmap(mapped, lead);
    munmap(start + size, hugePage - lead);
    madvise(start, size, MADV_HUGEPAGE); // only advice: it may fail
    return start;
}

Arena::Block* Arena::takeBlock(size_t size) {
    const bool isHuge = size >= hugePage;
    if (const size_t page = size_t(getpagesize()); isHuge) size = (size + page - 1) / page * page;
    void* memory = isHuge ? mapHugePages(size) : std::malloc(size);
    if (!memory) throw std::bad_alloc();
    return new (memory) Block{nullptr, size};
}

void Arena::freeBlocks(Block*& last) {
    while (Block* block = last) {
        last = block->previous;
        ASAN_UNPOISON_MEMORY_REGION(block, block->size); // for whoever gets these pages next
        if (block->size >= hugePage)
            munmap(block, block->size);
        else
            std::free(block);
    }
}

Arena::~Arena() {
    destroyObjects();
    freeRetired();
    freeBlocks(blocks_);
}

void Arena::reserve(size_t size) {
    if (size < hugePage) return;
    size = (size / hugePage + 1) * hugePage - sizeof(Block);
    char* start = addBlock(size);
    free_ = start + alignment; // what begins a block is taken for all of it
    end_ = start + size;
    isReserved_ = true;
    nextBlockSize_ = hugePage;
}

void Arena::retireBlockAt(const void* start) {
    Block** link = &blocks_;
    while (*link && *link + 1 != start)
        link = &(*link)->previous;
    if (!*link) return; // it lies in a reserved block
    Block* block = std::exchange(*link, (*link)->previous);
    block->previous = std::exchange(retired_, block);
}

void Arena::freeRetired() { freeBlocks(retired_); }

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
    isReserved_ = false;
    nextBlockSize_ = std::min(nextBlockSize_ * 2, hugePage);
    return start;
}

char* Arena::addBlock(size_t size) {
    Block* block = takeBlock(sizeof(Block) + size);
    block->previous = std::exchange(blocks_, block);
    ASAN_POISON_MEMORY_REGION(block + 1, size);
    return reinterpret_cast<char*>(blocks_ + 1);
}

}
