// Taking tokens, and passing over those that make no sense.

#include "celko/parser/parser.h"

#include <algorithm>

namespace kc {

// Comments and includes may stand anywhere, so the grammar sees neither.
bool CParser::Tokenize() {
    const TToken& token = PeekInput();
    switch (token.code) {
    case tokenComment:
        comments_.Add(token, deliveredCount_);
        if (!commentReparsePoint_ && deliveredCount_ == GetConsumedCount() && CanResumeAt(token) &&
            BeginsItsLine(token))
            commentReparsePoint_ = ReparsePointAt(token);
        break;
    case directiveInclude:
    case tokenIncludeB:
    case tokenIncludePp: return ParseInclude(), true;
    case tokenLine: return SkipLineDirective(), true;
    }
    return CPreProcessor::Tokenize();
}

// A proper one has been carried out by the scanner; this one lacks its number.
void CParser::SkipLineDirective() {
    macros.NextToken();
    const TToken found = PeekInDirective();
    ReportExpectedError(tokenInteger, &found);
    if (found.code != tokenFailure) OnError(found, GetFailure().text.GetView());
}

void CParser::Take() {
    const int code = Peek();
    braceDepth_ += (code == '{') - (code == '}');
    parenDepth_ += (code == '(') - (code == ')');
    commentReparsePoint_.reset();
    NextToken();
}

// A failure of the preprocessor gets its one mark at the end of the parse.
bool CParser::Require(int code) {
    if (ExpectToken(code)) return true;
    if (Peek() != tokenFailure) OnError(GetFailure(), GetFailure().text.GetView());
    return false;
}

// Stops before one of the codes, or before the "}" of the block at that depth. Deeper blocks are passed whole.
void CParser::SkipTo(std::initializer_list<int> codes, int braceDepth) {
    for (; HasTokensLeft(); Take())
        if (braceDepth_ <= braceDepth && (Peek() == '}' || std::ranges::count(codes, Peek()))) return;
}

// Whether a statement may end in it, be it finished or not. The others want a name behind them.
static bool mayEndStatement(int code) {
    return (code >= tokenIdentifier && code <= tokenLiteral) || (code >= keywordVoid && code <= tokenArrow) ||
           code == ')' || code == ']' || code == '}' || code == '.' || code == ';';
}

// Even when nothing has ended the one before. On a new line any word does, unless it is an operand that was awaited.
bool CParser::BeginsStatement() {
    const int code = Peek(), last = GetCurrentToken().code;
    switch (code) {
    case '{': return last != '=' && last != ',' && last != '{'; // as in an initializer
    case keywordIf:
    case keywordFor:
    case keywordWhile:
    case keywordDo:
    case keywordSwitch:
    case keywordCase:
    case keywordDefault:
    case keywordReturn: return true;
    }
    const bool isKeyword = code >= keywordVoid && code <= keywordDefault && code != keywordSizeof;
    return (isKeyword || (code == tokenIdentifier && mayEndStatement(last))) &&
           !GetToken().IsOnLineOf(GetCurrentToken());
}

// Without its ";" it ends where the next one surely begins, which may be its own block, but not where it began.
void CParser::SkipStatement(int braceDepth, size_t start) {
    if (GetConsumedCount() == start && Peek() != ';') Take();
    for (; HasTokensLeft(); Take()) {
        if (braceDepth_ > braceDepth) continue;
        if (Accept(';') || Peek() == '}' || BeginsStatement()) return;
    }
}

// Passes the rest of parentheses whose text makes no sense. False when another statement begins or a block ends first.
bool CParser::LeaveParens(int parenDepth) {
    while (parenDepth_ > parenDepth && !BeginsStatement() && Peek() != '}' && HasTokensLeft())
        Take();
    return parenDepth_ == parenDepth || Peek() == '{';
}

// False when the statement ends first.
bool CParser::SkipToClosingParen() {
    for (int depth = 0;; Take()) {
        const int code = Peek();
        if (GetToken().IsLast() || code == ';' || code == '}' || BeginsStatement()) return false;
        if (code == '(') ++depth;
        if (code == ')' && depth-- == 0) return true;
    }
}

}
