#include "bevo/compiler.h"

#include <algorithm>
#include <ranges>
#include <utility>

static bool endsStatements(int kind) {
    return kind == tokenEnd || kind == keywordEnd || kind == keywordCase || kind == keywordElse ||
           kind == keywordNext || kind == keywordWend || kind == keywordLoop;
}

// Up to a word that ends a block, which stays unread. A single-line list ends with its line, and has all that the line
// includes. On a page it also ends with the "?>" behind a statement: <? If a Then put("x") ?><? put("y") ?>. But if it
// began behind a "?>" itself, it has the rest of the line.
void CBasicCompiler::ParseStatements(bool isSingleLine) {
    const Nesting level(*this);
    const SourcePosition start = PeekToken().position;
    const bool endsWithBlock = start.block == lastToken.position.block;
    while (true) {
        const Token token = PeekToken();
        position = token.position;
        const bool isOnLine = isOnLineOf(token, start) || position.source->depth > start.source->depth;
        const bool isBehindBlock = endsWithBlock && position.block != lastToken.position.block;
        if (isSingleLine && (!isOnLine || isBehindBlock)) return;
        // The jump over an Else belongs to the line above: a breakpoint at the Else is for what stands behind it.
        if (token.kind != keywordCase && token.kind != keywordElse && token.kind != tokenEnd) RecordLine();
        if (endsStatements(token.kind)) return;
        ParseStatement(token);
        position = PeekToken().position; // may be in another file
        AcceptToken(':');
    }
}

void CBasicCompiler::ParseStatement(const Token& first) {
    switch (first.kind) {
    case tokenHtml: return ParseHtmlBlock();
    case keywordEnum: return ParseEnum();
    case keywordType: return ParseStruct();
    case keywordConst: return ParseConst();
    case keywordDim: return ParseDim(false);
    case keywordDeclare: return ParseDeclare();
    case keywordInclude:
    case keywordIncludePp: return ParseInclude();
    case keywordDoEvents: return ParseDoEvents();
    case keywordSelect: return ParseSelect();
    case keywordGoto: return ParseGoto();
    case keywordIf: return ParseIf();
    case keywordFor: return ParseFor();
    case keywordExit: return ParseExit();
    case keywordWhile: ParseWhile(); return;
    case keywordDo: return ParseDo();
    case tokenString: RaiseError(1006, "invalid expression (unexpected '\"%s\"')", first.text);
    case tokenInteger:
    case tokenReal: // sys.timer 100, where an "=" is missing
        if (isInBlockOf(first, lastToken.position) || MustHaveEffect(first))
            RaiseError(1006, "invalid expression (unexpected '%s')", first.text);
        break;
    case tokenName:
        if (PeekToken(1).kind == ':') return ParseLabelDefinition();
    }
    ParseAssignment();
}

void CBasicCompiler::ParseBlock(int kind, ADDRESS* exit, bool isSingleLine) {
    const Token first = PeekToken();
    OpenScope(kind, exit);
    ParseStatements(isSingleLine);
    if (isSingleLine && first.kind == keywordInclude)
        CloseIncludedScope(first);
    else
        CloseScope();
}

// Of what a line includes, only the variables belong to the line. Others may count on the rest, such as procedures: an
// "#ifndef" keeps a header from declaring them once more.
void CBasicCompiler::CloseIncludedScope(const Token& include) {
    std::vector<Symbol> lasting;
    for (const Symbol* symbol = program.scope().lastSymbol; symbol; symbol = symbol->previous) {
        const bool isVariable = symbol->value && symbol->value->isVariable();
        if (!isVariable || symbol->value->variable->address->tag.kind != AddressTag::local) lasting.push_back(*symbol);
    }
    CloseScope();
    for (const Symbol& symbol : lasting | std::views::reverse) {
        const Symbol* known = program.findInScope(*symbol.name);
        const bool isDefined = symbol.kind == Symbol::namesType || (symbol.value && symbol.value->isConstant());
        if (known && (isDefined || known->kind != symbol.kind))
            RaiseErrorAt(include, 1010, "'%s' is already defined", symbol.name->text);
        if (!known) program.declareAgain(symbol);
    }
}

