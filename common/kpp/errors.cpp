#include "common/kpp/errors.h"

namespace kpp {

using orx::sl::FormatString;
using orx::sl::UnpackString;

orx::sl::String ParseErrorProvider::GetErrorDescription(const orx::err::ErrorRef& error) const {
    ByteReader arguments = error.GetArguments();
    switch (error.GetCode()) {
    case errorUnrecognizedToken: return "unrecognized token";
    case errorExpected: {
        const std::string_view expected = UnpackString(arguments);
        return FormatString("expected '%s' before '%s'", expected, UnpackString(arguments));
    }
    case errorIntegerTooBig: return "integer constant is too big";
    case errorAtPosition: {
        const std::string_view file = UnpackString(arguments);
        const int64_t line = arguments.read<int32_t>();
        const orx::err::ErrorRef nested = orx::err::UnpackError(arguments);
        return FormatString("%s(%d) : error C%04d: %s", file, line + 1, nested.GetCode(),
                            nested.GetDescription().GetView());
    }
    default: return FormatString("parse error #%d (no further info))", error.GetCode());
    }
}

orx::sl::String PpErrorProvider::GetErrorDescription(const orx::err::ErrorRef& error) const {
    ByteReader arguments = error.GetArguments();
    const auto withText = [&](const char* format) { return FormatString(format, UnpackString(arguments)); };
    const auto withNumber = [&](const char* format) { return FormatString(format, arguments.read<int32_t>()); };
    switch (error.GetCode()) {
    case errorText: return withText("%s");
    case errorMacroLoop: return withText("macro loop detected with macro name '%s'");
    case errorUnexpectedElse: return "unexpected '#else' / '#elif'";
    case errorUnexpectedEndif: return "unexpected '#endif'";
    case errorUnknownPragma: return "unknown #pragma";
    case errorAlignment: return withNumber("invalid structure data alignment '%d' - can be '1', '2', or '4'");
    case errorMissingEndif: return "matching '#endif' not found";
    case errorParameterTwice: return withText("#define macro argument '%s' redefinition");
    case errorArgumentCount: return withText("argument count mismatch for macro '%s'");
    case errorArgumentExpected: return "macro argument expected after '#'";
    case errorEndInMacro: return withText("unexpected EOF during expansion of macro '%s'");
    case errorInvalidExpression: return "invalid expression";
    case errorIncludeNotFound: return withText("cannot find include file: '%s'");
    case errorIncludeDepth: return withNumber("too many include files: max depth = %d");
    case errorStringize: return "stringize operator '#' should be followed by macro argument";
    case errorConcatenate: return "invalid concatenate operator '##'";
    case errorOpenComment: return "matching '*/' not found";
    default: return FormatString("C pre-processor error #%d)", error.GetCode());
    }
}

void RegisterErrorProviders() {
    static constexpr ParseErrorProvider parseErrors;
    static constexpr PpErrorProvider ppErrors;
    [[maybe_unused]] static const bool once = orx::err::GetErrorMgr().AddProvider(parseErrorDomain, &parseErrors) &&
                                              orx::err::GetErrorMgr().AddProvider(ppErrorDomain, &ppErrors);
}

ptrdiff_t SetNestedParseError(const TSrcPos& pos) {
    return SetParseError(errorAtPosition, "%s%d%R", pos.file.GetView(), pos.line);
}

bool LastErrorHasPosition() {
    const orx::err::ErrorRef error = orx::err::GetLastError();
    return error.GetDomain() == parseErrorDomain && error.GetCode() == errorAtPosition;
}

}
