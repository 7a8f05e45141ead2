#pragma once
// The compiler's errors are records in the thread's last error, as the preprocessor's are. The first one ends the run.

#include "common/kpp/errors.h"

namespace cevo {

constexpr GUID compilerErrorDomain{"{03F46151-71B9-475A-9EA8-4247AD40C5CF}"};

// Those that a source can cause. errors.cpp has their texts.
enum ECompilerError : int {
    errorUnionMemberNotPod = 1203,
    errorTypeNotAllowed = 1206,
    errorCannotCast = 1229, // takes the target first
    errorInvalidReturn = 1238,
    errorInvalidBitField = 1247,
    errorNotAValue = 1249,
    errorMemberTwice = 1250,
    errorInvalidDeclaration = 1251,
    errorReferenceToReference = 1252,
    errorCaseTwice = 1254,
    errorNoReturn = 1255,
    errorPathWithoutReturn = 1256,
    errorNoSyscallNumber = 1257,
    errorNotSupported = 1261,
    errorSyntax = 1262,
    errorUnexpectedEnd = 1263,
    errorQualifierTwice = 1264,
    errorStorageClassTwice = 1266,
    errorTypeSpecifierTwice = 1267,
    errorConventionTwice = 1268,
    errorUndeclared = 1270,
    errorTypeAsValue = 1273,
    errorNotAFunction = 1275,
    errorNotConstant = 1276,
    errorRedefinition = 1277,
    errorLocalFunction = 1279,
    errorBodyTwice = 1281,
    errorAlreadyDefined = 1282,
    errorNoType = 1283,
    errorBitFieldNotInteger = 1284,
    errorBitFieldTypeTooLarge = 1285,
    errorBitFieldTooWide = 1286,
    errorArgumentCount = 1287,
    errorMissingDefault = 1288,
    errorIllegalBreak = 1289,
    errorIllegalContinue = 1290,
    errorIllegalCase = 1291,
    errorIllegalDefault = 1292,
    errorDefaultTwice = 1293,
    errorVariableBeforeCase = 1294,
    errorMissingSubscript = 1295,
    errorNegativeSubscript = 1296,
    errorEmptyArray = 1297,
    errorUnknownSize = 1298,
    errorInvalidInitializer = 1299,
    errorInvalidProperty = 1301,
    errorUnnamedBitField = 1311,
    errorModifierNotAllowed = 1319,
    warningOpenLiteral = 1320,
    errorFunctionPointer = 1321,
    errorSwitchNotInteger = 1322,
    errorSwitchTooWide = 1323,
    errorUndefinedLabel = 1324,
    warningCallMissing = 1325,
    errorStringTooLong = 1326,
    errorIncompleteType = 1327,
    errorBackEnd = 1328,        // takes a result code and its description
    warningTextCut = 1329,      // takes the bytes that stay, and all
    errorNoImplicitCast = 2202, // takes the target first
};

class ErrorProvider final : public orx::err::ErrorProvider {
public:
    orx::sl::String GetErrorDescription(const orx::err::ErrorRef& error) const override;
};

void RegisterErrorProvider(); // storing an error does it too

// The arguments are numbers and narrow texts.
template <class... Arguments> void SetCompilerError(ECompilerError code, const Arguments&... arguments) {
    RegisterErrorProvider();
    const std::string format = (std::string() + ... + (std::is_integral_v<Arguments> ? "%d" : "%s"));
    orx::err::SetPackedError(
        compilerErrorDomain, code, format.c_str(),
        std::conditional_t<std::is_integral_v<Arguments>, Arguments, std::string_view>(arguments)...);
}

// Leaves the grammar, from however deep inside. It carries nothing: the last error says what is wrong.
struct CompileError {};

template <class... Arguments> [[noreturn]] void Raise(ECompilerError code, const Arguments&... arguments) {
    SetCompilerError(code, arguments...);
    throw CompileError();
}
// Elsewhere than at the next token.
template <class... Arguments>
[[noreturn]] void RaiseAt(const kpp::TSrcPos& pos, ECompilerError code, const Arguments&... arguments) {
    SetCompilerError(code, arguments...);
    kpp::SetNestedParseError(pos);
    throw CompileError();
}
[[noreturn]] void RaiseTooBig(); // a number, or the size of something
[[noreturn]] void RaiseBackEndError(HRESULT result);

void PrintWarning(const kpp::TSrcPos& pos, ECompilerError code, orx::sl::PackArguments numbers);
void WarnOfMissingEndif(const kpp::TSrcPos& directive); // where nothing is left out

// For the calls whose refusal is a fault of the source. Any other failing call ends the run as a ComError.
inline void CheckHResult(HRESULT result) {
    if (FAILED(result)) RaiseBackEndError(result);
}

template <class... Numbers> void ReportWarning(const kpp::TSrcPos& pos, ECompilerError code, Numbers... numbers) {
    const orx::sl::PackArgument arguments[] = {orx::sl::PackArgument(numbers)..., orx::sl::PackArgument()};
    PrintWarning(pos, code, {arguments, sizeof...(numbers)});
}

}
