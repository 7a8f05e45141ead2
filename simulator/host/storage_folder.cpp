#include "simulator/host/storage_folder.h"

#include "system/errors.h"
#include "system/files.h"
#include "system/path.h"
#include "system/text.h"

#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace {

class OpenFile {
public:
    OpenFile(const std::string& path, int flags) : descriptor_(open(path.c_str(), flags | O_CLOEXEC, 0600)) {}
    ~OpenFile() {
        if (isOpen()) close(descriptor_);
    }
    OpenFile(const OpenFile&) = delete;
    bool isOpen() const { return descriptor_ >= 0; }

    // `transfer` is pread or pwrite; both may do less than they were asked for.
    template <class Byte, class Transfer>
    size_t transferAll(uint32_t offset, std::span<Byte> bytes, Transfer transfer) const {
        size_t done = 0;
        while (done < bytes.size()) {
            ssize_t count = transfer(descriptor_, &bytes[done], bytes.size() - done, off_t(offset + done));
            if (count <= 0) break;
            done += size_t(count);
        }
        return done;
    }

private:
    int descriptor_;
};

}

std::string StorageFolder::backingFile(std::string_view name) const { return folder_ + "kvos/" + path::slashes(name); }

void StorageFolder::prepare(std::string_view name, std::span<const uint8_t> erased) const {
    std::string path = backingFile(name);
    files::makeFolders(path::folderOf(path));
    if (!files::exists(path)) return files::replace(path, erased);
    uint64_t size = files::size(path);
    if (size < erased.size()) write(name, uint32_t(size), erased.subspan(size));
}

void StorageFolder::protect(std::string_view name) const {
    const std::string path = backingFile(name);
    if (chmod(path.c_str(), 0600) != 0)
        log_(text::format("Other users may read the file \"%s\" (error=%d)", path, errors::last()));
}

size_t StorageFolder::read(std::string_view name, uint32_t offset, std::span<uint8_t> bytes) const {
    OpenFile file(backingFile(name), O_RDWR);
    return file.isOpen() ? file.transferAll(offset, bytes, pread) : 0;
}

size_t StorageFolder::write(std::string_view name, uint32_t offset, std::span<const uint8_t> bytes) const {
    std::string path = backingFile(name);
    std::error_code failure; // opening tells of it
    std::filesystem::create_directories(path::folderOf(path), failure);
    OpenFile file(path, O_RDWR | O_CREAT);
    if (!file.isOpen()) {
        log_(text::format("Failed to create file \"%s\" (error=%d)", path, errors::last()));
        return 0;
    }
    size_t done = file.transferAll(offset, bytes, pwrite);
    if (done < bytes.size())
        log_(text::format("Failed to write to file \"%s\" (offset=%d, length=%d)", path, offset, bytes.size()));
    return done;
}
