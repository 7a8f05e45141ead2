#include "cevo/test/workbench.h"

#include <cerrno>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <unistd.h>

static bool isCached = true;

// Stands before the system's own, and does as a network drive of which the system keeps no copy.
extern "C" void* mmap(void* place, size_t size, int protection, int kind, int descriptor, off_t offset) noexcept {
    if (isCached || descriptor < 0 || kind & MAP_PRIVATE)
        return reinterpret_cast<void*>(syscall(SYS_mmap, place, size, protection, kind, descriptor, offset));
    errno = ENODEV;
    return MAP_FAILED;
}

using NetworkDrive = Workbench;

TEST_F(NetworkDrive, SourcesAreReadWhereNothingIsCached) {
    write("h.kh", "int b;");
    isCached = false;
    EXPECT_EQ(compile("#include \"h.kh\"\nint a;"), "0 ");
    isCached = true;
}
