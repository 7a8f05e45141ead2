#pragma once
// The walk over a range of a document, line by line. A lexer steps over a token and then paints it.

#include "colra/characters.h"
#include "interfaces/colra.h"

#include <cstring>
#include <string>

namespace colra {

class Cursor {
public:
    Cursor(IDocument& document, int start, int length);

    // Moves to the start of the next line, at first to the range's first one. False when there is none.
    bool nextLine();
    int line() const { return line_; }
    std::string_view lineText() const { return {lineStart_, lineEnd_}; }
    bool lineIsComplete() const { return lineEnds(lineEnd_[-1]); }

    bool inLine() const { return at_ < lineEnd_; }
    bool atLineBreak() const { return at_ + 1 == lineEnd_ && lineEnds(*at_); } // of "\r\n", the second byte
    // A few bytes beyond the range can be looked at, and are 0.
    char peek(int ahead = 0) const { return at_[ahead]; }
    bool sees(std::string_view text) const { return std::string_view(at_, text.size()) == text; }
    bool seesInAnyCase(std::string_view text) const;
    bool seesNumber() const { return digits(peek()) || (peek() == '.' && digits(peek(1))); }
    // The first byte from here that is not in the set, which must hold neither 0 nor a line end.
    char peekBehind(const CharSet& set) const {
        const char* next = at_;
        while (set(*next))
            ++next;
        return *next;
    }

    // No step leaves the line.
    void step(int count = 1) { at_ += count; }
    bool accept(std::string_view text) { return sees(text) && (at_ += text.size(), true); }
    bool accept(const CharSet& set) { return inLine() && set(*at_) && (++at_, true); }
    void skip(const CharSet& set) {
        const char* next = at_;
        while (next < lineEnd_ && set(*next))
            ++next;
        at_ = next;
    }
    void skipLine() { at_ = lineEnd_; }
    // Steps behind the text, or else behind the line.
    bool skipPast(std::string_view text);

    // What was stepped over and is not painted yet.
    std::string_view token() const { return {painted_, at_}; }
    std::string_view loweredToken(size_t limit = std::string_view::npos);
    void paint(char style) {
        if (style) std::memset(&styles_[size_t(painted_ - text_.data())], style, token().size());
        painted_ = at_;
    }
    // Hands the styles of the whole range to the document.
    void finish();

private:
    static constexpr size_t lookAhead = 16;

    IDocument& document_;
    int start_, line_;
    std::string text_, styles_, lowered_;
    const char *at_, *painted_, *lineStart_, *lineEnd_, *end_;
};

}
