#pragma once
// How the library's methods fail.

#include "system/com.h"
#include "system/errors.h"
#include "system/text.h"

#include <string>

namespace mofa {

constexpr size_t longestMessage = 260;

// Ends a method with a Win32 or result code and the text that its caller may show.
template <class... Values> [[noreturn]] void fail(LONG code, std::string_view format, const Values&... values) {
    throw com::ComError(HRESULT_FROM_WIN32(code), text::formatWide(format, values...).substr(0, longestMessage));
}

}
