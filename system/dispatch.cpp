#include "system/dispatch.h"

#include "system/text.h"

#include <charconv>
#include <cmath>
#include <optional>

namespace com {

namespace {

[[noreturn]] void throwMismatch() { throw ComError(DISP_E_TYPEMISMATCH); }

// The value itself, or the one that it refers to.
VARIANT resolve(const VARIANT& value) {
    if (!(value.vt & VT_BYREF)) return value;
    if (!value.byref) throwMismatch();
    VARIANT resolved{VARTYPE(value.vt & ~VT_BYREF), {0}};
    switch (resolved.vt) {
    case VT_VARIANT: return *static_cast<const VARIANT*>(value.byref);
    case VT_I4:
    case VT_UI4: resolved.lVal = *static_cast<const LONG*>(value.byref); break;
    case VT_R8: resolved.dblVal = *static_cast<const double*>(value.byref); break;
    case VT_BOOL: resolved.boolVal = *static_cast<const VARIANT_BOOL*>(value.byref); break;
    case VT_BSTR: resolved.bstrVal = *static_cast<const BSTR*>(value.byref); break;
    case VT_UNKNOWN:
    case VT_DISPATCH: resolved.punkVal = *static_cast<IUnknown* const*>(value.byref); break;
    default: throwMismatch();
    }
    return resolved;
}

// 0.1 is "0.1", 1e6 "1000000" and 1e21 "1e+21".
std::string realText(double value) {
    if (std::isnan(value)) return "NaN";
    if (std::isinf(value)) return value < 0 ? "-Infinity" : "Infinity";
    if (value == 0) return "0";
    const bool isPlain = std::abs(value) >= 1e-6 && std::abs(value) < 1e21;
    char digits[40];
    return {digits, std::to_chars(digits, std::end(digits), value,
                                  isPlain ? std::chars_format::fixed : std::chars_format::scientific)
                        .ptr};
}

std::optional<double> parseReal(std::string_view written) {
    written = text::trim(written);
    double value;
    const auto [end, error] = std::from_chars(written.begin(), written.end(), value);
    return error == std::errc() && end == written.end() ? std::optional(value) : std::nullopt;
}

std::optional<double> realOf(const VARIANT& value) {
    switch (value.vt) {
    case VT_EMPTY: return 0;
    case VT_I4:
    case VT_ERROR: return value.lVal;
    case VT_UI4: return value.ulVal;
    case VT_I2: return value.iVal;
    case VT_UI1: return value.bVal;
    case VT_BOOL: return value.boolVal;
    case VT_R8: return value.dblVal;
    case VT_BSTR: return parseReal(bstrUtf8(value.bstrVal));
    default: return std::nullopt;
    }
}

bool isNothing(const VARIANT& value) { return value.vt == VT_EMPTY || value.vt == VT_NULL; }

}

Bstr textOf(const VARIANT& given) {
    const VARIANT value = resolve(given);
    if (isNothing(value)) return {};
    if (value.vt == VT_BSTR) return bstrView(value.bstrVal);
    if (value.vt == VT_BOOL) return value.boolVal ? u"true" : u"false";
    const std::optional<double> real = realOf(value);
    if (!real) throwMismatch();
    return realText(*real);
}

bool isMemberName(std::string_view name, std::u16string_view written) {
    return !name.empty() && std::ranges::equal(name, written, [](char a, char16_t b) {
        return char16_t(text::lowerLetter(a)) == text::lowerLetter(b);
    });
}

const VARIANT& Arguments::operator[](UINT index) const {
    if (index >= params_.cArgs) throw ComError(DISP_E_BADPARAMCOUNT);
    return params_.rgvarg[params_.cArgs - 1 - index];
}

void Arguments::refuse(UINT index) const {
    if (badArgument_) *badArgument_ = params_.cArgs - 1 - index;
    throwMismatch();
}

// The declared type may be signed or not.
LONG Arguments::number(UINT index) const {
    const double whole = std::nearbyint(realOf(resolve((*this)[index])).value_or(NAN));
    if (!(whole >= INT32_MIN && whole <= UINT32_MAX)) refuse(index);
    return LONG(int64_t(whole));
}

bool Arguments::truth(UINT index) const {
    const VARIANT value = resolve((*this)[index]);
    if (isNothing(value)) return false;
    if (value.vt == VT_BSTR && text::sameName(bstrView(value.bstrVal), u"true")) return true;
    if (value.vt == VT_BSTR && text::sameName(bstrView(value.bstrVal), u"false")) return false;
    const std::optional<double> real = realOf(value);
    if (!real) refuse(index);
    return std::abs(*real) > 0;
}

BSTR Arguments::text(UINT index) const {
    const VARIANT value = resolve((*this)[index]);
    if (value.vt == VT_BSTR) return value.bstrVal;
    if (!isNothing(value) && !realOf(value)) refuse(index);
    return converted_.emplace_back(textOf(value));
}

IUnknown* Arguments::object(UINT index) const {
    const VARIANT value = resolve((*this)[index]);
    if (isNothing(value)) return nullptr;
    if (value.vt != VT_UNKNOWN && value.vt != VT_DISPATCH) refuse(index);
    return value.punkVal;
}

}
