#pragma once
// How the methods of the module model and of its clients take their arguments, give their results and fail.

#include "system/automation.h"
#include "system/errors.h"
#include "system/text.h"

// A name or path ends at its first zero; null is the empty one.
inline std::u16string_view terminatedText(const char16_t* text) { return text ? text : u""; }

// Fails a method with a Win32 or result code: return ReportError(errors::notFound, "member '%S' not found", name);
template <class... Values> HRESULT ReportError(LONG code, std::string_view format, const Values&... values) noexcept {
    return com::guard([&] { return com::fail(HRESULT_FROM_WIN32(code), text::formatWide(format, values...)); });
}

// The same from further inside, for the com::guard at the method's edge.
template <class... Values> [[noreturn]] void ThrowError(LONG code, std::string_view format, const Values&... values) {
    throw com::ComError(HRESULT_FROM_WIN32(code), text::formatWide(format, values...));
}
