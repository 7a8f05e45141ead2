#include "vexa/shell/documents/known_file.h"

#include "system/files.h"

#include <functional>

namespace vexa {

static size_t digestOf(const std::string& path, uint64_t mostBytes) {
    const files::Input file(path);
    if (file.size() > mostBytes) return size_t(file.size());
    std::vector<uint8_t> piece(1 << 16);
    size_t digest = 1;
    for (uint64_t offset = 0; const size_t length = file.read(offset, piece); offset += length)
        digest = digest * 31 + std::hash<std::string_view>()({reinterpret_cast<const char*>(piece.data()), length});
    return digest;
}

bool KnownFile::noticeChange(const std::string& path, uint64_t mostBytes) try {
    const auto times = files::times(path);
    if (!times || times->changed == lastTouched_) return false;
    const size_t digest = digestOf(path, mostBytes);
    lastTouched_ = times->changed;
    return std::exchange(digest_, digest) != digest;
} catch (const errors::SystemError&) {
    return false;
}

// Two saves may have the same time, on drives that know only whole seconds.
void KnownFile::adopt(const std::string& path, uint64_t mostBytes) {
    lastTouched_ = 0;
    noticeChange(path, mostBytes);
    adopt();
}

bool KnownFile::holdsOther(const std::string& path, uint64_t mostBytes) const {
    KnownFile now = *this;
    now.lastTouched_ = 0; // a network drive tells late that it has been touched
    now.noticeChange(path, mostBytes);
    return !now.isAdopted() && files::exists(path);
}

}
