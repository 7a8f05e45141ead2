#pragma once
// Splits the inputs into tokens. Inputs lie on a stack: an included file is read to its end before the file that
// includes it goes on.

#include "bevo/source/names.h"
#include "bevo/source/token.h"

#include <deque>
#include <string>
#include <string_view>
#include <vector>

// A page is HTML with code between "<?" and "?>".
enum class InputKind { basic, page };

// One input while it is read.
struct PARSE_CONTEXT {
    const SourceText* source;
    const char* cursor;
    const char* end;
    const char* lineStart; // columns are counted from here
    int line = 1;
    int block = 0;
    bool page = false;
    bool inText = false;         // of a page: outside "<?" and "?>"
    std::vector<Token> unread{}; // looked at or put back; the next one is the last

    void startLine(const char* start) {
        lineStart = start;
        ++line;
    }
    SourcePosition position() const { return {source, line, int(cursor - lineStart) + 1, block}; }
};

class CLexProcessor {
public:
    explicit CLexProcessor(bool warnings) : warnings_(warnings) {}

    // Reading goes on in this input. Its text is kept until the end, for the tokens' sake.
    void Push(std::string path, std::string content, InputKind kind = InputKind::basic);
    NameTable& names() { return names_; }

protected:
    // Tokens as they are written, directives and macros included. The end of an input is only seen when it is the last.
    Token GetRawToken();
    const Token& PeekRawToken();
    void UngetRawToken(const Token& token);
    void ClearInputs() { inputs_.clear(); }

    void Warning(const Token& at, int code, std::string_view message) const;

private:
    static constexpr size_t maxDepth = 1024;

    Token ReadCode(PARSE_CONTEXT& input);
    Token ReadPage(PARSE_CONTEXT& input);
    Token ReadPageText(PARSE_CONTEXT& input);
    void readName(PARSE_CONTEXT& input, Token& token);
    void readOperator(PARSE_CONTEXT& input, Token& token);

    const bool warnings_;
    NameTable names_;
    std::deque<SourceText> sources_;
    std::deque<std::string> pageTexts_; // those that differ from the source
    std::vector<PARSE_CONTEXT> inputs_;
};
