#include "forj/build_lock.h"

#include "forj/output.h"

#include "system/files.h"

#include <cerrno>
#include <utility>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// Compilers and linker inherit it, and so keep the lock for as long as they write, even when the build is killed before
// them.
int openFolder(const std::string& path) { return open(files::resolve(path).c_str(), O_RDONLY | O_DIRECTORY); }

// False when somebody else has it.
bool lock(int folder, int how) {
    int result;
    do
        result = flock(folder, how);
    while (result != 0 && errno == EINTR);
    return result == 0 || errno != EWOULDBLOCK;
}

}

bool BuildLock::acquire(const std::string& temporaryFolder) {
    if (folder_ >= 0) { // after it has waited, while somebody may have cleaned up
        struct stat locked, current;
        if (fstat(folder_, &locked) == 0 && stat(files::resolve(temporaryFolder).c_str(), &current) == 0 &&
            locked.st_dev == current.st_dev && locked.st_ino == current.st_ino)
            return true;
        release();
    }
    folder_ = openFolder(temporaryFolder);
    if (folder_ < 0 || lock(folder_, LOCK_EX | LOCK_NB)) return true;
    if (!std::exchange(hasWaited_, true)) print("Waiting for another build of this project...\n");
    lock(folder_, LOCK_EX);
    return false;
}

void BuildLock::release() {
    if (folder_ < 0) return;
    flock(folder_, LOCK_UN); // closing alone wouldn't do when something that was started still runs
    close(std::exchange(folder_, -1));
}

bool BuildLock::isHeld(const std::string& temporaryFolder) {
    const int folder = openFolder(temporaryFolder);
    if (folder < 0) return false;
    const bool isFree = lock(folder, LOCK_SH | LOCK_NB);
    close(folder);
    return !isFree;
}
