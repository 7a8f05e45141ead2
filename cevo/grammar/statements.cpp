// Statements become basic blocks as they are read. The blocks' order is that of the code, and each one that doesn't end
// with a jump runs on into the next.

#include "cevo/compiler.h"

#include <ranges>

namespace cevo {

using namespace kc;

void CCompiler::ParseStatement() {
    const Nesting level(*this);
    while (Peek() == tokenIdentifier && Peek(1) == ':') {
        ParseLabel();
        if (Peek() == '}') return;
    }
    EmitLineInfo();
    switch (Peek()) {
    case tokenEnd: Raise(errorUnexpectedEnd);
    case ';': return NextToken();
    case '{': return ParseCompound();
    case keywordIf: return ParseIf();
    case keywordWhile: return ParseWhile();
    case keywordDo: return ParseDo();
    case keywordFor: return ParseFor();
    case keywordSwitch: return ParseSwitch();
    case keywordCase: return ParseCase();
    case keywordDefault: return ParseDefault();
    case keywordBreak: return ParseBreak();
    case keywordContinue: return ParseContinue();
    case keywordReturn: return ParseReturn();
    case keywordGoto: return ParseGoto();
    case keywordDoEvents: return ParseDoevents();
    case tokenPageText: return ParseHtmlText();
    default: return ParseDeclarationOrExpression();
    }
}

void CCompiler::ParseInOwnScope(const Block& breakTarget, const Block& continueTarget) {
    TOpenScope& scope = OpenScope();
    scope.breakTarget = breakTarget;
    scope.continueTarget = continueTarget;
    ParseStatement();
    CloseScope();
}

// { ... }
void CCompiler::ParseCompound() {
    OpenScope();
    Take('{');
    while (Peek() != '}')
        ParseStatement();
    // The line of "} else if (b)" begins with its condition, not with the jump over it.
    if (Peek(1) != keywordElse || !GetToken(1).IsOnLineOf(GetToken())) EmitLineInfo();
    hasOwnLine_ = !GetCurrentToken().IsOnLineOf(GetToken());
    NextToken();
    CloseScope();
}

void CCompiler::ParseDeclarationOrExpression() {
    if (!ParseDeclaration(true)) ParseExpressionStatement();
}

void CCompiler::ParseExpressionStatement() {
    if (kindOf(*Settled(ParseExpression())) == EKvCodeGenValue_Function)
        ReportWarning(GetToken().pos, warningCallMissing);
    Take(';');
}

Value CCompiler::ParseParenthesized() {
    Take('(');
    Value value = ParseExpression();
    Take(')');
    return value;
}

// A jump may follow that isn't written there. It belongs to the closing brace, or else to the condition: on the line of
// the last branch, the debugger would show what hasn't run.
void CCompiler::LeaveBranches(const TSrcPos& condition) {
    EmitLineInfo(GetCurrentToken().code == '}' && hasOwnLine_ ? GetCurrentToken().pos : condition);
}

// if (a) b; else c;
void CCompiler::ParseIf() {
    NextToken();
    const TSrcPos start = GetToken(1).pos;
    const Block isFalse = CreateBlock("!_if_false");
    JumpIf(false, ParseParenthesized(), isFalse);
    ParseInOwnScope();
    if (Accept(keywordElse)) {
        const Block end = CreateBlock("!_if_end");
        Jump(end);
        PlaceBlock(isFalse);
        ParseInOwnScope();
        FallIntoBlock(end);
    } else {
        FallIntoBlock(isFalse);
    }
    LeaveBranches(start);
}

// while (a) b;
void CCompiler::ParseWhile() {
    NextToken();
    const TSrcPos start = GetToken(1).pos;
    const Block condition = CreateBlock("!_while_cond");
    const Block end = CreateBlock("!_while_end");
    FallIntoBlock(condition);
    JumpIf(false, ParseParenthesized(), end);
    ParseInOwnScope(end, condition);
    Jump(condition);
    PlaceBlock(end);
    LeaveBranches(start);
}

// do a; while (b);
void CCompiler::ParseDo() {
    NextToken();
    const Block loop = CreateBlock("!_do_loop");
    const Block condition = CreateBlock("!_do_cond");
    const Block end = CreateBlock("!_do_end");
    FallIntoBlock(loop);
    ParseInOwnScope(end, condition);
    Take(keywordWhile);
    FallIntoBlock(condition);
    const Value repeats = ParseParenthesized();
    Take(';');
    JumpIf(true, repeats, loop);
    FallIntoBlock(end);
}

// for (int i = 0; i < n; i++) a;   The step is read before the body, and its blocks are moved behind it afterwards.
void CCompiler::ParseFor() {
    NextToken();
    const Block step = CreateBlock("!_for_loop");
    const Block condition = CreateBlock("!_for_cond");
    const Block end = CreateBlock("!_for_end");
    Expect('(');
    OpenScope();
    NextToken();
    if (!Accept(';')) ParseDeclarationOrExpression();

    FallIntoBlock(condition);
    if (!Accept(';')) {
        const Value goesOn = ParseExpression();
        Take(';');
        JumpIf(false, goesOn, end);
    }
    const Block body = CurrentBlock();

    PlaceBlock(step);
    const TSrcPos stepPos = GetToken().pos;
    marksLines_ = false;
    if (Peek() != ')') Settled(ParseExpression());
    marksLines_ = true;
    Take(')');
    Jump(condition);

    PlaceBlock(body);
    scopes_.back().breakTarget = end;
    scopes_.back().continueTarget = step;
    ParseStatement();
    EmitLineInfo(GetCurrentToken().code == '}' ? GetCurrentToken().pos : stepPos);
    check(generator_->LinkBlockRangeToTail(step.get(), body.get()));
    PlaceBlock(end);
    CloseScope();
}

void CCompiler::ParseBreak() { JumpOut(&TOpenScope::breakTarget, errorIllegalBreak); }

void CCompiler::ParseContinue() { JumpOut(&TOpenScope::continueTarget, errorIllegalContinue); }

void CCompiler::JumpOut(Block TOpenScope::* target, ECompilerError lack) {
    const auto outwards = scopes_ | std::views::reverse;
    const auto found = std::ranges::find_if(outwards, [&](const TOpenScope& scope) { return bool(scope.*target); });
    if (found == outwards.end()) Raise(lack);
    Jump(*found.*target);
    NextToken();
    Take(';');
}

void CCompiler::ParseReturn() {
    NextToken();
    const Type type = resultOf(*typeOf(*function_));
    const Value value = Peek() == ';' ? nullptr : Settled(ParseExpression());
    if (!value != (kindOf(*type) == EKvType_Void)) Raise(errorInvalidReturn);
    if (value) CheckInitializerType(*type, value);
    Take(';');
    check(generator_->Return(function_.get(), value.get()));
}

void CCompiler::ParseDoevents() {
    NextToken();
    Take(';');
    addFlags(*function_, EKvFuncFlags_HasDoEvents);
    CheckHResult(generator_->CreateStdCallTac(EKvStdFunc_doevents, nullptr, nullptr, nullptr, nullptr, nullptr));
}

}
