#pragma once
// Tokens of BASIC. Their texts are views into the source, which stays in memory as long as the preprocessor, so tokens
// and positions can be copied and kept freely.

#include <cstdint>
#include <string>
#include <string_view>

struct Name;

// One input: a file, or a text that the compiler made itself.
struct SourceText {
    std::string path; // as it was found, or "precompile_defines" and the like
    std::string content;
    size_t depth = 0; // that of its includer and one
};

struct SourcePosition {
    const SourceText* source = nullptr;
    int line = 0;   // from 1
    int column = 0; // from 1
    int block = 0;  // of a page's code, "<? .. ?>"; what a block includes belongs to it

    std::string_view path() const { return source ? std::string_view(source->path) : std::string_view(); }
};

// What a token is: one of these, or an operator character as itself ('(', ')', '*', '+', ',', '-', '.', '/', ':', '<',
// '=', '>', '?', '{', '}'). Scopes are numbered by the same codes.
enum TokenKind : int {
    tokenEnd = 0,
    tokenString = 127,  // text: what stands between the quotes, escapes as written
    tokenInteger = 128, // also a char constant
    tokenReal = 129,
    tokenName = 130,
    tokenHtml = 132,      // text of a page
    tokenHtmlClose = 133, // "?>"

    directiveIf = 135,
    directiveElse = 136,
    directiveElif = 137,
    directiveEndif = 138,
    directiveIfdef = 139,
    directiveIfndef = 140,
    directiveDefine = 142,
    directiveUndef = 143,
    directiveMessage = 144,
    directiveError = 145,

    keywordString = 147,
    keywordWString = 148,
    keywordByte = 149,
    keywordChar = 150,
    keywordWord = 151,
    keywordShort = 152, // also "Integer"
    keywordDword = 153,
    keywordLong = 154,
    keywordReal = 155, // also "Float"
    keywordBoolean = 156,
    keywordTrue = 157,
    keywordFalse = 158,
    keywordEnum = 159,
    keywordType = 160,
    keywordDoEvents = 161,
    keywordConst = 162,
    keywordDim = 163,
    keywordAs = 164,
    keywordEnd = 165,
    keywordInclude = 166,
    keywordIncludePp = 167,
    keywordPublic = 168,
    keywordDeclare = 169,
    keywordFunction = 170,
    keywordSub = 171,
    keywordSelect = 172,
    keywordCase = 173,
    keywordGoto = 174,
    keywordIf = 175,
    keywordThen = 176,
    keywordElse = 177,
    keywordFor = 178,
    keywordTo = 179,
    keywordStep = 180,
    keywordNext = 181,
    keywordExit = 182,
    keywordWhile = 183,
    keywordWend = 184,
    keywordDo = 185,
    keywordLoop = 186,
    keywordUntil = 187,
    keywordByRef = 188,
    keywordByVal = 189,
    keywordByPtr = 190,
    tokenGreaterEqual = 191,
    tokenLessEqual = 192,
    tokenNotEqual = 193,
    keywordMod = 194,
    keywordAnd = 195,
    keywordOr = 196,
    keywordNot = 197,
    keywordXor = 198,
    keywordShl = 199,
    keywordShr = 200,
    keywordObject = 201,
    keywordSyscall = 202,
    keywordEvent = 203,
    keywordProperty = 204,
    keywordGet = 205,
    keywordSet = 206,
    keywordRef = 207,
    keywordSizeOf = 208,
    keywordCountOf = 209,
    keywordLibrary = 210,
};

struct Token {
    SourcePosition position; // of the first character
    std::string_view text;   // as written; without the quotes of a literal
    int kind = tokenEnd;     // a TokenKind or an operator character
    union {
        uint32_t integer = 0; // of a tokenInteger
        float real;           // of a tokenReal
    };
    Name* name = nullptr; // of identifiers and keywords
};

// The text of a page stands on no line of code, whatever line it begins on.
inline bool isOnLineOf(const Token& token, const SourcePosition& position) {
    return token.position.line == position.line && token.position.source == position.source && token.kind != tokenHtml;
}

// Of two blocks in one line of a page, "<? .. ?><? .. ?>", the second one goes on with nothing of the first.
inline bool isInBlockOf(const Token& token, const SourcePosition& position) {
    return isOnLineOf(token, position) && token.position.block == position.block;
}