ADDRESS& CBasicCompiler::DefineHere(std::string_view name) {
    ADDRESS& label = code.NewCodeAddress(name);
    emitter.DefineLabel(label);
    return label;
}

// If a Then b = 1 Else b = 2, or a block up to End If. An Else If goes on with the block.
void CBasicCompiler::ParseIf() {
    ADDRESS* end = nullptr;
    for (bool isFirst = true;; isFirst = false) {
        NextToken();
        ADDRESS& isFalse = code.FalseLabel(ParseCondition());
        const Token then = ExpectToken(keywordThen);
        if (isFirst && isOnLineOf(PeekToken(), then.position)) return ParseSingleLineIf(then, isFalse);

        ParseBlock(keywordIf);
        const Token next = PeekToken();
        if (next.kind != keywordElse) {
            emitter.DefineLabel(isFalse);
            break;
        }
        if (!end) end = &code.NewCodeAddress("!end_if");
        code.Jump(*end);
        emitter.DefineLabel(isFalse);
        NextToken();
        const Token first = PeekToken();
        if (first.kind == keywordIf && isOnLineOf(first, next.position) && !preprocessor.IsDefined("__noelseif")) {
            RecordLine();
            continue;
        }
        ParseBlock(keywordElse);
        break;
    }
    if (end) emitter.DefineLabel(*end);
    ExpectToken(keywordEnd);
    ExpectToken(keywordIf);
}

void CBasicCompiler::ParseSingleLineIf(const Token& then, ADDRESS& isFalse) {
    const bool isInBlock = isInBlockOf(PeekToken(), then.position);
    ParseBlock(keywordIf, nullptr, true);
    const Token next = PeekToken();
    if (next.kind != keywordElse || !isOnLineOf(next, then.position)) return emitter.DefineLabel(isFalse);
    // <? If a Then put("x") ?><? Else ?>no: that one belongs to an If around it, unlike <? Else put("y") ?>.
    const bool isBehindBlock = isInBlock && next.position.block != lastToken.position.block;
    if (isBehindBlock && !isInBlockOf(PeekToken(1), next.position)) return emitter.DefineLabel(isFalse);

    ADDRESS& end = code.NewCodeAddress("!end_if");
    code.Jump(end);
    emitter.DefineLabel(isFalse);
    NextToken();
    const bool isBlock = PeekToken().kind == tokenHtml; // <? If a Then put("x") Else ?>no<? End If ?>
    ParseBlock(keywordElse, nullptr, !isBlock);
    emitter.DefineLabel(end);
    if (!isBlock) return;
    ExpectToken(keywordEnd);
    ExpectToken(keywordIf);
}

// Select Case x  Case 1, 2  ...  Case Else  ...  End Select
void CBasicCompiler::ParseSelect() {
    NextToken();
    ExpectToken(keywordCase);
    OperandRef selector = ParseExpression();
    if (!selector->isVariable() && !selector->isConstant()) selector = code.CopyToTemporary(selector);

    ADDRESS& end = code.NewCodeAddress("!select_end");
    uint32_t caseNumber = 1;
    ADDRESS* next = &code.NewCodeAddress("!select_case_", caseNumber); // where the next values are tested
    while (true) {
        position = ExpectToken(keywordCase).position;
        RecordLine();
        OpenScope(keywordCase);
        const bool isElse = AcceptToken(keywordElse);
        if (isElse)
            emitter.DefineLabel(*std::exchange(next, nullptr));
        else
            ParseCaseValues(selector, next, caseNumber);
        AcceptToken(':');
        ParseStatements();
        const bool isLast = isElse || PeekToken().kind == keywordEnd;
        if (!isLast) code.Jump(end);
        CloseScope();
        if (isLast) break;
    }
    emitter.DefineLabel(end);
    if (next) emitter.DefineLabel(*next);
    ExpectToken(keywordEnd);
    ExpectToken(keywordSelect);
}

