#pragma once
// The words of BASIC. "Shl", "Shr", "Or" and "And" have the codes that all languages share, and "=" is tokenEqual.

#include "common/basic/operators.h"
#include "common/kpp/token.h"
#include "interfaces/modra.h"

#include <optional>

namespace kb {

using namespace kpp::codes;
using kpp::TSrcPos;
using kpp::TToken;

enum : int {
    directiveLine = 297,
    keywordShort, // also "Integer"
    keywordString,
    keywordWString,
    keywordBoolean,
    keywordByte,
    keywordChar,
    keywordWord,
    keywordDword,
    keywordLong,
    keywordFloat, // also "Real"
    keywordEnum,
    keywordType,
    keywordDoEvents,
    keywordConst,
    keywordDim,
    keywordAs,
    keywordEnd,
    keywordDeclare,
    keywordFunction,
    keywordSub,
    keywordGoto,
    keywordSelect,
    keywordCase,
    keywordIf,
    keywordThen,
    keywordElse,
    keywordFor,
    keywordTo,
    keywordStep,
    keywordNext,
    keywordExit,
    keywordWhile,
    keywordWend,
    keywordDo,
    keywordLoop,
    keywordUntil,
    keywordByRef,
    keywordByVal,
    keywordByPtr,
    keywordXor,
    keywordNot,
    keywordMod,
    keywordObject,
    keywordSyscall,
    keywordEvent,
    keywordProperty,
    keywordGet,
    keywordSet,
    keywordRef,
    keywordSizeOf,
    keywordCountOf,
    keywordInclude,
    keywordIncludePp,
    keywordPublic,
    keywordLibrary,
};

struct TokenStringMap {
    static std::string_view GetTokenString(int code); // empty for a code without a spelling
    static int GetWordCode(std::string_view word);    // in any case; tokenIdentifier when it is no keyword
};

orx::sl::String GetTokenText(int code); // "EOF", "+", "shl", "<260>"

constexpr bool IsSubOrFunction(int code) { return code == keywordSub || code == keywordFunction; }
std::optional<EKvType> SimpleTypeOf(int code); // a string is not simple

basic::Operator OperatorOf(int code);
// The module model's names for them.
EKvUnOp UnaryOperatorOf(basic::Operator operation);
EKvBinOp BinaryOperatorOf(basic::Operator operation);
EKvRelOp RelationalOperatorOf(basic::Operator operation);

}
