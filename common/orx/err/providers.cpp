#include "common/orx/err/providers.h"

#include "system/errors.h"

namespace orx::err {

sl::String StdErrorProvider::GetErrorDescription(const ErrorRef& record) const {
    if (record.GetSize() < sizeof(ErrorHdr)) return {};
    switch (record.GetCode()) {
    case StdError_NoError: return "no error";
    case StdError_String: {
        const sl::StringRef text = record.GetBytes().GetSubString(sizeof(ErrorHdr));
        if (!text.GetView().ends_with('\0')) return text;
        return sl::StringRef(text.GetHdr(), text.GetData(), text.GetLength() - 1, true);
    }
    case StdError_Stack: return GetStackDescription(record);
    default: return sl::FormatString("error #%d", record.GetCode());
    }
}

sl::String StdErrorProvider::GetStackDescription(const ErrorRef& record) {
    sl::String text;
    ByteReader records = record.GetArguments();
    for (const char* separator = "";; separator = ": ") {
        const ErrorRef nested = UnpackError(records);
        if (nested.IsEmpty()) return text;
        text.Append(separator);
        text.Append(nested.GetDescription());
    }
}

// Unlike strerror, this one speaks English in every locale.
sl::String GetErrnoDescription(int32_t code) {
    const char* const text = strerrordesc_np(code);
    return text ? sl::String(text) : sl::FormatString("Unknown error %d", code);
}

sl::String ErrnoProvider::GetErrorDescription(const ErrorRef& record) const {
    return GetErrnoDescription(record.GetCode());
}

}

namespace orx::sys::win {

sl::String GetWinErrorDescription(int32_t code) {
    const char* const text = errors::knownMessage(HRESULT_FROM_WIN32(code));
    return text ? sl::String(text) : sl::FormatString("winerror #%d", code);
}

sl::String GetNtStatusDescription(int32_t status) { return sl::FormatString("ntstatus 0x%08x", status); }

sl::String WinErrorProvider::GetErrorDescription(const err::ErrorRef& record) const {
    return GetWinErrorDescription(record.GetCode());
}

sl::String NtStatusProvider::GetErrorDescription(const err::ErrorRef& record) const {
    return GetNtStatusDescription(record.GetCode());
}

}
