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

    // The heap takes its first piece for this. What lies before the first huge page is then set aside untouched.
    constexpr size_t enough = 256 << 10, notesOfTheHeap = 64;
    [[gnu::used]] static void* setAside = malloc(enough);
    const uintptr_t first = uintptr_t(setAside),
                    start = (first + enough + notesOfTheHeap + hugePage - 1) / hugePage * hugePage;
    madvise(reinterpret_cast<void*>(start), piece - hugePage, MADV_HUGEPAGE); // only advice: it may fail
    setAside = realloc(setAside, start - first);
}
