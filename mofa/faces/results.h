#pragma once
// How the library's methods hand out their results.

#include "system/automation.h"
#include "system/errors.h"

#include <algorithm>

namespace mofa {

// An empty name is none.
inline HRESULT returnName(std::string_view name, BSTR* result) {
    if (!result) return com::fail(E_POINTER);
    *result = nullptr;
    return name.empty() ? S_OK : returnText(name, result);
}

template <class Names> HRESULT returnNameAt(const Names& names, LONG index, BSTR* result) {
    if (!result) return com::fail(E_POINTER);
    *result = nullptr;
    if (index < 0 || size_t(index) >= names.size()) return com::fail(E_INVALIDARG);
    return returnName(names[size_t(index)], result);
}

// The object that `make` gives, S_FALSE when it is none.
template <class Face, class Make> HRESULT returnObject(Face** result, Make&& make) {
    if (!result) return com::fail(E_POINTER);
    *result = nullptr;
    return com::guard([&] {
        *result = Ref<Face>(make()).detach();
        return *result ? S_OK : S_FALSE;
    });
}

template <class Face, class Make> HRESULT returnElement(LONG index, size_t count, Face** result, Make&& make) {
    if (!result) return com::fail(E_POINTER);
    *result = nullptr;
    if (index < 0 || size_t(index) >= count) return com::fail(E_INVALIDARG);
    return returnObject(result, make);
}

inline HRESULT returnFlag(unsigned flags, unsigned flag, VARIANT_BOOL* result) {
    return returnValue(variantBool(flags & flag), result);
}

inline HRESULT returnBytes(std::span<const uint8_t> bytes, void* target, LONG size) {
    if (size < 0 || size_t(size) < bytes.size()) return com::fail(HRESULT_FROM_WIN32(errors::insufficientBuffer));
    std::ranges::copy(bytes, static_cast<uint8_t*>(target));
    return S_OK;
}

}
