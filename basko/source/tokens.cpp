#include "basko/source/tokens.h"

#include "system/text.h"

#include <algorithm>
#include <array>

namespace kb {
namespace {

using enum basic::Operator;

struct TSpelling {
    std::string_view text;
    int code;
};

// Of two words for one thing the first is the one that messages name.
constexpr TSpelling spellings[] = {
    {"short", keywordShort},
    {"integer", keywordShort},
    {"string", keywordString},
    {"wstring", keywordWString},
    {"boolean", keywordBoolean},
    {"byte", keywordByte},
    {"char", keywordChar},
    {"word", keywordWord},
    {"dword", keywordDword},
    {"long", keywordLong},
    {"float", keywordFloat},
    {"real", keywordFloat},
    {"enum", keywordEnum},
    {"type", keywordType},
    {"doevents", keywordDoEvents},
    {"const", keywordConst},
    {"dim", keywordDim},
    {"as", keywordAs},
    {"end", keywordEnd},
    {"declare", keywordDeclare},
    {"function", keywordFunction},
    {"sub", keywordSub},
    {"goto", keywordGoto},
    {"select", keywordSelect},
    {"case", keywordCase},
    {"if", keywordIf},
    {"then", keywordThen},
    {"else", keywordElse},
    {"for", keywordFor},
    {"to", keywordTo},
    {"step", keywordStep},
    {"next", keywordNext},
    {"exit", keywordExit},
    {"while", keywordWhile},
    {"wend", keywordWend},
    {"do", keywordDo},
    {"loop", keywordLoop},
    {"until", keywordUntil},
    {"byref", keywordByRef},
    {"byval", keywordByVal},
    {"byptr", keywordByPtr},
    {"xor", keywordXor},
    {"not", keywordNot},
    {"mod", keywordMod},
    {"object", keywordObject},
    {"syscall", keywordSyscall},
    {"event", keywordEvent},
    {"property", keywordProperty},
    {"get", keywordGet},
    {"set", keywordSet},
    {"ref", keywordRef},
    {"sizeof", keywordSizeOf},
    {"countof", keywordCountOf},
    {"include", keywordInclude},
    {"includepp", keywordIncludePp},
    {"public", keywordPublic},
    {"library", keywordLibrary},
    {"shl", tokenShiftLeft},
    {"shr", tokenShiftRight},
    {"=", tokenEqual},
    {"<>", tokenNotEqual},
    {"<=", tokenLessEqual},
    {">=", tokenGreaterEqual},
    {"or", tokenOr},
    {"and", tokenAnd},
};

constexpr uint8_t hashOf(std::string_view word) {
    return uint8_t(text::lowerLetter(word.front()) * 31 + text::lowerLetter(word.back()) * 7 + int(word.size()));
}

// Each in the first free slot from its hash on.
constexpr auto spellingsByHash = [] {
    std::array<TSpelling, 256> slots{};
    for (const TSpelling& spelling : spellings) {
        uint8_t slot = hashOf(spelling.text);
        while (!slots[slot].text.empty())
            ++slot;
        slots[slot] = spelling;
    }
    return slots;
}();

}

std::string_view TokenStringMap::GetTokenString(int code) {
    const TSpelling* found = std::ranges::find(spellings, code, &TSpelling::code);
    return found != std::end(spellings) ? found->text : "";
}

int TokenStringMap::GetWordCode(std::string_view word) {
    uint8_t slot = hashOf(word);
    while (!spellingsByHash[slot].text.empty() && !text::sameName(spellingsByHash[slot].text, word))
        ++slot;
    return spellingsByHash[slot].text.empty() ? tokenIdentifier : spellingsByHash[slot].code;
}

orx::sl::String GetTokenText(int code) {
    if (code == tokenEnd) return "EOF";
    if (code <= UINT8_MAX) return std::string(1, char(code));
    const std::string_view spelling = TokenStringMap::GetTokenString(code);
    return spelling.empty() ? text::format("<%d>", code) : std::string(spelling);
}

std::optional<EKvType> SimpleTypeOf(int code) {
    switch (code) {
    case keywordBoolean: return EKvType_Bool;
    case keywordChar: return EKvType_Int8;
    case keywordByte: return EKvType_UInt8;
    case keywordShort: return EKvType_Int16;
    case keywordWord: return EKvType_UInt16;
    case keywordLong: return EKvType_Int32;
    case keywordDword: return EKvType_UInt32;
    case keywordFloat: return EKvType_Float;
    default: return {};
    }
}

basic::Operator OperatorOf(int code) {
    switch (code) {
    case tokenOr: return bitOr;
    case tokenAnd: return bitAnd;
    case keywordXor: return bitXor;
    case tokenEqual: return equal;
    case tokenNotEqual: return notEqual;
    case '<': return less;
    case tokenLessEqual: return lessEqual;
    case '>': return greater;
    case tokenGreaterEqual: return greaterEqual;
    case tokenShiftLeft: return shiftLeft;
    case tokenShiftRight: return shiftRight;
    case '+': return plus;
    case '-': return minus;
    case '*': return times;
    case '/': return divide;
    case keywordMod: return modulo;
    case keywordNot: return bitNot;
    default: return none;
    }
}

EKvUnOp UnaryOperatorOf(basic::Operator operation) { return operation == minus ? EKvUnOp_Minus : EKvUnOp_Not; }

EKvBinOp BinaryOperatorOf(basic::Operator operation) {
    switch (operation) {
    case bitOr: return EKvBinOp_Or;
    case bitAnd: return EKvBinOp_And;
    case bitXor: return EKvBinOp_Xor;
    case shiftLeft: return EKvBinOp_Shl;
    case shiftRight: return EKvBinOp_Shr;
    case plus: return EKvBinOp_Add;
    case minus: return EKvBinOp_Sub;
    case times: return EKvBinOp_Mul;
    case divide: return EKvBinOp_Div;
    default: return EKvBinOp_Mod;
    }
}

EKvRelOp RelationalOperatorOf(basic::Operator operation) {
    switch (operation) {
    case equal: return EKvRelOp_Eq;
    case notEqual: return EKvRelOp_Ne;
    case less: return EKvRelOp_Lt;
    case lessEqual: return EKvRelOp_Le;
    case greater: return EKvRelOp_Gt;
    default: return EKvRelOp_Ge;
    }
}

}
