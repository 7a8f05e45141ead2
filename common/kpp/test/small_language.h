#pragma once
// A scanner that is just enough like C for the preprocessor's tests, and a grammar that writes down what it reads.

#include "common/kpp/preprocessor.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <string>

namespace small {

using namespace kpp;

constexpr int directiveLine = 300;

struct Word {
    std::string_view text;
    int code;
};

// clang-format off
constexpr Word words[] = {
    {"#ifdef", directiveIfdef}, {"#ifndef", directiveIfndef}, {"#if", directiveIf}, {"#elif", directiveElif},
    {"#else", directiveElse}, {"#endif", directiveEndif}, {"#define", directiveDefine}, {"#undef", directiveUndef},
    {"#include", directiveInclude}, {"#pragma", directivePragma}, {"#message", directiveMessage},
    {"#line", directiveLine}, {"##", tokenConcatenate}, {"#", tokenStringize}, {"defined", tokenDefined},
    {"once", pragmaOnce}, {"pack", pragmaPack}, {"message", pragmaMessage}, {"<<", tokenShiftLeft},
    {">>", tokenShiftRight}, {"==", tokenEqual}, {"!=", tokenNotEqual}, {"<=", tokenLessEqual},
    {">=", tokenGreaterEqual}, {"||", tokenOr}, {"&&", tokenAnd}};
// clang-format on

inline orx::sl::String tokenName(int code) {
    for (const Word& word : words)
        if (word.code == code) return word.text;
    switch (code) {
    case tokenEnd: return "EOF";
    case tokenIdentifier: return "identifier";
    case tokenInteger: return "integer";
    case tokenLiteral: return "literal";
    default: return std::string(1, char(code));
    }
}

// Null for a lexical error.
inline const TToken* scanToken(TRagelParser& base, std::string_view rest) {
    const char* p = rest.data();
    const auto upTo = [&](const char* stops) { return p + std::min(rest.find_first_of(stops, 1), rest.size()); };
    if (rest.starts_with("//")) return &base.CreateStringToken(p, upTo("\n"), 2, 0, tokenComment);
    if (rest.starts_with("#error")) return &base.CreateStringToken(p, upTo("\n"), 6, 0, directiveError);
    for (const Word& word : words)
        if (rest.starts_with(word.text)) return &base.CreateToken(p, p + word.text.size(), word.code);

    if (*p == '"' || *p == '\'' || (*p == '<' && std::isalpha(p[1]))) {
        const char* close = upTo(*p == '"' ? "\"" : *p == '<' ? ">" : "'");
        if (!*close) return nullptr;
        if (*p == '\'') return &base.CreateCharToken(p, close + 1, 1, 1);
        return &base.CreateStringToken(p, close + 1, 1, 1, *p == '"' ? tokenLiteral : tokenIncludeLiteral);
    }
    const char* end = std::find_if(p, rest.end(), [](char c) { return !std::isalnum(c) && c != '_' && c != '.'; });
    if (end == p) return &base.CreateToken(p, p + 1, uint8_t(*p));
    if (!std::isdigit(*p)) return &base.CreateStringToken(p, end, 0, 0, tokenIdentifier);
    if (std::find(p, end, '.') != end) return &base.CreateFpToken(p, end);
    return rest.starts_with("0x") ? &base.CreateIntegerToken(p, end, 2, 16) : &base.CreateIntegerToken(p, end, 0, 10);
}

inline bool scan(TRagelParser& base, TScannerState& state) {
    while (std::isspace(*state.p))
        if (*state.p++ == '\n') base.NewLine(state.p);
    if (state.p == state.eof) return true;
    const TToken* token = scanToken(base, {state.p, state.eof});
    if (token) state.p = token->end();
    return token;
}

constexpr TScannerCallbacks scanner{.exec = scan, .lineDirective = directiveLine};

inline std::string show(const TToken& token) {
    switch (token.code) {
    case tokenIdentifier: return std::string(token.text);
    case tokenLiteral: return '"' + std::string(token.text) + '"';
    case tokenComment: return std::string(token.spelling);
    case tokenInteger: return std::to_string(token.integer);
    case tokenReal: return text::format("%g", token.real);
    default: return std::string(tokenName(token.code));
    }
}

inline std::string showPlace(const TToken& token) {
    return text::format("%s@%d:%d", show(token), token.pos.line, token.pos.column);
}

// All tokens with blanks between them, or the error. Before each one it looks so many tokens ahead.
inline std::string readAll(TParser& parser, size_t ahead = 0, std::string (*form)(const TToken&) = show) {
    std::string tokens;
    for (; parser.GetToken(ahead), !parser.GetToken().IsLast(); parser.NextToken())
        tokens += (tokens.empty() ? "" : " ") + form(parser.GetToken());
    return parser.GetToken().code == tokenEnd ? tokens : std::string(orx::err::GetLastErrorDescription());
}

class Preprocessor : public CPreProcessor {
public:
    explicit Preprocessor(std::string_view text, std::string_view name = "e.kc", bool concatenateLiterals = false)
        : CPreProcessor(small::scanner, tokenName, concatenateLiterals) {
        PushSource(name, text);
    }
};

inline std::string preprocess(std::string_view text, size_t ahead = 0) {
    Preprocessor preprocessor(text);
    return readAll(preprocessor, ahead);
}

inline std::string repeated(std::string_view text, size_t times) {
    std::string all;
    while (times--)
        all += text;
    return all;
}

struct Case {
    std::string text, outcome;
};

// The outcome must not depend on how far the grammar looks ahead.
inline void expectOutcomes(std::initializer_list<Case> cases) {
    for (const Case& one : cases)
        for (const size_t ahead : {0, 3})
            EXPECT_EQ(preprocess(one.text, ahead), one.outcome) << one.text.substr(0, 200);
}

}
