#include "basko/parser/parser.h"

namespace kb {

bool CParser::ParseStatementBlock(bool isSingleLine) {
    // What a line's header declares is known behind the line.
    if (isSingleLine && NextCode() == keywordInclude) return ParseStatements(isSingleLine);
    BeginScope(Peek().pos);
    const bool isRead = ParseStatements(isSingleLine);
    EndScope();
    return isRead;
}

// The first word of the block that the next word ends: For before "Next", If before "Else" and "End If". It is
// keywordEnd before an End of anything else, and tokenEnd where the next word ends nothing.
int CParser::PeekOpener() {
    switch (NextCode()) {
    case keywordElse: return keywordIf;
    case keywordCase: return keywordSelect;
    case keywordNext: return keywordFor;
    case keywordWend: return keywordWhile;
    case keywordLoop: return keywordDo;
    case keywordEnd: {
        const int word = Peek(1).IsOnLineOf(Peek()) ? Peek(1).code : keywordEnd;
        return word == keywordIf || word == keywordSelect ? word : keywordEnd;
    }
    default: return tokenEnd;
    }
}

// An end that isn't the innermost block's has to stand below the opener, unless it is on a page. Otherwise it is one
// too many, such as a Next in an If.
bool CParser::IsOpen(int opener) {
    for (const TBlock& block : openBlocks_)
        if (block.opener == opener && (&block == &openBlocks_.back() || isHtml || block.column == Peek().pos.column))
            return true;
    return false;
}

// Up to the end of an open block, which stays unread; a single-line list ends with its line, and has all that the line
// includes. Reading goes on behind a statement that fails, and behind an end that no block has. False at the end of the
// procedure.
bool CParser::ParseStatements(bool isSingleLine) {
    const TToken first = Peek();
    const bool isTooDeep = com::get(*currentScope, &IKvScope::get_Level) > scopeLimit_;
    while (!IsFinished() && (!isSingleLine || Peek().IsOnLineOf(first) || Peek().IsInLaterText(first))) {
        if (!isHtml && AtProcedureBoundary()) return false;
        const int opener = PeekOpener();
        if (opener != tokenEnd) {
            if (isSingleLine || IsOpen(opener)) return true;
            if (Consume().code == keywordEnd && IsOnThisLine()) Consume();
        } else if (isTooDeep) {
            Consume();
        } else {
            const size_t depth = openBlocks_.size();
            openBlocks_.push_back({NextCode(), Peek().pos.column});
            ParseStatement();
            openBlocks_.resize(depth);
        }
    }
    return true;
}

// It takes at least one token.
bool CParser::ParseStatement() {
    switch (NextCode()) {
    case keywordEnum: return ParseEnum();
    case keywordType: return ParseType();
    case keywordSelect: return ParseSelect();
    case keywordIf: return ParseIf();
    case keywordFor: return ParseFor();
    case keywordWhile: return ParseWhile();
    case keywordDo: return ParseDo();
    case keywordConst: ParseConst(); return true;
    case keywordDim: ParseDim(); return true;
    case keywordDeclare: ParseDeclare(); return true;
    case keywordInclude:
    case keywordIncludePp: ParseInclude(); return true;
    case keywordExit: ParseExit(); return true;
    case keywordGoto: Consume(); return Accept(tokenIdentifier);
    case keywordDoEvents:
    case ':': Consume(); return true;
    case tokenIdentifier: return Peek(1).code == ':' ? Accept(tokenIdentifier) : ParseExpressionStatement();
    case '(':
    case keywordSizeOf:
    case keywordCountOf: return ParseExpressionStatement();
    default: Consume(); return true;
    }
}

// x = 1, x = {1, 2}, r = Ref x, or a call
bool CParser::ParseExpressionStatement() {
    TOperand target;
    if (!ParsePostfix(target)) return false;
    if (Accept(tokenEqual)) ParseNewValue(target);
    return true;
}

bool CParser::ParseExit() {
    Consume();
    return Accept(keywordSub) || Accept(keywordFunction) || Accept(keywordFor) || Accept(keywordWhile) ||
           Accept(keywordDo);
}

// If a Then b = 1 Else b = 2, or a block up to End If. An Else If goes on with the block.
bool CParser::ParseIf() {
    const TSrcPos opener = Consume().pos;
    ParseExpression();
    if (!IsOnThisLine()) OfferSnippet(opener, " then\n\t@\nend if");
    Accept(keywordThen);
    if (IsOnThisLine()) {
        ParseSingleLineIf();
        if (last_.code != keywordThen) return true; // unlike "If a == 1 Then"
    }
    OfferSnippet(opener, "\n\t@\nend if");

    while (ParseStatementBlock()) {
        if (!Accept(keywordElse)) return ParseEnd(keywordIf, opener);
        if (IsOnThisLine() && !scanner_->IsDefined("__noelseif") && Accept(keywordIf)) {
            ParseExpression();
            Accept(keywordThen);
        }
    }
    return false;
}

// An Else on a later line is that of the block around it. On a page it may stand in the next block of the line, but not
// alone: <? If a Then put("x") ?><? Else put("y") ?>
bool CParser::ParseSingleLineIf() {
    const auto then = last_;
    if (!ParseStatementBlock(true)) return false;
    const bool isInNextBlock = isHtml && Peek().pos.line == then.line && Peek(1).IsOnLineOf(Peek());
    if (NextCode() != keywordElse || (Peek().row != then.row && !isInNextBlock)) return true;
    const TSrcPos opener = Consume().pos;
    if (!isHtml || IsOnThisLine()) return ParseStatementBlock(true);
    return ParseStatementBlock() && ParseEnd(keywordIf, opener); // <? If a Then put("x") Else ?>no<? End If ?>
}

// Select Case x  Case 1, 2  ...  Case Else  ...  End Select
bool CParser::ParseSelect() {
    const TSrcPos opener = Consume().pos;
    Accept(keywordCase);
    const TOperand selector = ParseExpression();
    OfferSelectSnippet(opener, selector);
    if (PeekOpener() != keywordSelect) ParseStatementBlock(); // that is no Case
    while (!ParseEnd(keywordSelect, opener))
        if (!ParseCase(selector)) return false;
    return true;
}

bool CParser::ParseCase(const TOperand& selector) {
    if (!Accept(keywordCase)) return false;
    if (!Accept(keywordElse)) {
        do {
            OfferExpectedType(selector);
            ParseExpression();
        } while (Accept(','));
    }
    Accept(':');
    return ParseStatementBlock();
}

// For i = 1 To 10 Step 2 ... Next. The name behind Next is read as a statement of its own.
bool CParser::ParseFor() {
    const TSrcPos opener = Consume().pos;
    TOperand variable;
    if (!ParsePostfix(variable)) return false;
    for (const int word : {int(tokenEqual), int(keywordTo)}) {
        if (!Accept(word)) return ParseStatementBlock() && ParseClosingWord(keywordNext, opener);
        OfferExpectedType(variable);
        ParseExpression();
    }
    const auto offerSnippet = [&] {
        if (!SnippetAllowed(opener)) return;
        const std::string name = variable.item ? " " + com::get(*variable.item, &IKvSrcItem::get_Name) : "";
        OfferSnippet(opener, "\n\t@\nnext" + name);
    };
    offerSnippet();
    if (Accept(keywordStep)) {
        ParseExpression();
        offerSnippet();
    }
    return ParseStatementBlock() && ParseClosingWord(keywordNext, opener);
}

// While a ... Wend
bool CParser::ParseWhile() {
    const TSrcPos opener = Consume().pos;
    ParseExpression();
    OfferSnippet(opener, "\n\t@\nwend");
    return ParseStatementBlock() && ParseClosingWord(keywordWend, opener);
}

// Do While a ... Loop, Do ... Loop Until a
bool CParser::ParseDo() {
    const TSrcPos opener = Consume().pos;
    const bool isAlone = !IsOnThisLine();
    bool testsFirst = ParseLoopCondition();
    OfferSnippet(opener, "\n\t@\nloop");
    if (testsFirst && isAlone) openBlocks_.push_back({keywordWhile, opener.column}); // which may have a Wend
    if (!ParseStatementBlock()) return false;
    if (testsFirst && Accept(keywordWend)) { // it was a loop of its own, in the next line
        testsFirst = false;
        if (!ParseStatementBlock()) return false;
    }
    if (!ParseClosingWord(keywordLoop, opener)) return false;
    if (!testsFirst) ParseLoopCondition();
    return true;
}

bool CParser::ParseLoopCondition() {
    if (!Accept(keywordWhile) && !Accept(keywordUntil)) return false;
    ParseExpression();
    return true;
}

}
