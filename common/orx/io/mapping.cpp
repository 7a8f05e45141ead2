#include "common/orx/io/mapping.h"

#include "common/orx/err/error.h"
#include "common/orx/g/module_state.h"
#include "system/errors.h"

#include <sys/mman.h>

namespace orx::io {

void* Mapping::Open(File& file, uint64_t offset, size_t size, unsigned flags) {
    Close();
    const int64_t fileSize = file.GetSize();
    if (fileSize < 0) return nullptr;
    if (size == toTheEnd && offset <= uint64_t(fileSize)) size = uint64_t(fileSize) - offset;
    if (!rangeInside(offset, size, flags & ReadOnly ? fileSize : INT64_MAX)) {
        err::SetError(err::winErrorDomain, errors::invalidParameter);
        return nullptr;
    }
    static char nothing;
    if (size == 0) return p_ = &nothing;
    if (!MapView(file, offset, size, flags)) return nullptr;
    if (offset + size > uint64_t(fileSize) && !file.SetSize(offset + size)) Close();
    return p_;
}

bool Mapping::MapView(const File& file, uint64_t offset, size_t size, unsigned flags) {
    const size_t lead = offset % g::GetModuleState().GetAllocationGranularity();
    const int protection = flags & ReadOnly ? PROT_READ : PROT_READ | PROT_WRITE;
    const int kind = flags & ReadOnly ? MAP_PRIVATE : MAP_SHARED; // a drive that isn't cached has no shared ones
    void* const view = mmap(nullptr, lead + size, protection, kind, file.GetDescriptor(), off_t(offset - lead));
    if (view == MAP_FAILED) return err::SetLastSystemError(), false;
    viewBase_ = static_cast<char*>(view), p_ = viewBase_ + lead, size_ = size;
    return true;
}

void Mapping::Close() {
    if (viewBase_) munmap(viewBase_, size_t(p_ - viewBase_) + size_);
    viewBase_ = p_ = nullptr, size_ = 0;
}

bool MappedFile::Open(std::string_view path, uint64_t offset, size_t size, unsigned flags) {
    Close();
    if (file_.Open(path, flags) && (size == 0 || mapping_.Open(file_, offset, size, flags))) return true;
    Close();
    return false;
}

void MappedFile::Close() {
    mapping_.Close();
    file_.Close();
}

}
