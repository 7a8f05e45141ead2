#pragma once
// What fails stores a record as the thread's last error and returns false. Whoever knows the place
// wraps the record, and it then reads "m.kc(3) : error C1104: unexpected '#endif'".

#include "common/kpp/token.h"
#include "common/orx/err/error_mgr.h"

namespace kpp {

constexpr GUID parseErrorDomain{"{56FC601E-5D2C-4BBE-B455-3D8B81AAD8FF}"};
constexpr GUID ppErrorDomain{"{F61DD5FA-89D8-42C0-A762-D2073FA42DF4}"};

// Behind each code, the format that its arguments are packed with.
enum EParseError : int {
    errorUnrecognizedToken = 1001,
    errorExpected, // "%s%s"
    errorIntegerTooBig,
    errorAtPosition, // "%s%d%R"
};

enum EPpError : int {
    errorText = 1101, // "%s"
    errorMacroLoop,   // "%s"
    errorUnexpectedElse,
    errorUnexpectedEndif,
    errorUnknownPragma,
    errorAlignment, // "%d"
    errorMissingEndif,
    errorParameterTwice, // "%s"
    errorArgumentCount,  // "%s"
    errorArgumentExpected,
    errorEndInMacro, // "%s"
    errorInvalidExpression,
    errorIncludeNotFound, // "%s"
    errorIncludeDepth,    // "%d"
    errorStringize,
    errorConcatenate,
    errorOpenComment,
};

class ParseErrorProvider final : public orx::err::ErrorProvider {
public:
    orx::sl::String GetErrorDescription(const orx::err::ErrorRef& error) const override;
};

class PpErrorProvider final : public orx::err::ErrorProvider {
public:
    orx::sl::String GetErrorDescription(const orx::err::ErrorRef& error) const override;
};

void RegisterErrorProviders(); // storing an error does it too

template <class... Arguments>
ptrdiff_t SetParseError(int code, const char* format = "", const Arguments&... arguments) {
    RegisterErrorProviders();
    return orx::err::SetPackedError(parseErrorDomain, code, format, arguments...);
}

template <class... Arguments> ptrdiff_t SetPpError(int code, const char* format = "", const Arguments&... arguments) {
    RegisterErrorProviders();
    return orx::err::SetPackedError(ppErrorDomain, code, format, arguments...);
}

ptrdiff_t SetNestedParseError(const TSrcPos& pos); // wraps the last error
bool LastErrorHasPosition();

template <class... Arguments>
bool ReportPpError(const TSrcPos& pos, int code, const char* format = "", const Arguments&... arguments) {
    SetPpError(code, format, arguments...);
    SetNestedParseError(pos);
    return false;
}

}
