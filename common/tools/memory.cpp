#include "common/tools/memory.h"

#include <cstddef>
#include <cstdint>
#include <cstdlib>

#include <malloc.h>
#include <sys/mman.h>

void growInLargePieces() {
    constexpr size_t piece = 64 << 20;
    constexpr uintptr_t hugePage = 2 << 20;
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    mallopt(M_TOP_PAD, piece);
    void* first = malloc(1 << 20); // makes the heap take its first piece
    const uintptr_t start = (uintptr_t(first) + hugePage - 1) / hugePage * hugePage;
    madvise(reinterpret_cast<void*>(start), piece - hugePage, MADV_HUGEPAGE); // only advice: it may fail
    free(first);
}
