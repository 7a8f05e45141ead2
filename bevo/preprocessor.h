#pragma once
// The token stream that the parser reads: directives are executed, macros replaced, included files follow in place.

#include "bevo/lexer.h"

#include <deque>
#include <string>
#include <string_view>
#include <vector>

// "#define N 10 - 2": the tokens after the name, to the end of the line. There are no parameters.
struct Macro {
    std::string_view name;
    std::vector<Token> body;
    Macro* next = nullptr; // another one of the same Name, with other letter case
};

class CPreProcessor : private CLexProcessor {
public:
    explicit CPreProcessor(bool warnings) : CLexProcessor(warnings) {}

    // The next token, or one further ahead; nothing is consumed. Never reads further than asked: a file that is opened
    // meanwhile starts behind the tokens that were looked at. The last input ends with tokenEnd, again and again; the
    // end of an included file is invisible.
    Token PeekToken(size_t ahead = 0);
    Token GetToken();

    // Reading continues in this input until it ends.
    using CLexProcessor::Push;
    // Forgets all inputs; macros stay.
    void Reset();

    using CLexProcessor::names; // Name& name = preprocessor.names().find("!strcpy")

    const Macro* FindMacro(std::string_view name) const; // letter case counts
    bool IsDefined(std::string_view name) const { return FindMacro(name) != nullptr; }

private:
    void step();

    std::deque<Token> output_;
    bool ended_ = false;
    int openConditions_ = 0;
};
