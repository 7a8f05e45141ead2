#pragma once
// The tokens of Kavor C, beyond those that all languages have.

#include "common/kpp/token.h"

namespace kc {

using namespace kpp::codes;

enum : int {
    tokenIncludeB = 296, // inside a #define, the same code is tokenConcatenate
    tokenIncludePp,

    keywordVoid,
    keywordBool,
    keywordChar,
    keywordShort,
    keywordInt,
    keywordLong,
    keywordSigned,
    keywordUnsigned,
    keywordFloat,
    keywordString,
    keywordEvent,
    keywordTypedef,
    keywordStatic,
    keywordExtern,
    keywordPcall,
    keywordSyscall,
    keywordBasic,
    keywordSizeof,
    keywordStruct,
    keywordUnion,
    keywordEnum,
    keywordProperty,
    keywordObject,
    keywordIf,
    keywordElse,
    keywordFor,
    keywordWhile,
    keywordDo,
    keywordBreak,
    keywordContinue,
    keywordDoEvents,
    keywordReturn,
    keywordGoto,
    keywordSwitch,
    keywordCase,
    keywordDefault,

    tokenIncrement = 336,
    tokenDecrement,
    tokenArrow,
    tokenMulAssign,
    tokenDivAssign,
    tokenModAssign,
    tokenAddAssign,
    tokenSubAssign,
    tokenShlAssign,
    tokenShrAssign,
    tokenAndAssign,
    tokenXorAssign,
    tokenOrAssign,
    tokenScope,
    tokenEllipsis,

    tokenPageText,
    tokenLine,       // "#line"
    tokenExpression, // is never made: it names what a message says was expected
};

constexpr bool BeginsType(int code) { // unless it is the name of one
    return (code >= keywordVoid && code <= keywordString) || (code >= keywordStruct && code <= keywordEnum);
}

// What messages call a token: "EOF", ";", "identifier", "while", or a number as in "<351>".
orx::sl::String GetCompilerTokenName(int code);
orx::sl::String GetServiceTokenName(int code); // the editor's messages know fewer names, and other numbers

int FindKeyword(std::string_view word); // tokenIdentifier when the word is none

}
