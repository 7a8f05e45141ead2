// Statements. They matter for their scopes, their declarations and the names that they use.

#include "celko/parser/parser.h"

namespace kc {

bool CParser::ParseStatement() {
    while (Peek() == tokenIdentifier && Peek(1) == ':') {
        Take();
        Take();
        if (Peek() == '}') return true;
    }
    switch (Peek()) {
    case '{': return ParseCompoundStatement();
    case keywordIf: return ParseIf();
    case keywordWhile: return Take(), ParseCondition() && ParseSubstatement();
    case keywordDo: return ParseDo();
    case keywordFor: return ParseFor();
    case keywordSwitch: return ParseSwitch();
    case keywordCase:
    case keywordDefault: return ParseCaseLabel();
    case keywordReturn: return ParseReturn();
    case keywordBreak:
    case keywordContinue: return Take(), SkipStatement(braceDepth_), true;
    case keywordGoto: return Take(), Expect(tokenIdentifier) && (Accept(';'), true);
    case keywordDoEvents: return Take(), Accept(';'), true;
    case keywordElse: // a stray one
    case ';': return Take(), true;
    default: return ParseDeclarationOrExpression();
    }
}

// One that fails costs only itself.
void CParser::PassStatement() {
    const int depth = braceDepth_;
    const size_t start = GetConsumedCount();
    if (!ParseStatement()) SkipStatement(depth, start);
}

// The body of a branch or loop. What it declares ends with it, even without braces.
bool CParser::ParseSubstatement() {
    Accept(')'); // one too many
    if (Peek() == '{') return ParseCompoundStatement();
    return !IsCancelled() && statements_.Enter([&] {
        return IsTypeStart(0) ? InScope([&] { return ParseStatement(); }) : ParseStatement();
    });
}

bool CParser::ParseDeclarationOrExpression() {
    TDeclSpec specifiers;
    return ParseDeclSpecifiers(specifiers) &&
           (specifiers.type ? ParseInitDeclarators(specifiers) : ParseExpressionStatement());
}

bool CParser::ParseExpressionStatement() {
    TOperand value;
    return ParseExpression(value) && Expect(';');
}

bool CParser::ParseCompoundStatement(bool isSwitchBody) {
    if (com::get(*currentScope, &IKvScope::get_Level) >= GetMaxScopeLevel()) return false;
    return InScope([&] { return ParseBlockContents(isSwitchBody); }) && Accept('}');
}

// From the "{" up to the "}". A statement that fails costs only itself; false when the block never ends.
bool CParser::ParseBlockContents(bool isSwitchBody) {
    return statements_.Enter([&] {
        Take();
        while (Peek() != '}' && HasTokensLeft()) {
            if (isSwitchBody && (Peek() == keywordCase || Peek() == keywordDefault)) BeginSwitchSection();
            PassStatement();
        }
        return Peek() == '}';
    });
}

// (a < b)
bool CParser::ParseCondition(TOperand& value) {
    const int depth = parenDepth_;
    if (!Expect('(')) return false;
    if (!ParseExpression(value)) return LeaveParens(depth);
    SkipToClosingParen();
    return Expect(')');
}

bool CParser::ParseCondition() {
    TOperand value;
    return ParseCondition(value);
}

// if (a) x; else if (b) y; else z;
bool CParser::ParseIf() {
    while (Accept(keywordIf)) {
        if (!ParseCondition() || !ParseSubstatement()) return false;
        if (!Accept(keywordElse)) return true;
    }
    return ParseSubstatement();
}

// do x; while (a);
bool CParser::ParseDo() {
    Take();
    if (!ParseSubstatement() || !Expect(keywordWhile) || !ParseCondition()) return false;
    Accept(';');
    return true;
}

// for (int i = 0; i < n; i++) x;
bool CParser::ParseFor() {
    Take();
    const int depth = parenDepth_;
    return Require('(') && InScope([&] { return (ParseForClauses() || LeaveParens(depth)) && ParseSubstatement(); });
}

bool CParser::ParseForClauses() {
    Take();
    TOperand step;
    return (Accept(';') || ParseDeclarationOrExpression()) && (Accept(';') || ParseExpressionStatement()) &&
           (Peek() == ')' || ParseExpression(step)) && Expect(')');
}

// switch (colour) { case RED: x; default: y; }
bool CParser::ParseSwitch() {
    Take();
    TOperand value;
    if (!ParseCondition(value)) return false;
    if (Peek() != '{') OfferSwitchSnippet(value.type);
    if (!Require('{')) return false;
    switchValue_ = value;
    const bool succeeded = ParseCompoundStatement(true);
    switchValue_.reset();
    return succeeded;
}

// What is declared behind one label is unknown behind the next.
void CParser::BeginSwitchSection() {
    if (com::get(*com::get(*currentScope, &IKvScope::get_DeclList), &IKvDeclList::get_IsEmpty)) return;
    EndScope();
    BeginScope();
}

// case RED:   default:
bool CParser::ParseCaseLabel() {
    const bool isCase = Peek() == keywordCase;
    Take();
    if (isCase && switchValue_ && OfferTypedCompletion(*switchValue_)) return false;
    ParseConstantInteger();
    SkipTo({':', ';'});
    if (Peek() != '}') Take();
    return true;
}

bool CParser::ParseReturn() {
    const int depth = braceDepth_;
    Take();
    if (function_ && codeAssist == EKvCodeAssist_AutoComplete)
        OfferValueList(com::get(*TypeOf(*function_).as<IKvFunctionType>(), &IKvFunctionType::get_ReturnType));
    TOperand value;
    ParseExpression(value);
    SkipStatement(depth);
    return true;
}

}
