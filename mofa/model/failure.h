#pragma once
// How the library's methods fail and return their results.

#include "system/automation.h"
#include "system/errors.h"
#include "system/text.h"

#include <string>

namespace mofa {

constexpr size_t longestMessage = 260;

// Ends a method with a Win32 or result code and the text that its caller may show.
template <class... Values> [[noreturn]] void fail(LONG code, std::string_view format, const Values&... values) {
    throw com::ComError(HRESULT_FROM_WIN32(code), text::formatWide(format, values...).substr(0, longestMessage));
}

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

}
