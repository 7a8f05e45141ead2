#include "system/dispatch.h"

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
    case VT_BOOL: resolved.boolVal = *static_cast<const VARIANT_BOOL*>(value.byref); break;
    case VT_BSTR: resolved.bstrVal = *static_cast<const BSTR*>(value.byref); break;
    case VT_UNKNOWN:
    case VT_DISPATCH: resolved.punkVal = *static_cast<IUnknown* const*>(value.byref); break;
    default: throwMismatch();
    }
    return resolved;
}

}

const VARIANT& Arguments::operator[](UINT index) const {
    if (index >= params_.cArgs) throw ComError(DISP_E_BADPARAMCOUNT);
    return params_.rgvarg[params_.cArgs - 1 - index];
}

LONG Arguments::number(UINT index) const {
    VARIANT value = resolve((*this)[index]);
    switch (value.vt) {
    case VT_I4:
    case VT_UI4:
    case VT_ERROR: return value.lVal;
    case VT_I2: return value.iVal;
    case VT_UI1: return value.bVal;
    default: throwMismatch();
    }
}

bool Arguments::truth(UINT index) const {
    VARIANT value = resolve((*this)[index]);
    if (value.vt != VT_BOOL) throwMismatch();
    return value.boolVal != VARIANT_FALSE;
}

BSTR Arguments::text(UINT index) const {
    VARIANT value = resolve((*this)[index]);
    if (value.vt != VT_BSTR) throwMismatch();
    return value.bstrVal;
}

IUnknown* Arguments::object(UINT index) const {
    VARIANT value = resolve((*this)[index]);
    if (value.vt != VT_UNKNOWN && value.vt != VT_DISPATCH) throwMismatch();
    return value.punkVal;
}

}
