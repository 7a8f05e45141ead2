#include "common/c/tokens.h"

#include "system/text.h"

#include <array>
#include <span>

namespace kc {

namespace {

struct Name {
    int code;
    std::string_view text;
};

// From keywordVoid on.
constexpr std::string_view keywords[] = {
    "void",   "bool",    "char",     "short",    "int",    "long",    "signed",    "unsigned", "float",
    "string", "__event", "typedef",  "static",   "extern", "__pcall", "__syscall", "__basic",  "sizeof",
    "struct", "union",   "enum",     "property", "object", "if",      "else",      "for",      "while",
    "do",     "break",   "continue", "doevents", "return", "goto",    "switch",    "case",     "default",
};
static_assert(std::size(keywords) == keywordDefault - keywordVoid + 1);

constexpr Name commonNames[] = {
    {tokenEnd, "EOF"},         {tokenIdentifier, "identifier"},
    {tokenInteger, "integer"}, {tokenReal, "double"},
    {tokenGuid, "guid"},       {tokenLiteral, "literal"},
    {tokenShiftLeft, "<<"},    {tokenShiftRight, ">>"},
    {tokenEqual, "=="},        {tokenNotEqual, "!="},
    {tokenLessEqual, "<="},    {tokenGreaterEqual, ">="},
    {tokenOr, "||"},           {tokenAnd, "&&"},
    {tokenIncrement, "++"},    {tokenDecrement, "--"},
    {tokenArrow, "->"},        {tokenMulAssign, "*="},
    {tokenDivAssign, "/="},    {tokenModAssign, "%="},
    {tokenAddAssign, "+="},    {tokenSubAssign, "-="},
    {tokenShlAssign, "<<="},   {tokenShrAssign, ">>="},
    {tokenAndAssign, "&="},    {tokenXorAssign, "^="},
    {tokenOrAssign, "|="},     {tokenScope, "::"},
    {tokenEllipsis, "..."},    {tokenExpression, "expression"},
};

constexpr Name compilerNames[] = {
    {tokenFailure, "lexer-error"},
    {directiveIf, "#if"},
    {directiveElse, "#else"},
    {directiveElif, "#elif"},
    {directiveEndif, "#endif"},
    {directiveIfdef, "#ifdef"},
    {directiveIfndef, "#ifndef"},
    {tokenDefined, "defined"},
    {directiveDefine, "#define"},
    {directiveUndef, "#undef"},
    {directiveInclude, "#include"},
    {directivePragma, "#pragma"},
    {directiveError, "#error"},
    {pragmaMessage, "pragma-message"},
    {pragmaOnce, "pragma-once"},
    {pragmaPack, "pragma-pack"},
    {tokenIncludeLiteral, "include-literal"},
    {tokenIncludeB, "#includeb"},
    {tokenIncludePp, "#includepp"},
    {tokenPageText, "?>"},
};

constexpr Name serviceNames[] = {
    {tokenLine, "<298>"},       {keywordSigned, "<305>"}, {keywordObject, "<322>"},
    {keywordDoEvents, "<330>"}, {keywordGoto, "<332>"},
};

orx::sl::String nameOf(int code, std::span<const Name> ownNames) {
    for (const std::span<const Name> names : {ownNames, std::span<const Name>(commonNames)})
        for (const Name& name : names)
            if (name.code == code) return name.text;
    if (code >= keywordVoid && code <= keywordDefault) return keywords[code - keywordVoid];
    if (code >= 128 && code < 256) return "character beyond ASCII";
    return code < 256 ? std::string(1, char(code)) : text::format("<%d>", code);
}

// Every name in a program is asked for, so each keyword has a slot of its own: one comparison decides.
constexpr size_t slotOf(std::string_view word) {
    return (size_t(word[0] * 7 + word[1] * 3 + word.back() * 4) + word.size()) % 128;
}

constexpr auto keywordSlots = [] {
    std::array<uint16_t, 128> slots{};
    for (int code = keywordVoid; code <= keywordDefault; ++code) {
        uint16_t& slot = slots[slotOf(keywords[code - keywordVoid])];
        if (slot) throw "two keywords share a slot: choose other factors";
        slot = uint16_t(code);
    }
    return slots;
}();

}

orx::sl::String GetCompilerTokenName(int code) { return nameOf(code, compilerNames); }
orx::sl::String GetServiceTokenName(int code) { return nameOf(code, serviceNames); }

int FindKeyword(std::string_view word) {
    if (word.size() < 2) return tokenIdentifier;
    const int code = keywordSlots[slotOf(word)];
    return code && keywords[code - keywordVoid] == word ? code : tokenIdentifier;
}

}
