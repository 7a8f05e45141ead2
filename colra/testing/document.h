#pragma once
// A document in memory, and a lexer chosen by its name.

#include "interfaces/colra.h"

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

namespace colra {

struct ReleaseLexer {
    void operator()(ILexer* lexer) const { lexer->Release(); }
};
using Lexer = std::unique_ptr<ILexer, ReleaseLexer>;

inline Lexer createLexer(std::string_view wanted) {
    for (unsigned index = 0; GetLexerFactory(index); ++index) {
        char name[32];
        GetLexerName(index, name, sizeof name);
        if (name == wanted) return Lexer(GetLexerFactory(index)());
    }
    return nullptr;
}

struct Document final : IDocument {
    explicit Document(std::string content) : text(std::move(content)), styles(text.size(), '\x7F') {
        for (size_t at = 0; at < text.size(); ++at)
            if (text[at] == '\n' || (text[at] == '\r' && text[at + 1] != '\n')) starts.push_back(int(at + 1));
        levels.resize(starts.size(), fold::base);
        states.resize(starts.size());
    }

    void colour(ILexer& lexer, int start, int end) {
        const int initStyle = start ? StyleAt(start - 1) : 0;
        lexer.Lex(start, end - start, initStyle, this);
        lexer.Fold(start, end - start, initStyle, this);
    }
    void colour(ILexer& lexer) { colour(lexer, 0, Length()); }

    void SetErrorStatus(int status) override { errorStatus = status; }
    int Length() const override { return int(text.size()); }
    void GetCharRange(char* buffer, int position, int length) const override {
        text.copy(buffer, size_t(length), size_t(position));
    }
    int StyleAt(int position) const override { return styles.at(size_t(position)); }
    int LineFromPosition(int position) const override {
        return int(std::ranges::upper_bound(starts, position) - starts.begin()) - 1;
    }
    int LineStart(int line) const override { return size_t(line) < starts.size() ? starts[size_t(line)] : Length(); }
    int GetLevel(int line) const override { return levels.at(size_t(line)); }
    void SetLevel(int line, int level) override { levels.at(size_t(line)) = level; }
    int GetLineState(int line) const override { return states.at(size_t(line)); }
    void SetLineState(int line, int state) override { states.at(size_t(line)) = state; }
    void StartStyling(int position) override { styled = size_t(position); }
    void SetStyles(int length, const char* values) override {
        styles.replace(styled, size_t(length), values, size_t(length));
        styled += size_t(length);
    }

    std::string text, styles;
    std::vector<int> starts{0}, levels, states;
    size_t styled = 0;
    int errorStatus = 0;
};

}
