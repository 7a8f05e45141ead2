#include "common/orx/io/file.h"

#include "common/orx/err/error.h"
#include "system/files.h"
#include "system/path.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace orx::io {
namespace {

bool fail(errors::Code code = errors::last()) {
    err::SetError(err::winErrorDomain, code);
    return false;
}

// Repeats a read or write until all is done or the file ends.
template <class Byte, class Call> ptrdiff_t transfer(int descriptor, Byte* bytes, size_t size, Call call) {
    size_t done = 0;
    while (done < size) {
        const ssize_t count = call(descriptor, bytes + done, size - done);
        if (count == 0) break;
        if (count > 0)
            done += size_t(count);
        else if (errno != EINTR)
            return fail(), -1;
    }
    return ptrdiff_t(done);
}

}

bool File::Open(std::string_view path, unsigned flags) {
    const int access = flags & ReadOnly ? O_RDONLY : flags & WriteOnly ? O_WRONLY : O_RDWR;
    if (!Create(path, access | (flags & (ReadOnly | OpenExisting) ? 0 : O_CREAT))) return false;
    if (Prepare(path, flags)) return true;
    Close();
    return false;
}

bool File::Create(std::string_view path, int systemFlags) {
    Close();
    descriptor_ = err::Guard(-1, [&] { return files::openDescriptor(path, systemFlags); });
    return IsOpen();
}

// The lock comes first: a file that somebody else holds is neither cleared nor deleted.
bool File::Prepare(std::string_view path, unsigned flags) {
    struct stat information;
    if (fstat(descriptor_, &information) != 0) return fail();
    if (S_ISDIR(information.st_mode)) return fail(errors::accessDenied);
    if (flags & Exclusive && flock(descriptor_, LOCK_EX | LOCK_NB) != 0)
        return fail(errno == EWOULDBLOCK ? errors::sharingViolation : errors::last());
    if (flags & Clear && !SetSize(0)) return false;
    if (!(flags & DeleteOnClose)) return true;
    return err::Guard(false, [&] { return doomedPath_ = path::full(files::resolve(path)), true; });
}

void File::Close() {
    if (!doomedPath_.empty()) unlink(std::exchange(doomedPath_, {}).c_str());
    if (IsOpen()) close(std::exchange(descriptor_, -1));
}

ptrdiff_t File::Read(void* buffer, size_t size) {
    return transfer(descriptor_, static_cast<char*>(buffer), size, read);
}

ptrdiff_t File::Write(const void* buffer, size_t size) {
    return transfer(descriptor_, static_cast<const char*>(buffer), size, write);
}

int64_t File::GetSize() const {
    struct stat information;
    if (fstat(descriptor_, &information) != 0) return fail(), -1;
    return information.st_size;
}

bool File::SetSize(uint64_t size) { return ftruncate(descriptor_, off_t(size)) == 0 || fail(); }

}
