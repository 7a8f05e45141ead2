#include "basko/parser/parser.h"

namespace kb {

// Of (2, 3) the array has 2 elements, each an array of 3.
Ref<IKvType> CParser::ArrayType(Ref<IKvType> element, const std::vector<uint32_t>& dimensions) {
    for (auto count = dimensions.rbegin(); count != dimensions.rend(); ++count)
        element = com::call(*typeMgr, &IKvTypeMgr::GetArrayType, EKvType_ArrayB, element.get(), *count);
    return element;
}

// Byte(4). What is no type is marked and counts as void; it is left where it may begin the next statement.
Ref<IKvType> CParser::ParseTypeReference() {
    if (const Ref<IKvType> type = ParseTypeName()) return ArrayType(type, ParseArrayDims());
    const int code = NextCode();
    const TToken& wrong = IsOnThisLine() ? Peek() : scanner_->GetCurrentToken(); // not the next line's first word
    if (code != tokenFailure) OnError(wrong, "'%S' is not a type", wrong.text.GetView());
    if (IsOnThisLine() && !AtProcedureBoundary() && code != ')' && code != ',') {
        Consume();
        if ((code == keywordEnum || code == keywordType) && IsOnThisLine()) Accept(tokenIdentifier);
    }
    return SimpleType(EKvType_Void);
}

// Word, String(20), Point, Type Point. Null, with nothing consumed, for anything else.
Ref<IKvType> CParser::ParseTypeName() {
    NamesForeignMacro();
    const int code = NextCode();
    if (code == tokenIdentifier) return ParseNamedType(1);
    if (code == keywordEnum || code == keywordType) return ParseNamedType(2);
    if (const std::optional<EKvType> kind = SimpleTypeOf(code)) {
        Consume();
        return SimpleType(*kind);
    }
    if (!Accept(keywordString)) return nullptr;
    if (!Accept('(')) return StringType(UINT8_MAX);
    const int64_t capacity = ParseConstantInteger().value_or(0);
    Accept(')');
    return StringType(uint32_t(capacity));
}

// The name is the last of so many words.
Ref<IKvType> CParser::ParseNamedType(size_t words) {
    const TToken& name = Peek(words - 1);
    const Ref<IKvSrcItem> item = name.code == tokenIdentifier ? FindItem(Bstr(name.text.GetView())) : nullptr;
    if (!item || KindOf(*item) != EKvSrcItem_Type) return nullptr;
    Use(*item);
    OfferQuickInfo(*item, name.pos, name);
    while (words--)
        Consume();
    return TypeOf(*item);
}

// (3, 4); none without the parenthesis
std::vector<uint32_t> CParser::ParseArrayDims() {
    std::vector<uint32_t> dimensions;
    if (!Accept('(')) return dimensions;
    do {
        const TToken first = Peek();
        const int64_t count = ParseConstantInteger().value_or(-1);
        if (count < 0) OnSilentError(first);
        dimensions.push_back(count >= 0 ? uint32_t(count) : 1);
    } while (Accept(','));
    Accept(')');
    return dimensions;
}

// Only the first global type of a name is found by it: each procedure may have a Type Point of its own.
Ref<IKvNamedType> CParser::NewNamedType(EKvType kind, BSTR name) {
    if (currentScope == globalScope) {
        const Ref<IKvNamedType> type = com::call(*typeMgr, &IKvTypeMgr::GetNamedType, kind, name, name);
        const Ref<IKvSrcItem> item = com::get(*type, &IKvNamedType::get_SrcItem);
        if (com::get(*type, &IKvType::get_IsIncomplete) && !com::get(*item, &IKvSrcItem::get_PrimaryDecl)) return type;
    }
    return com::call(*typeMgr, &IKvTypeMgr::CreateNamedType, kind, name, name);
}

// Enum Colour  red  green = 5, blue  End Enum
bool CParser::ParseEnum() {
    const TSrcPos opener = Consume().pos;
    const std::optional<TDeclText> name = ParseDeclName();
    if (!name) return false;
    OfferSnippet(opener, "\n\t@\nend enum");
    const auto type = NewNamedType(EKvType_Enum, name->name).as<IKvEnumType>();
    CreateDecl(EKvDecl_Definition, *com::get(*type, &IKvNamedType::get_SrcItem), currentScope.get(), *name,
               ParseTrailingComment());

    bool needsDword = false;
    for (int64_t value = 0; !ParseEnd(keywordEnum, opener); ++value) {
        if (!ParseEnumMember(*type, value)) return false;
        needsDword = needsDword || value > INT32_MAX;
    }
    if (needsDword) {
        com::check(type->put_BaseType(SimpleType(EKvType_UInt32).get()));
        com::check(type->put_Size(sizeof(uint32_t)));
    }
    com::check(type->Complete());
    return true;
}

// green = 5,
bool CParser::ParseEnumMember(IKvEnumType& type, int64_t& value) {
    constexpr int64_t noNumber = INT64_MAX;
    const TToken first = Peek();
    const std::optional<TDeclText> name = ParseDeclName();
    if (!name) return false;
    if (Accept(tokenEqual)) value = ParseConstantInteger().value_or(noNumber);
    if (value > UINT32_MAX) {
        OnSilentError(first);
        value = 0;
    }
    Accept(',');

    const Ref<IKvEnumMember> known = com::call(type, &IKvEnumType::FindMemberNoCase, name->name);
    const Ref<IKvEnumMember> member = known ? known : com::call(type, &IKvEnumType::AddMember, name->name, LONG(value));
    const Ref<IKvSrcItem> item = com::get(*member, &IKvEnumMember::get_SrcItem);
    if (!known && value > INT32_MAX) // the type has taken it for a negative number
        com::check(item.as<IKvConstItem>()->put_Value(CreateValue(*constMgr, *typeMgr, {value}).get()));
    CreateDecl(EKvDecl_Definition, *item, currentScope.get(), *name, ParseTrailingComment());
    return true;
}

// Type Point  x As Word  y As Word  End Type. Its name means nothing before the end, so that it can't hold itself.
bool CParser::ParseType() {
    constexpr size_t headerSize = 2;
    const TSrcPos opener = Consume().pos;
    const std::optional<TDeclText> name = ParseDeclName();
    if (!name) return false;
    OfferSnippet(opener, "\n\t@\nend type");
    const auto type = NewNamedType(EKvType_StructB, name->name).as<IKvStructType>();
    const Ref<IKvDecl> decl = CreateDecl(EKvDecl_Definition, *com::get(*type, &IKvNamedType::get_SrcItem), nullptr,
                                         *name, ParseTrailingComment());
    com::check(type->put_Size(headerSize));

    bool isSound = true;
    while (isSound && !ParseEnd(keywordType, opener))
        isSound = ParseStructMembers(*type);
    if (isSound) com::check(type->Complete());
    com::check(currentScope->AddDecl(decl.get()));
    return isSound;
}

// x, y As Word
bool CParser::ParseStructMembers(IKvStructType& type) {
    TDeclarators list;
    if (!ParseDeclaratorList(list)) return false;
    if (list.size() == 1) list.back().comment = ParseTrailingComment();
    for (const TDeclContext& declarator : list) {
        Ref<IKvStructMember> member = com::call(type, &IKvStructType::FindMemberNoCase, declarator.text.name);
        if (!member)
            member = com::call(type, &IKvStructType::AddMember, declarator.text.name, declarator.type.get(),
                               com::get(type, &IKvType::get_Size));
        CreateDecl(EKvDecl_Definition, *com::get(*member, &IKvStructMember::get_SrcItem), nullptr, declarator.text,
                   declarator.comment);
    }
    return true;
}

}
