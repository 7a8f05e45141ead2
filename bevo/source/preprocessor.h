#pragma once
// The token stream that the parser reads: directives are executed, macros replaced, included files follow in place.

#include "bevo/source/lexer.h"

#include <deque>
#include <string_view>
#include <vector>

// "#define N 10 - 2": the tokens after the name, to the end of the line. There are no parameters.
struct Macro {
    std::string_view name;
    std::vector<Token> body;
    Macro* next = nullptr; // another one of the same Name, with other letter case
    bool expanding = false;
};

class CPreProcessor : private CLexProcessor {
public:
    using CLexProcessor::CLexProcessor;

    // The next token, or one further ahead; nothing is consumed. Never reads further than asked: a file that is opened
    // meanwhile starts behind the tokens that were looked at. The last input ends with tokenEnd, again and again; the
    // end of an included file is invisible.
    const Token& PeekToken(size_t ahead = 0) {
        if (next_ + ahead >= output_.size()) readAhead(ahead);
        return output_[std::min(next_ + ahead, output_.size() - 1)];
    }
    const Token& GetToken(); // stays until the next one is read

    // Reading goes on in this input until it ends.
    using CLexProcessor::Push;
    // Forgets all inputs; macros stay.
    void Reset();

    using CLexProcessor::names; // Name& name = preprocessor.names().find("!strcpy")

    // Letter case counts in macros' names.
    const Macro* FindMacro(std::string_view name);
    bool IsDefined(std::string_view name) { return FindMacro(name) != nullptr; }

private:
    void readAhead(size_t ahead);
    void step();

    Token directiveName();
    Token directiveText();
    void define();
    void undefine();
    void expand(Macro& macro, const SourcePosition& use, std::vector<Token>& result);

    void openGroup(const Token& directive, bool active);
    void beginPart(const Token& directive);
    Token skipPart();
    [[noreturn]] static void failUnexpected(const Token& directive);

    struct ConditionTokens;
    int32_t condition();
    int32_t primary();

    std::vector<Token> output_; // ready for the parser from next_ on
    size_t next_ = 0;
    bool ended_ = false; // the end token is in the output
    struct Group {
        Token directive;
        bool isLastPart = false; // its "#else" has come
    };
    std::vector<Group> openGroups_; // of "#if", the innermost last
    std::deque<Macro> macros_;
};
