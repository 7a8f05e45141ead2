#include "basko/parser/parser.h"

namespace kb {

std::optional<TDeclText> CParser::TakeName() {
    if (NextCode() != tokenIdentifier) return OnSilentError(Peek()), std::nullopt;
    const TToken& token = Consume();
    return TDeclText{token.text.GetView(), token.pos, token.pos, token.length, nullptr, token.IsAtMarker()};
}

// count, or serial.speed, which also declares the object if that is new
std::optional<TDeclText> CParser::ParseDeclName() {
    std::optional<TDeclText> first = TakeName();
    if (!first || !Accept('.')) return first;
    std::optional<TDeclText> name = TakeName();
    if (!name) return {};

    name->start = first->start;
    name->owner = FindOrCreateObject(first->name);
    if (FindItem(first->name).as<IKvObject>() != name->owner)
        CreateDecl(EKvDecl_Declaration, *name->owner, currentScope.get(), *first, "");
    OfferQuickInfo(*name->owner, *first);
    return name;
}

// a, b(4) As Byte. "ByRef p" needs no type.
bool CParser::ParseDeclaratorList(TDeclarators& list, TDeclContext::EPassing passing) {
    const size_t first = list.size();
    Ref<IKvType> type;
    while (!type) {
        const std::optional<TDeclContext::EPassing> given = ParsePassing();
        std::optional<TDeclText> name = ParseDeclName();
        if (!name) return false;
        list.push_back({std::move(*name), given.value_or(passing), ParseArrayDims()});
        if (Accept(keywordAs)) {
            OfferTypeList();
            type = ParseTypeReference();
        } else if (given) {
            type = SimpleType(EKvType_Void);
        } else if (!Accept(',')) {
            return false;
        }
    }
    for (TDeclContext& declarator : std::span(list).subspan(first)) {
        declarator.type = ArrayType(type, declarator.dimensions);
        if (declarator.passing == TDeclContext::byValue) continue;
        const EKvType kind = declarator.passing == TDeclContext::byPointer ? EKvType_Pointer : EKvType_Reference;
        declarator.type = com::call(*typeMgr, &IKvTypeMgr::GetPointerType, kind, declarator.type.get());
    }
    return true;
}

std::optional<TDeclContext::EPassing> CParser::ParsePassing() {
    std::optional<TDeclContext::EPassing> passing;
    if (Accept(keywordByRef)) passing = TDeclContext::byReference;
    if (Accept(keywordByVal)) passing = TDeclContext::byValue;
    if (Accept(keywordByPtr)) passing = TDeclContext::byPointer;
    return passing;
}

void CParser::DeclareVariables(EKvVariable kind, EKvDecl declKind, TDeclarators& list) {
    for (TDeclContext& declarator : list) {
        declarator.variable = com::call(*variableMgr, &IKvVariableMgr::CreateVariable, kind, declarator.text.name,
                                        declarator.type.get(), currentScope.get());
        CreateDecl(declKind, *declarator.variable, currentScope.get(), declarator.text, declarator.comment);
    }
}

// Ref r As Word = Ref x
bool CParser::ParseVariables(EKvVariable kind, EKvDecl declKind) {
    TDeclarators list;
    if (!ParseDeclaratorList(list, Accept(keywordRef) ? TDeclContext::byReference : TDeclContext::byValue))
        return false;
    if (list.size() == 1) list.back().comment = ParseTrailingComment();
    DeclareVariables(kind, declKind, list);
    if (!Accept(tokenEqual)) return true;
    Use(*list.back().variable);
    ParseNewValue({list.back().type});
    return true;
}

// 1, {1, 2} or Ref x
void CParser::ParseNewValue(const TOperand& target) {
    OfferExpectedType(target);
    if (NextCode() == '{') {
        ParseInitializer();
    } else {
        Accept(keywordRef);
        ParseExpression();
    }
}

// {1, , {3, 4}}
bool CParser::ParseInitializer() {
    if (initializerDepth_ == maxNesting) return false;
    const CNesting level(initializerDepth_);
    Consume();
    do {
        if (NextCode() != '{')
            ParseExpression(); // which leaves an empty place as it is
        else if (!ParseInitializer())
            return false;
    } while (Accept(','));
    return Accept('}');
}

// Const LIMIT = 2 * 8
bool CParser::ParseConst() {
    Consume();
    const std::optional<TDeclText> name = ParseDeclName();
    if (!name) return false;
    const TMaybeConstant constant = Accept(tokenEqual) ? ParseExpression().value : std::nullopt;
    const Ref<IKvValue> value = constant ? CreateValue(*constMgr, *typeMgr, *constant) : nullptr;
    const auto item = com::call(*constMgr, &IKvConstMgr::CreateConstItem, nullptr, name->name, value.get());
    if (constant && constant->meaning == Meaning::truth) com::check(item->put_Type(SimpleType(EKvType_Bool).get()));
    CreateDecl(EKvDecl_Definition, *item, currentScope.get(), *name, ParseTrailingComment());
    return true;
}

// Dim a, b(3) As Byte = {1, 2, 3}
bool CParser::ParseDim() {
    Consume();
    return ParseVariables(currentScope == globalScope ? EKvVariable_Global : EKvVariable_Local, EKvDecl_Definition);
}

// Declare x As Byte, Declare Function f() As Byte
bool CParser::ParseDeclare() {
    Consume();
    if (IsSubOrFunction(NextCode())) return ParseFunctionDeclaration();
    return ParseVariables(EKvVariable_Global, EKvDecl_Declaration);
}

// Object serial
bool CParser::ParseObject() {
    Consume();
    const std::optional<TDeclText> name = ParseDeclName();
    if (!name) return false;
    CreateDecl(EKvDecl_Definition, *FindOrCreateObject(name->name), currentScope.get(), *name, ParseTrailingComment());
    return true;
}

}
