// The parser's view of the tokens. Looking ahead runs directives, so no rule looks further than it must. No skip ever
// leaves its procedure or enters the next one.

#include "basko/parser/parser.h"

namespace kb {

const TToken& CParser::Consume() {
    scanner_->NextToken();
    const TToken& token = scanner_->GetCurrentToken();
    last_ = {token.code, token.pos.line, token.row};
    return token;
}

bool CParser::Accept(int code) {
    if (NextCode() != code) return false;
    Consume();
    return true;
}

bool CParser::IsOnThisLine() { return !Peek().IsLast() && Peek().row == last_.row; }

// The two words may stand on two lines, but an End that is left alone above "Sub next_one" doesn't take that Sub.
bool CParser::AtEndOfSubOrFunction() {
    if (NextCode() != keywordEnd || !IsSubOrFunction(Peek(1).code)) return false;
    return Peek(1).IsOnLineOf(Peek()) || Peek(2).code != tokenIdentifier || !Peek(2).IsOnLineOf(Peek(1));
}

bool CParser::AtProcedureBoundary() {
    if (IsSubOrFunction(NextCode())) return last_.code != keywordExit && last_.code != keywordDeclare;
    return AtEndOfSubOrFunction();
}

bool CParser::SkipPast(int code) {
    while (!IsFinished() && !AtProcedureBoundary())
        if (Consume().code == code) return true;
    return false;
}

bool CParser::SkipToEnd(int keyword) { return SkipPast(keywordEnd) && Accept(keyword); }

bool CParser::FindEndOfSubOrFunction() {
    SkipPast(tokenEnd);
    if (!AtEndOfSubOrFunction()) return false;
    Consume();
    Consume();
    return true;
}

// Wend, Next, Loop or End. In another column it may well be that of an outer block, and the snippet is still needed.
bool CParser::ParseClosingWord(int code, const TSrcPos& opener) {
    if (NextCode() != code || AtEndOfSubOrFunction()) return false;
    if (Consume().pos.column == opener.column) WithdrawSnippet(opener);
    return true;
}

// "End If", or "End" alone
bool CParser::ParseEnd(int keyword, const TSrcPos& opener) {
    if (NextCode() == keywordEnd && Peek(1).code != keyword && Peek(1).IsOnLineOf(Peek())) return false; // another's
    if (!ParseClosingWord(keywordEnd, opener)) return false;
    Accept(keyword);
    return true;
}

// What stands behind a declaration and on the lines directly below it, as one text.
std::string CParser::ParseTrailingComment() {
    std::string text;
    for (uint64_t row = last_.row;; scanner_->NextToken(kpp::keepComments)) {
        const TToken& comment = scanner_->GetToken(0, kpp::keepComments);
        if (comment.code != tokenComment || (comment.row != row && comment.row != row + 1)) return text;
        row = comment.row;
        if (!text.empty()) text += ' ';
        text += comment.text.GetView();
    }
}

}
