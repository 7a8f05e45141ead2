#include "mofa/faces/section.h"

#include "system/bytes.h"

#include <cstring>

HRESULT CMofaSection::GetIdx(LONG* pnIdx) { return returnValue(number_, pnIdx); }
HRESULT CMofaSection::GetOffset(LONG* pnOffset) { return returnValue(section().fileOffset, pnOffset); }
HRESULT CMofaSection::GetSize(LONG* pnSize) { return returnValue(section().bytes.size(), pnSize); }

HRESULT CMofaSection::Write(const void* pvData, LONG nSize) {
    return WriteTo(LONG(section().bytes.size()), pvData, nSize);
}

HRESULT CMofaSection::WriteTo(LONG nOffset, const void* pvData, LONG nSize) {
    if (nOffset < 0 || nSize < 0) return com::fail(E_INVALIDARG);
    return com::guard([&] {
        std::vector<uint8_t>& bytes = section().bytes;
        size_t end = size_t(nOffset) + size_t(nSize);
        if (bytes.size() < end) bytes.resize(end);
        if (nSize) std::memcpy(bytes.data() + nOffset, pvData, size_t(nSize));
    });
}

HRESULT CMofaSection::Read(void* pvData, LONG nSize) { return ReadFrom(0, pvData, nSize); }

HRESULT CMofaSection::ReadFrom(LONG nOffset, void* pvData, LONG nSize) {
    const std::vector<uint8_t>& bytes = section().bytes;
    if (nOffset < 0 || nSize < 0 || !rangeInside(uint64_t(nOffset), uint64_t(nSize), bytes.size()))
        return com::fail(E_INVALIDARG);
    if (nSize) std::memcpy(pvData, bytes.data() + nOffset, size_t(nSize));
    return S_OK;
}

HRESULT CMofaSection::Clear() {
    section().bytes.clear();
    return S_OK;
}
