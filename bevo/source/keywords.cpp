#include "bevo/source/keywords.h"

#include "bevo/source/token.h"
#include "system/text.h"

// Of two words for one thing the first is the one that messages name.
static constexpr Keyword keywordTable[] = {
    {"#if", directiveIf},          {"#else", directiveElse},    {"#elif", directiveElif},
    {"#endif", directiveEndif},    {"#ifdef", directiveIfdef},  {"#ifndef", directiveIfndef},
    {"#define", directiveDefine},  {"#undef", directiveUndef},  {"#message", directiveMessage},
    {"#error", directiveError},    {"String", keywordString},   {"WString", keywordWString},
    {"Byte", keywordByte},         {"Char", keywordChar},       {"Word", keywordWord},
    {"Integer", keywordShort},     {"Short", keywordShort},     {"Dword", keywordDword},
    {"Long", keywordLong},         {"Float", keywordReal},      {"Real", keywordReal},
    {"Boolean", keywordBoolean},   {"True", keywordTrue},       {"False", keywordFalse},
    {"Enum", keywordEnum},         {"Type", keywordType},       {"DoEvents", keywordDoEvents},
    {"Const", keywordConst},       {"Dim", keywordDim},         {"As", keywordAs},
    {"End", keywordEnd},           {"Include", keywordInclude}, {"IncludePp", keywordIncludePp},
    {"Public", keywordPublic},     {"Declare", keywordDeclare}, {"Function", keywordFunction},
    {"Sub", keywordSub},           {"Select", keywordSelect},   {"Case", keywordCase},
    {"Goto", keywordGoto},         {"If", keywordIf},           {"Then", keywordThen},
    {"Else", keywordElse},         {"For", keywordFor},         {"To", keywordTo},
    {"Step", keywordStep},         {"Next", keywordNext},       {"Exit", keywordExit},
    {"While", keywordWhile},       {"Wend", keywordWend},       {"Do", keywordDo},
    {"Loop", keywordLoop},         {"Until", keywordUntil},     {"ByRef", keywordByRef},
    {"ByVal", keywordByVal},       {"ByPtr", keywordByPtr},     {"Mod", keywordMod},
    {"And", keywordAnd},           {"Or", keywordOr},           {"Not", keywordNot},
    {"Xor", keywordXor},           {"Shl", keywordShl},         {"Shr", keywordShr},
    {"Object", keywordObject},     {"Syscall", keywordSyscall}, {"Event", keywordEvent},
    {"Property", keywordProperty}, {"Get", keywordGet},         {"Set", keywordSet},
    {"Ref", keywordRef},           {"SizeOf", keywordSizeOf},   {"CountOf", keywordCountOf},
    {"Library", keywordLibrary},   {">=", tokenGreaterEqual},   {"<=", tokenLessEqual},
    {"<>", tokenNotEqual},         {"?>", tokenHtmlClose},
};

static constexpr std::array<uint8_t, 256> classify() {
    using Info = CKavorBasicTokenInfo;
    std::array<uint8_t, 256> classes{};
    const auto mark = [&](std::string_view characters, uint8_t bits) {
        for (unsigned char c : characters)
            classes[c] |= bits;
    };
    mark("#!", Info::startsName);
    mark("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz_$~", Info::startsName | Info::continuesName);
    mark("0123456789", Info::continuesName);
    mark("()*+,-./:<=>?{}", Info::operatorChar);
    mark(" \t\n\v\f\r", Info::blank);
    return classes;
}
constexpr std::array<uint8_t, 256> CKavorBasicTokenInfo::charClasses = classify();

std::span<const Keyword> CKavorBasicTokenInfo::keywords() { return keywordTable; }

std::string CKavorBasicTokenInfo::GetTokenName(int kind) {
    switch (kind) {
    case tokenString: return "string-literal";
    case tokenInteger: return "integer-constant";
    case tokenReal: return "float-constant";
    case tokenName: return "identifier";
    }
    if (kind > 0 && kind < 256 && charClasses[size_t(kind)] & operatorChar) return std::string(1, char(kind));
    for (const Keyword& keyword : keywordTable)
        if (keyword.kind == kind) return std::string(keyword.text);
    return text::format("(unknown token %d)", kind);
}

basic::Operator operatorOf(int token) {
    using enum basic::Operator;
    switch (token) {
    case keywordOr: return bitOr;
    case keywordAnd: return bitAnd;
    case keywordXor: return bitXor;
    case '=': return equal;
    case tokenNotEqual: return notEqual;
    case '<': return less;
    case tokenLessEqual: return lessEqual;
    case '>': return greater;
    case tokenGreaterEqual: return greaterEqual;
    case keywordShl: return shiftLeft;
    case keywordShr: return shiftRight;
    case '+': return plus;
    case '-': return minus;
    case '*': return times;
    case '/': return divide;
    case keywordMod: return modulo;
    case keywordNot: return bitNot;
    default: return none;
    }
}
