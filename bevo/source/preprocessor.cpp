#include "bevo/source/preprocessor.h"

#include "bevo/diagnostics.h"
#include "bevo/source/keywords.h"
#include "common/basic/conditions.h"

static constexpr std::string_view missingEndif = "matching '#endif' not found";

const Token& CPreProcessor::GetToken() {
    const Token& token = PeekToken();
    if (token.kind != tokenEnd) ++next_;
    return token;
}

void CPreProcessor::Reset() {
    ClearInputs();
    openGroups_.clear();
    output_.clear();
    next_ = 0;
    ended_ = false;
}

void CPreProcessor::readAhead(size_t ahead) {
    output_.erase(output_.begin(), output_.begin() + ptrdiff_t(next_));
    next_ = 0;
    while (!ended_ && output_.size() <= ahead)
        step();
}

static Macro* macroOf(const Token& token) {
    Macro* macro = token.name ? token.name->macros : nullptr;
    while (macro && macro->name != token.text)
        macro = macro->next;
    return macro;
}

const Macro* CPreProcessor::FindMacro(std::string_view name) {
    Token token;
    token.text = name;
    token.name = names().findExisting(name);
    return macroOf(token);
}

// Reads one token and does what it says; the output may grow by none or by many.
void CPreProcessor::step() {
    const Token token = GetRawToken();
    switch (token.kind) {
    case tokenName:
        if (Macro* macro = macroOf(token))
            expand(*macro, token.position, output_);
        else
            output_.push_back(token);
        break;
    case directiveIf: openGroup(token, condition() != 0); break;
    case directiveIfdef: openGroup(token, macroOf(directiveName())); break;
    case directiveIfndef: openGroup(token, !macroOf(directiveName())); break;
    case directiveElse:
    case directiveElif:
    case directiveEndif:
        if (openGroups_.empty()) failUnexpected(token);
        for (Token next = token; next.kind != directiveEndif; next = skipPart())
            beginPart(next);
        openGroups_.pop_back();
        break;
    case directiveDefine: define(); break;
    case directiveUndef: undefine(); break;
    case directiveMessage: {
        const Token text = directiveText();
        printMessage(text.position, text.text);
        break;
    }
    case directiveError: {
        const Token text = directiveText();
        throwError(text.position, 1006, "\"%s\"", text.text);
    }
    case tokenEnd: // nothing is lost, unless an "#else" was meant for another group
        if (!openGroups_.empty()) Warning(openGroups_.back().directive, 1006, missingEndif);
        ended_ = true;
        [[fallthrough]];
    default: output_.push_back(token);
    }
}

Token CPreProcessor::directiveName() {
    const Token name = GetRawToken();
    if (name.kind != tokenName) throwError(name.position, 1006, "identifier expected");
    return name;
}

Token CPreProcessor::directiveText() {
    const Token text = GetRawToken();
    if (text.kind != tokenString)
        throwError(text.position, 1006, "'%s' expected", CKavorBasicTokenInfo::GetTokenName(tokenString));
    return text;
}

void CPreProcessor::define() {
    const Token name = directiveName();
    Macro* macro = macroOf(name);
    if (macro) {
        Warning(name, 1006, text::format("preprocessor redefinition of '%s'", name.text));
        macro->body.clear();
    } else {
        macro = &macros_.emplace_back(name.text, std::vector<Token>(), name.name->macros);
        name.name->macros = macro;
    }
    while (PeekRawToken().kind != tokenEnd && isInBlockOf(PeekRawToken(), name.position))
        macro->body.push_back(GetRawToken());
}

void CPreProcessor::undefine() {
    const Token name = directiveName();
    const Macro* macro = macroOf(name);
    if (!macro) return;
    Macro** link = &name.name->macros;
    while (*link != macro)
        link = &(*link)->next;
    *link = macro->next;
}

