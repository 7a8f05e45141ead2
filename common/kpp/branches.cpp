// "#if" and its relatives. What they leave out is read from the scanner: no macro is expanded in it, and no directive
// carried out.

#include "common/kpp/preprocessor.h"

#include <utility>

namespace kpp {

// The source's next token is the directive; the scanner stands right behind it.
bool CPreProcessor::Conditional(TParser& source) {
    const TToken directive = source.GetToken();
    source.NextToken();
    switch (directive.code) {
    case directiveIf: {
        bool holds = false;
        return EvaluateIfExpression(directive, holds) && EnterConditional(directive, holds);
    }
    case directiveIfdef:
    case directiveIfndef: {
        const TToken* name = TakeOperand(macros.scanner, tokenIdentifier);
        if (!name) return false;
        const bool isDefined = macros.IsDefined(name->text);
        return EnterConditional(*name, isDefined == (directive.code == directiveIfdef));
    }
    case directiveEndif:
        if (conditionals_.empty()) return Fail(directive, errorUnexpectedEndif);
        conditionals_.pop_back();
        return true;
    default: return conditionals_.empty() ? Fail(directive, errorUnexpectedElse) : SkipInactiveBranch(directive);
    }
}

bool CPreProcessor::EvaluateIfExpression(const TToken& directive, bool& holds) {
    const bool before = std::exchange(macros.usesForeignMacros, true);
    const bool succeeded = EvaluateCondition(directive, holds);
    macros.usesForeignMacros = before;
    return succeeded;
}

bool CPreProcessor::EvaluateCondition(const TToken& directive, bool& holds) {
    CDirectiveLine line(macros.scanner, directive);
    CConditionLine condition(macros, line);
    int32_t value = 0;
    if (!conditionGrammar(condition, value)) return Fail(condition.GetFailure());
    // The grammar has looked at the token behind the condition, and may have stopped because that one failed.
    if (condition.GetToken().code == tokenFailure) return Fail(condition.GetToken());
    line.SkipRest();
    holds = value != 0;
    return true;
}

// Reading goes on in the first branch that holds, or behind the "#endif".
bool CPreProcessor::EnterConditional(TToken directive, bool holds) {
    conditionals_.push_back({directive.pos});
    while (!holds) {
        if (!SkipBranch(directive)) return false;
        if (directive.code == directiveEndif) return conditionals_.pop_back(), true;
        if (directive.code == directiveElse) return conditionals_.back().isInElse = true;
        if (!EvaluateIfExpression(directive, holds)) return false;
    }
    return true;
}

// The branch that held has ended: all further ones are left out, whatever their conditions are.
bool CPreProcessor::SkipInactiveBranch(TToken directive) {
    for (bool isLast = conditionals_.back().isInElse; directive.code != directiveEndif;) {
        if (isLast) return Fail(directive, errorUnexpectedElse);
        isLast = directive.code == directiveElse;
        if (!SkipBranch(directive)) return false;
    }
    conditionals_.pop_back();
    return true;
}

// From a token of a directive's line through the "#elif", "#else" or "#endif" that ends its branch, which it becomes.
bool CPreProcessor::SkipBranch(TToken& directive) {
    TRagelParser& scanner = macros.scanner;
    if (directive.code != directiveElse) CDirectiveLine(scanner, directive).SkipRest();
    const auto onOpenLiteral = std::exchange(scanner.onOpenLiteral, nullptr); // quotes mean nothing here
    const TToken first = scanner.GetToken(0, skipNothing);
    for (int inner = 0;; scanner.NextToken(skipNothing)) {
        const TToken& token = scanner.GetToken(0, skipNothing);
        if (token.IsLast()) break;
        if (token.code == directiveIf || token.code == directiveIfdef || token.code == directiveIfndef)
            ++inner;
        else if (IsConditional(token.code) && !inner)
            break;
        else if (token.code == directiveEndif)
            --inner;
    }
    scanner.onOpenLiteral = onOpenLiteral;
    directive = scanner.GetToken();
    if (directive.code == tokenFailure) return Fail(directive);
    if (onExcludedCode && first != directive) onExcludedCode(first, directive);
    scanner.NextToken();
    return directive.code != tokenEnd || FailAtEnd(directive);
}

// What an included file has left open is missed there.
bool CPreProcessor::FailAtEnd(TToken end) {
    if (const TSrcPos& pos = conditionals_.back().pos; pos.file != end.pos.file) end.pos = pos;
    return Fail(end, errorMissingEndif);
}

}
