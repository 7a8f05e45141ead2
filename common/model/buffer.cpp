#include "common/model/buffer.h"

#include <algorithm>
#include <cstring>

HRESULT IKvBufferImpl::put_Size(ULONG_PTR size) {
    return com::guard([&] { bytes().resize(DWORD(size)); });
}

HRESULT IKvBufferImpl::Read(void* target, ULONG_PTR room, ULONG_PTR* copied) {
    const size_t count = std::min<size_t>(bytes().size(), DWORD(room));
    if (count && !target) return com::fail(E_POINTER);
    std::copy_n(bytes().data(), count, static_cast<BYTE*>(target));
    if (copied) *copied = count;
    return S_OK;
}

HRESULT IKvBufferImpl::Write(const void* source, ULONG_PTR size) { return replaceFrom(0, source, DWORD(size)); }

HRESULT IKvBufferImpl::Append(const void* source, ULONG_PTR size) {
    return replaceFrom(bytes().size(), source, DWORD(size));
}

HRESULT IKvBufferImpl::replaceFrom(size_t offset, const void* source, DWORD size) {
    std::vector<BYTE>& content = bytes();
    const size_t end = offset + size;
    if (end > UINT32_MAX) return com::fail(E_OUTOFMEMORY);
    return com::guard([&] {
        // The source may lie in the buffer itself, which moves when it grows.
        const uintptr_t distance = uintptr_t(source) - uintptr_t(content.data());
        const bool isInside = source && distance < content.size();
        if (end > content.size()) content.resize(end);
        if (!source)
            std::fill_n(content.data() + offset, size, 0);
        else if (size)
            std::memmove(content.data() + offset, isInside ? content.data() + distance : source, size);
        content.resize(end);
    });
}

std::span<const BYTE> bytesOf(IKvBuffer& buffer) {
    BYTE* start = nullptr;
    ULONG_PTR size = 0;
    com::check(buffer.get_Buffer(&start));
    com::check(buffer.get_Size(&size));
    return {start, size};
}