// 1, 2, 3: jumps to `next`, which becomes the following one's label, when none is equal.
void CBasicCompiler::ParseCaseValues(const OperandRef& selector, ADDRESS*& next, uint32_t& caseNumber) {
    ADDRESS* block = nullptr;
    while (true) {
        emitter.DefineLabel(*next);
        next = &code.NewCodeAddress("!select_case_", ++caseNumber);
        const OperandRef isEqual = code.Compare('=', selector, ParseExpression());
        if (!AcceptToken(',')) {
            code.JumpIfFalse(isEqual, *next);
            break;
        }
        if (!block) block = &code.NewCodeAddress("!select_case_block");
        code.JumpIfTrue(isEqual, *block);
    }
    if (block) emitter.DefineLabel(*block);
}

// For i = 1 To 10 Step 2 ... Next i
void CBasicCompiler::ParseFor() {
    NextToken();
    const OperandRef variable = ParsePostfix();
    code.SettleIndices(*variable);
    ExpectToken('=');
    ParseStoredValue(variable);

    ADDRESS& test = DefineHere("!for");
    ExpectToken(keywordTo);
    const OperandRef limit = ParseExpression();
    const int64_t step = AcceptToken(keywordStep) ? ParseConstantInteger() : 1;
    if (step > INT32_MAX) RaiseError(1007, "Step constant too big");
    const OperandRef increment = code.IntegerConstant(step);
    ADDRESS& exit = code.FalseLabel(code.Compare(step >= 0 ? int(tokenLessEqual) : tokenGreaterEqual, variable, limit));
    ParseBlock(keywordFor, &exit);
    code.Assign(variable, code.BinaryOperation('+', variable, increment));
    code.Jump(test);
    emitter.DefineLabel(exit);

    const Token next = ExpectToken(keywordNext);
    const Token name = PeekToken();
    // The loop's variable needs no code. Without a ":", another statement can stand in its place: Next put("x")
    if (name.kind == tokenName && isInBlockOf(name, next.position)) ParseAssignment();
}

// While a ... Wend. Below a Do it may turn out to be the test of that, whose Loop then stays unread: gives false.
bool CBasicCompiler::ParseWhile(bool isBelowDo) {
    NextToken();
    ADDRESS& test = DefineHere("!while");
    ADDRESS& exit = code.FalseLabel(ParseCondition());
    ParseBlock(keywordWhile, &exit);
    code.Jump(test);
    emitter.DefineLabel(exit);
    if (isBelowDo && PeekToken().kind == keywordLoop) return false;
    ExpectToken(keywordWend);
    return true;
}

// Do While a ... Loop, Do Until a ... Loop, Do ... Loop While a, Do ... Loop Until a
void CBasicCompiler::ParseDo() {
    const Token opener = NextToken(), first = PeekToken();
    ADDRESS& start = DefineHere("!do_loop");
    // In a line of its own, a While is the loop's test or a loop that this one begins with: its last word tells.
    const bool isOpen = first.kind == keywordWhile && !isInBlockOf(first, opener.position);
    if (!isOpen && (first.kind == keywordWhile || first.kind == keywordUntil)) {
        NextToken();
        const OperandRef condition = ParseCondition();
        ADDRESS& exit = first.kind == keywordWhile ? code.FalseLabel(condition) : code.TrueLabel(condition);
        ParseBlock(keywordDo, &exit);
        ExpectToken(keywordLoop);
        code.Jump(start);
        emitter.DefineLabel(exit);
        return;
    }
    ADDRESS& exit = code.NewCodeAddress("!end_do_loop");
    OpenScope(keywordDo, &exit);
    bool isTested = false;
    if (isOpen) {
        position = first.position;
        RecordLine();
        isTested = !ParseWhile(true);
        AcceptToken(':');
    }
    ParseStatements();
    CloseScope();
    ExpectToken(keywordLoop);
    if (isTested) return emitter.DefineLabel(exit);
    const int last = NextToken().kind;
    if (last != keywordWhile && last != keywordUntil) RaiseError(1006, "Invalid 'Do-Loop' syntax");
    const OperandRef condition = ParseCondition();
    if (last == keywordWhile)
        code.JumpIfTrue(condition, start);
    else
        code.JumpIfFalse(condition, start);
    emitter.DefineLabel(exit);
}

