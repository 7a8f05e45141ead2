// Expressions, from the loosest operator to the tightest: which items they name, and their types and constants.

#include "celko/parser/parser.h"
#include "common/c/operators.h"
#include "common/c/typing.h"

namespace kc {

std::optional<int64_t> CParser::ParseConstantInteger() {
    TOperand value;
    if (!ParseConditional(value) || !value.constant || !com::get(*value.type, &IKvType::get_IsIntegerType))
        return std::nullopt;
    const LONG number = com::call(*moveMgr, &IKvMoveMgr::CastValueToLong, value.constant.get());
    return KindOf(value.type) == EKvType_UInt32 ? int64_t(ULONG(number)) : number;
}

// Every rule that may lead back to itself goes through here.
bool CParser::ParseInner(bool (CParser::*rule)(TOperand&), TOperand& value) {
    return expressions_.Enter([&] { return (this->*rule)(value); });
}

// a = 1, b
bool CParser::ParseExpression(TOperand& value) {
    do {
        if (!ParseAssignment(value)) return false;
    } while (Accept(','));
    return true;
}

// a = b += 1
bool CParser::ParseAssignment(TOperand& value) {
    if (!ParseConditional(value)) return false;
    if (!IsAssignment(Peek())) return true;
    Take();
    OfferTypedCompletion(value);
    TOperand source;
    return ParseInner(&CParser::ParseAssignment, source);
}

// a ? b : c
bool CParser::ParseConditional(TOperand& value) {
    if (!ParseInfix(value, loosestPrecedence)) return false;
    if (!Accept('?')) return true;
    TOperand ifTrue, ifFalse;
    if (!ParseInner(&CParser::ParseExpression, ifTrue) || !Expect(':') ||
        !ParseInner(&CParser::ParseConditional, ifFalse))
        return false;
    value = evaluator_->Choose(value, ifTrue, ifFalse);
    return true;
}

// a + b * c < d, as long as the operators bind at least so tightly
bool CParser::ParseInfix(TOperand& value, int lowestPrecedence) {
    if (!ParseUnary(value)) return false;
    for (;;) {
        const TInfixOperator infix = InfixOperatorOf(Peek());
        if (infix.precedence < lowestPrecedence || (Peek() == '>' && isInStringLength_)) return true;
        Take();
        if (infix.kind == TInfixOperator::comparison) OfferTypedCompletion(value);
        TOperand right;
        if (!ParseInfix(right, infix.precedence + 1)) return false;
        switch (infix.kind) {
        case TInfixOperator::arithmetic: value = evaluator_->Apply(infix.operation, value, right); break;
        case TInfixOperator::comparison: value = evaluator_->Apply(infix.relation, value, right); break;
        default: value = evaluator_->Truth();
        }
    }
}

// -a, !a, ++a, (long)a, sizeof a
bool CParser::ParseUnary(TOperand& value) {
    switch (Peek()) {
    case '-': return ParsePrefixed(EKvUnOp_Minus, value);
    case '~': return ParsePrefixed(EKvUnOp_Not, value);
    case '&': return ParsePrefixed(EKvUnOp_Addr, value);
    case '*': return ParsePrefixed(EKvUnOp_Indir, value);
    case '+':
    case tokenIncrement:
    case tokenDecrement: return Take(), ParseInner(&CParser::ParseUnary, value);
    case '!':
        Take();
        if (!ParseInner(&CParser::ParseUnary, value)) return false;
        value = evaluator_->Truth();
        return true;
    case keywordSizeof: return ParseInner(&CParser::ParseSizeof, value);
    case '(': return IsTypeStart(1) ? ParseInner(&CParser::ParseCast, value) : ParsePostfix(value);
    default: return ParsePostfix(value);
    }
}

bool CParser::ParsePrefixed(EKvUnOp operation, TOperand& value) {
    Take();
    if (!ParseInner(&CParser::ParseUnary, value)) return false;
    value = evaluator_->Apply(operation, value);
    return true;
}

bool CParser::ParseCast(TOperand& value) {
    Take();
    const TType type = ParseTypeName();
    if (!type || !Expect(')') || !ParseUnary(value)) return false;
    value = evaluator_->Cast(value, type);
    return true;
}

bool CParser::ParseSizeof(TOperand& value) {
    Take();
    if (Peek() == '(' && IsTypeStart(1)) {
        Take();
        if (!(value.type = ParseTypeName()) || !Expect(')')) return false;
    } else if (!ParseUnary(value)) {
        return false;
    }
    const TType type =
        FindCompleteType(Modified(value.type, EKvModifyType_FullDereference | EKvModifyType_GetProperty));
    value = type ? evaluator_->Integer(int64_t(SizeofType(*type))) : ErrorZero();
    return true;
}

// list[i]->next.count++, f(a)
bool CParser::ParsePostfix(TOperand& value) {
    const kpp::TSrcPos start = codeAssist == EKvCodeAssist_QuickInfo ? GetToken().pos : kpp::TSrcPos();
    for (bool succeeded = ParsePrimary(value); succeeded;) {
        switch (Peek()) {
        case '[': succeeded = ParseIndex(value); break;
        case '(': succeeded = ParseInner(&CParser::ParseCall, value); break;
        case '.':
        case tokenArrow: succeeded = ParseMemberAccess(value, start); break;
        case tokenIncrement:
        case tokenDecrement:
            Take();
            value = {Modified(value.type, EKvModifyType_Move)};
            break;
        default: return true;
        }
    }
    return false;
}

bool CParser::ParseIndex(TOperand& value) {
    Take();
    TOperand index;
    if (!ParseInner(&CParser::ParseExpression, index) || !Expect(']')) return false;
    value = evaluator_->Apply(EKvBinOp_Idx, value, index);
    return true;
}

// .name or ->name, of a structure or an object. `start` is where the whole expression begins, so that a tip over "x" in
// "shapes[1].centre.x" shows the value of all that.
bool CParser::ParseMemberAccess(TOperand& value, const kpp::TSrcPos& start) {
    const bool isArrow = Peek() == tokenArrow;
    Take();
    const Ref<IKvObject> object = value.item.as<IKvObject>();
    const TType type = PlainType(value.type);
    if (!object && isArrow != (KindOf(type) == EKvType_Pointer)) return false;
    if (OfferTypedCompletion(value) || !Require(tokenIdentifier)) return false;

    const TToken& name = GetToken();
    const Ref<IKvSrcItem> member =
        object ? com::call(*object, &IKvObject::FindMember, NameOf(name))
               : FindStructMember(
                     isArrow ? Modified(type, EKvModifyType_Indirect | EKvModifyType_FullDereference) : type, name);
    if (!member && !object) return false;
    if (member && name.IsAtMarker()) SetQuickInfoItem(member.get(), start, name);
    value = member ? TOperand::Of(member) : ErrorZero();
    Take();
    return true;
}

Ref<IKvSrcItem> CParser::FindStructMember(const TType& type, const TToken& name) {
    const auto structure = FindCompleteType(type).as<IKvStructType>();
    const auto member = structure ? com::call(*structure, &IKvStructType::FindMember, NameOf(name)) : nullptr;
    return member ? com::get(*member, &IKvStructMember::get_SrcItem) : nullptr;
}

// (a, b) behind a function's name
bool CParser::ParseCall(TOperand& value) {
    const Ref<IKvFunction> callee = value.item.as<IKvFunction>();
    if (!callee) {
        if (value.item) return false;
        TOperand arguments; // of an unknown function, as good as others
        return Take(), Accept(')') || (ParseExpression(arguments) && Accept(')'));
    }
    const auto type = value.type.as<IKvFunctionType>();
    if (GetToken().IsBeforeMarker()) PrepareArgumentTip(callee.get(), GetToken().pos);
    Take();

    const bool isClosed = ParseArguments(*type) && Require(')');
    CloseArgumentTip();
    if (!isClosed) return false;
    Take();

    const bool isSyscall = com::get(*type, &IKvFunctionType::get_Convention) == EKvCallConv_Syscall;
    if (function_ && !isSyscall && callees_.insert(callee.get()).second) com::check(function_->AddCallee(callee.get()));
    value = {com::get(*type, &IKvFunctionType::get_ReturnType)};
    return true;
}

// No more than the function has, but maybe fewer.
bool CParser::ParseArguments(IKvFunctionType& type) {
    const Ref<IKvTypeList> parameters = com::get(type, &IKvFunctionType::get_ArgumentTypeList);
    const ULONG_PTR count = com::get(*parameters, &IKvTypeList::get_Count);
    for (ULONG_PTR index = 0; index < count; ++index) {
        if (codeAssist == EKvCodeAssist_AutoComplete)
            OfferTypedCompletion({com::get(*parameters, &IKvTypeList::get_Item, index)});
        if (index == 0 && Peek() == ')') break;
        TOperand argument;
        if (!ParseAssignment(argument)) return false;
        if (!Accept(',')) break;
        if (argumentTip && GetCurrentToken().IsBeforeMarker()) ++argumentTip->argumentIndex;
    }
    return true;
}

bool CParser::ParsePrimary(TOperand& value) {
    const TToken& token = GetToken();
    switch (token.code) {
    case '(': return Take(), ParseInner(&CParser::ParseExpression, value) && Expect(')');
    case tokenLiteral: return value = ParseLiterals(), true;
    case tokenIdentifier: value = Resolve(token); break;
    case tokenInteger: value = evaluator_->Integer(token); break;
    case tokenReal: value = evaluator_->Real(token.real); break;
    default: return false;
    }
    Take();
    return true;
}

TOperand CParser::Resolve(const TToken& name) {
    Ref<IKvSrcItem> item = FindItem(name);
    if (!item) {
        OnError(name, "unknown identifier: %S", name.text.GetView());
        return ErrorZero();
    }
    com::check(module->Use(item.get()));
    if (KindOf(*item) == EKvSrcItem_Const) UseNamedType(TypeOf(*item)); // the enumeration that it is a member of
    OfferQuickInfo(*item, name);
    return TOperand::Of(std::move(item));
}

// "one " "text\n"
TOperand CParser::ParseLiterals() {
    std::string bytes;
    for (; Peek() == tokenLiteral; Take()) {
        TToken piece = GetToken();
        piece.Decode();
        bytes += piece.text.GetView();
    }
    return evaluator_->Literal(bytes);
}

TOperand CParser::ErrorZero() {
    hasErrorZero_ = true;
    return evaluator_->Integer(0);
}

}
