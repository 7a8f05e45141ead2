#pragma once
// The texts of the library's own four domains.

#include "common/orx/err/error_mgr.h"

namespace orx::err {

class StdErrorProvider final : public ErrorProvider {
public:
    sl::String GetErrorDescription(const ErrorRef& record) const override;
    static sl::String GetStackDescription(const ErrorRef& record); // "outer: inner"
};

sl::String GetErrnoDescription(int32_t code);

class ErrnoProvider final : public ErrorProvider {
public:
    sl::String GetErrorDescription(const ErrorRef& record) const override;
};

}

namespace orx::sys::win {

sl::String GetWinErrorDescription(int32_t code); // also of an HRESULT
sl::String GetNtStatusDescription(int32_t status);

class WinErrorProvider final : public err::ErrorProvider {
public:
    sl::String GetErrorDescription(const err::ErrorRef& record) const override;
};

class NtStatusProvider final : public err::ErrorProvider {
public:
    sl::String GetErrorDescription(const err::ErrorRef& record) const override;
};

}
