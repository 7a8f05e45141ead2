// What stands between the binary operators: casts, prefixes, suffixes, names and literals.

#include "cevo/compiler.h"
#include "common/c/typing.h"

namespace cevo {

using namespace kc;

// (unsigned char)a
Value CCompiler::ParseCastExpression() {
    if (Peek() != '(' || !IsTypeNameAhead(1)) return ParseUnary();
    const Nesting level(*this);
    NextToken();
    const Type type = ParseTypeName();
    RequireNoReference(*type);
    if (kindOf(*type) == EKvType_Function) Raise(errorFunctionPointer);
    Take(')');
    Value value = Settled(ParseCastExpression());
    if (kindOf(*type) != EKvType_Void || kindOf(*TypeOf(value)) != EKvType_Void) Convert(value, type);
    return value;
}

Value CCompiler::ParseUnary() {
    const Nesting level(*this);
    switch (const int token = Peek()) {
    case '&': return ParseUnaryOperator(EKvUnOp_Addr);
    case '*': return ParseUnaryOperator(EKvUnOp_Indir);
    case '-': return ParseUnaryOperator(EKvUnOp_Minus);
    case '~': return ParseUnaryOperator(EKvUnOp_Not);
    case '+': return ParsePlus();
    case keywordSizeof: return ParseSizeof();
    case '!': {
        NextToken();
        Value value = ParseCastExpression();
        RequireValue(value);
        check(value->SetBoolNot());
        return value;
    }
    case tokenIncrement:
    case tokenDecrement: {
        NextToken();
        Value value = ParseUnary();
        Step(value, token);
        return value;
    }
    default: return ParsePostfix();
    }
}

Value CCompiler::ParsePlus() {
    NextToken();
    return NoVariable(Settled(ParseCastExpression()));
}

// +a and 1 ? a : b are copies: `+a = 5` means nothing.
Value CCompiler::NoVariable(const Value& value) {
    if (isConstant(*value) || LiesInCopy(*value)) return value;
    const Type type = operandType(*TypeOf(value));
    return isNumeric(*type) || kindOf(*type) == EKvType_Pointer ? CopyAs(type, value) : value;
}

Value CCompiler::ParseUnaryOperator(EKvUnOp operation) {
    NextToken();
    Value value = Settled(ParseCastExpression());
    CheckHResult(operators_->CodeGenUnaryOperator(operation, value.get()));
    return value;
}

// sizeof(int)   sizeof Name   sizeof a[0]
Value CCompiler::ParseSizeof() {
    NextToken();
    Type type;
    if (Peek() == '(' && IsTypeNameAhead(1)) {
        NextToken();
        type = ParseTypeName();
        Take(')');
    } else if (Peek() == tokenIdentifier && (type = FindType(GetToken()))) {
        NextToken();
    } else {
        BeginNoEmit();
        type = TypeOf(Settled(ParseUnary()));
        EndNoEmit();
    }
    type = modified(*type, EKvModifyType_FullDereference | EKvModifyType_GetProperty);
    RequireComplete(*type);
    return ValueOf(IntegerConstant(int64_t(SizeofType(*type))));
}

// For "++" and "--".
void CCompiler::Step(const Value& value, int token) {
    RequirePlace(*value);
    Update(value, token == tokenIncrement ? EKvBinOp_Add : EKvBinOp_Sub, ValueOf(IntegerConstant(1)));
}

Value CCompiler::ParsePostfix() {
    Value value = ParsePrimary();
    while (true) {
        switch (Peek()) {
        case '[': ParseSubscriptSuffix(value); break;
        case '(': value = ParseCallSuffix(value); break;
        case '.':
        case tokenArrow: ParseMemberSuffix(value); break;
        case tokenIncrement:
        case tokenDecrement: value = ParseStepSuffix(value); break;
        default: return value;
        }
    }
}

// [i]
void CCompiler::ParseSubscriptSuffix(const Value& value) {
    Settled(value);
    NextToken();
    const bool isCopy = GivesPartsOfCopy(*value), isPassed = IsPassed(*value, EKvType_ArrayB);
    const Value index = Settled(ParseExpression());
    Take(']');
    CheckHResult(operators_->CodeGenBinaryOperator(EKvBinOp_Idx, value.get(), index.get()));
    if (isCopy) NotePartOfCopy(*value);
    if (isPassed) passedElements_.insert(com::get(*value, &IKvCodeGenValue::get_Variable).get());
}

// A parameter `string<3>& s`, or an element of `string<3> __basic (&a)[2]`, may be a longer text.
bool CCompiler::IsPassed(IKvCodeGenValue& value, EKvType kind) const {
    if (kindOf(value) != EKvCodeGenValue_Variable) return false;
    const Variable variable = com::get(value, &IKvCodeGenValue::get_Variable);
    const Type type = typeOf(*variable);
    return kindOf(*type) == EKvType_Reference && kindOf(*operandType(*type)) == kind &&
           (com::get(*variable, &IKvVariable::get_VariableKind) == EKvVariable_Arg ||
            passedElements_.contains(variable.get()));
}

// .name   ->name
void CCompiler::ParseMemberSuffix(const Value& value) {
    const bool followsPointer = Peek() == tokenArrow;
    NextToken();
    const std::string_view name = Take(tokenIdentifier).text;
    if (followsPointer) CheckHResult(operators_->CodeGenUnaryOperator(EKvUnOp_Indir, Settled(value).get()));
    const bool isCopy = GivesPartsOfCopy(*value);
    CheckHResult(operators_->CodeGenMemberOperator(value.get(), Bstr(name)));
    if (isCopy) NotePartOfCopy(*value);
    NoteUse(value, name);
}

// What a pointer leads to is no part of it.
bool CCompiler::GivesPartsOfCopy(IKvCodeGenValue& value) {
    const bool isCopy = kindOf(value) == EKvCodeGenValue_Property || LiesInCopy(value);
    return isCopy && kindOf(*operandType(*com::get(value, &IKvCodeGenValue::get_Type))) != EKvType_Pointer;
}

void CCompiler::NotePartOfCopy(IKvCodeGenValue& part) {
    if (kindOf(part) == EKvCodeGenValue_Variable) partOfCopy_ = com::get(part, &IKvCodeGenValue::get_Variable);
}

// "++" or "--"; gives a copy of the old value.
Value CCompiler::ParseStepSuffix(const Value& value) {
    const int token = Peek();
    NextToken();
    Value old = CopyAs(operandType(*TypeOf(value)), value);
    Step(value, token);
    return old;
}

Value CCompiler::ParsePrimary() {
    switch (Peek()) {
    case tokenIdentifier: return ParseName();
    case tokenInteger: return ValueOf(ParseInteger());
    case tokenReal: return ValueOf(com::get(*constants_, &IKvConstMgr::CreateFloatValue, float(Take(tokenReal).real)));
    case tokenLiteral: return ValueOf(ParseStringSequence());
    case '(': return ParseParenthesized();
    default: ReportExpectedError(tokenExpression); throw CompileError();
    }
}

Value CCompiler::ParseName() {
    const std::string_view name = GetToken().text;
    const Item item = FindItem(Bstr(name), true);
    if (!item) Raise(errorUndeclared, name);
    Value value = CreateValue();
    check(value->SetSrcItem(item.get()));
    NoteUse(value, name);
    NextToken();
    return value;
}

// Of something that has just been named, alone or as an object's member.
void CCompiler::NoteUse(const Value& value, std::string_view name) {
    const EKvCodeGenValue kind = kindOf(*value);
    if (kind == EKvCodeGenValue_Type) Raise(errorTypeAsValue, name);
    if (kind == EKvCodeGenValue_Const && kindOf(*TypeOf(value)) == EKvType_Void) Raise(errorSyntax, name);
    if (kind != EKvCodeGenValue_Property) return;
    const Ref<IKvProperty> property = com::get(*value, &IKvCodeGenValue::get_Property);
    for (const auto accessor : {&IKvProperty::get_Getter, &IKvProperty::get_Setter})
        if (const Function function = com::get(*property, accessor)) RecordCallee(*function);
}

Constant CCompiler::ParseInteger() {
    const TToken& token = GetToken();
    if (token.flags & kpp::flagOverflow) RaiseTooBig();
    NextToken();
    return kc::IntegerConstant(*constants_, token);
}

// The preprocessor has joined neighbours, but not across a directive.
Constant CCompiler::ParseStringSequence(bool isUnsigned) {
    std::string text;
    while (Peek() == tokenLiteral)
        text += Take(tokenLiteral).text.GetView();
    return call(*constants_, &IKvConstMgr::CreateLiteralValue, text.data(), text.size(), variantBool(isUnsigned));
}

}
