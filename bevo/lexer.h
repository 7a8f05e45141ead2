#pragma once
// Splits the inputs into tokens. Inputs lie on a stack: an included file is read to its end before the file that
// includes it goes on.

#include "bevo/names.h"
#include "bevo/token.h"

#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// The name of a kind of token for messages: "identifier", "Then", ")".
std::string GetTokenName(int kind);

enum class InputKind { basic, page };

// One input while it is read.
struct PARSE_CONTEXT {
    const SourceText* source;
    const char* cursor;
    const char* end;
    int line = 1;
    const char* lineStart; // the column is the distance from here
    bool page = false;     // HTML with code between "<?" and "?>"
    bool inText = false;   // of a page
    std::deque<Token> lookahead;
};

class CLexProcessor {
public:
    static constexpr int maxDepth = 1024;

    explicit CLexProcessor(bool warnings) : warnings_(warnings) {}

    void Push(std::string path, std::string content, InputKind kind = InputKind::basic);
    NameTable& names() { return names_; }

private:
    bool warnings_;
    NameTable names_;
    std::deque<SourceText> sources_;
    std::vector<PARSE_CONTEXT> inputs_;
};