// Must the statement that begins with it do something? Behind another one, or behind a value, in the same line and
// without a ":", it may be what is left of an expression: line = "n=" str(n). And of <? n ?> a page shows nothing.
bool CBasicCompiler::MustHaveEffect(const Token& first) const {
    if (first.position.block != lastToken.position.block) return true;
    const int last = lastToken.kind;
    const bool isBeginning =
        last == ':' || last == keywordThen || last == keywordElse || last == keywordDo || last == keywordNext;
    return !isBeginning && isInBlockOf(first, lastToken.position);
}

// Has it no effect? The system's own functions that make a text, such as str and mid, have none. Those of its objects
// may.
static bool isMereValue(const Operand& value) {
    if (!value.is(OperandKind::call)) return true;
    const FUNCTION& function = *value.procedure;
    return function.kind == FUNCTION::syscall && function.result && isString(function.result->type) &&
           function.name.find('.') == function.name.npos;
}

// x = 1, x = {1, 2}, r = Ref x, or a call
void CBasicCompiler::ParseAssignment() {
    const Token first = PeekToken();
    const bool mustHaveEffect = MustHaveEffect(first);
    const OperandRef target = ParsePostfix();
    if (AcceptToken('=')) return ParseNewValue(target);
    if (mustHaveEffect && isMereValue(*target))
        RaiseErrorAt(first, 1006, "invalid expression (unexpected '%s')", first.text);
    if (target->is(OperandKind::call)) code.EmitCall({}, *target);
}

void CBasicCompiler::ParseNewValue(const OperandRef& target) {
    if (PeekToken().kind == '{') return ParseInitializer(target);
    if (AcceptToken(keywordRef)) return bindReference(target);
    ParseStoredValue(target);
}

void CBasicCompiler::ParseStoredValue(const OperandRef& target) {
    if (!target->isVariable() && !target->is(OperandKind::property) && !target->is(OperandKind::element))
        RaiseError(1017, "on the left of '=' there must be a variable or a property");
    // A condition's verdict goes to a variable at once; everything else takes code of its own first.
    code.Assign(target, target->isVariable() ? ParseCondition() : ParseExpression());
}

void CBasicCompiler::ParseExit() {
    NextToken();
    const int what = NextToken().kind;
    const bool isProcedure = what == keywordSub || what == keywordFunction;
    if (!isProcedure && what != keywordFor && what != keywordWhile && what != keywordDo)
        RaiseError(1006, "Expected 'For', 'While', 'Do', 'Sub' or 'Function' in 'Exit' statement");
    const auto& scopes = program.openScopes;
    const auto scope =
        std::find_if(scopes.rbegin(), scopes.rend(), [&](const Scope* each) { return each->kind == what; });
    if (scope == scopes.rend()) RaiseError(1016, "Incorrect 'Exit'");
    if (isProcedure)
        emitter.EmitByte(pcode::RET);
    else
        code.Jump(*(*scope)->exit);
}

void CBasicCompiler::ParseDoEvents() {
    NextToken();
    code.CallIntrinsic("!doevents", {});
    program.current->flags |= MOFA_FUN_DOEVENTS;
}
