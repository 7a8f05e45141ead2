#include "vexa/project/document/project_lock.h"

#include "system/files.h"
#include "system/path.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace vexa {

bool ProjectLock::acquire(const std::string& projectFolder) {
    release();
    const std::string folder = files::resolve(projectFolder);
    if (access(folder.c_str(), W_OK) != 0) return true; // who can only read it is in nobody's way
    path_ = path::join(folder, "vexa.");
    for (;;) {
        constexpr int flags = O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK;
        descriptor_ = open(path_.c_str(), O_RDWR | O_CREAT | flags, 0666); // NFS locks only what one may write
        if (descriptor_ < 0) {
            if (errno == EINVAL) path_ = path::folderOf(path_);  // no name ends with a dot on NTFS
            descriptor_ = open(path_.c_str(), O_RDONLY | flags); // another user's file
        }
        if (descriptor_ < 0) return true;
        int failure = flock(descriptor_, LOCK_EX | LOCK_NB);
        if (failure && errno == EBADF) failure = flock(descriptor_, LOCK_SH | LOCK_NB); // another user's on NFS
        if (failure) {
            const bool isHeld = errno == EWOULDBLOCK || errno == EACCES; // the latter on SMB
            letGo();
            return !isHeld;
        }
        if (isStillNamed()) return true;
        letGo(); // its last holder has removed it meanwhile
    }
}

void ProjectLock::release() {
    if (descriptor_ < 0) return;
    if (isStillNamed()) unlink(path_.c_str());
    letGo();
}

bool ProjectLock::isStillNamed() const {
    struct stat held, named;
    return fstat(descriptor_, &held) == 0 && lstat(path_.c_str(), &named) == 0 && held.st_dev == named.st_dev &&
           held.st_ino == named.st_ino;
}

void ProjectLock::letGo() {
    flock(descriptor_, LOCK_UN); // closing would not do while a child that is being started has a copy
    close(descriptor_);
    descriptor_ = -1;
}

}
