#include "testing/files/temporary_folder.h"
#include "vexa/project/document/project_lock.h"

#include <cerrno>
#include <cstdarg>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <string_view>
#include <sys/file.h>
#include <sys/syscall.h>
#include <unistd.h>

static enum class Drive { own, nfs, smb, ntfs } drive;

// These stand before the system's own, and do as the drive does.
extern "C" int open(const char* path, int flags, ...) {
    va_list rest;
    va_start(rest, flags);
    const mode_t mode = flags & O_CREAT ? va_arg(rest, mode_t) : 0;
    va_end(rest);
    if (drive != Drive::ntfs || !std::string_view(path).ends_with('.')) return openat(AT_FDCWD, path, flags, mode);
    errno = EINVAL;
    return -1;
}

extern "C" int flock(int descriptor, int operation) noexcept {
    const bool isOnlyRead = (fcntl(descriptor, F_GETFL) & O_ACCMODE) == O_RDONLY;
    if (drive == Drive::nfs && isOnlyRead && operation & LOCK_EX) return errno = EBADF, -1;
    const int failure = int(syscall(SYS_flock, descriptor, operation));
    if (drive == Drive::smb && failure && errno == EWOULDBLOCK) errno = EACCES;
    return failure;
}

TEST(ProjectLock, KeepsASecondIdeOutOnEveryDrive) {
    const TemporaryFolder folder;
    for (const Drive each : {Drive::own, Drive::nfs, Drive::smb, Drive::ntfs}) {
        SCOPED_TRACE(int(each));
        drive = each;
        vexa::ProjectLock first, second;
        EXPECT_TRUE(first.acquire(folder / ""));
        EXPECT_FALSE(second.acquire(folder / ""));
        first.release();
        EXPECT_TRUE(second.acquire(folder / ""));
    }
    drive = Drive::own;
    EXPECT_TRUE(std::filesystem::is_empty(folder / ""));
}