// The tokens that a use of the macro stands for; they take its position. Sixty macros, each of which names the one
// before it twice, are no loop, but would never end either.
void CPreProcessor::expand(Macro& macro, const SourcePosition& use, std::vector<Token>& result) {
    constexpr int maxTokens = 500'000;
    struct Level {
        Macro* macro;
        size_t next;
    };
    std::vector<Level> levels;
    int tokensRead = 0;
    const auto enter = [&](Macro& inner) {
        if (inner.expanding || tokensRead > maxTokens)
            throwError(use, 1006, "preprocessor loop detected for %s", inner.name);
        inner.expanding = true;
        levels.push_back({&inner, 0});
    };
    enter(macro);
    while (!levels.empty()) {
        Level& level = levels.back();
        if (level.next == level.macro->body.size()) {
            level.macro->expanding = false;
            levels.pop_back();
            continue;
        }
        const Token& token = level.macro->body[level.next++];
        ++tokensRead;
        if (Macro* inner = macroOf(token)) {
            enter(*inner);
        } else {
            result.push_back(token);
            result.back().position = use;
        }
    }
}

// Behind "#if": reading goes on in the first part that holds, or behind the group when none does.
void CPreProcessor::openGroup(const Token& directive, bool active) {
    openGroups_.push_back({directive});
    while (!active) {
        const Token next = skipPart();
        if (next.kind == directiveEndif) return openGroups_.pop_back();
        beginPart(next);
        active = next.kind == directiveElse || condition();
    }
}

// "#else" has the last part.
void CPreProcessor::beginPart(const Token& directive) {
    if (openGroups_.back().isLastPart) failUnexpected(directive);
    openGroups_.back().isLastPart = directive.kind == directiveElse;
}

void CPreProcessor::failUnexpected(const Token& directive) {
    throwError(directive.position, 1006, "unexpected '%s'", CKavorBasicTokenInfo::GetTokenName(directive.kind));
}

// Up to the "#elif", "#else" or "#endif" that ends this part of the group, whatever groups lie inside.
Token CPreProcessor::skipPart() {
    for (int inner = 0;;) {
        const Token token = GetRawToken();
        switch (token.kind) {
        case directiveIf:
        case directiveIfdef:
        case directiveIfndef: ++inner; break;
        case directiveElse:
        case directiveElif:
            if (!inner) return token;
            break;
        case directiveEndif:
            if (!inner) return token;
            --inner;
            break;
        case tokenEnd: throwError(token.position, 1006, missingEndif);
        }
    }
}

struct CPreProcessor::ConditionTokens {
    CPreProcessor& input;

    basic::Operator nextOperator() { return operatorOf(input.PeekRawToken().kind); }
    Token take() { return input.GetRawToken(); }
    int32_t primary() { return input.primary(); }
    [[noreturn]] void failDivision(const Token& at) { throwError(at.position, 1006, "division or modulo by zero"); }
    void checkPrefixes(size_t) {}
};

// It ends at the first token that does not continue it, which may stand on the next line.
int32_t CPreProcessor::condition() {
    ConditionTokens tokens{*this};
    return basic::Condition(tokens).evaluate();
}

int32_t CPreProcessor::primary() {
    const Token token = GetRawToken();
    switch (token.kind) {
    case tokenInteger: return int32_t(token.integer);
    case keywordTrue: return 1;
    case keywordFalse: return 0;
    case tokenName: {
        std::vector<Token> tokens;
        if (Macro* macro = macroOf(token)) expand(*macro, token.position, tokens);
        if (tokens.empty()) return 0;
        // The rest of the body takes part in the expression: with "#define N 10 - 2", "N = 8" holds.
        for (auto last = tokens.rbegin(); last != tokens.rend(); ++last)
            UngetRawToken(*last);
        ConditionTokens rest{*this};
        return basic::Condition(rest).prefixed();
    }
    }
    Warning(token, 1006, "invalid preprocesor expression");
    return 0;
}
