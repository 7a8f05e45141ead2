// Enumerations, structures and unions.

#include "celko/parser/parser.h"
#include "common/c/typing.h"

namespace kc {

static Ref<IKvSrcItem> itemOf(IKvNamedType& type) { return com::get(type, &IKvNamedType::get_SrcItem); }

// Finds or makes the type, and declares it. Null when the tag names something else.
Ref<IKvNamedType> CParser::ParseTag(EKvType kind, const TToken& keyword) {
    const TToken tag = Peek() == tokenIdentifier ? GetToken() : keyword;
    const bool hasTag = Accept(tokenIdentifier), hasBody = Peek() == '{';
    if (CKvSnippet* body = hasBody ? nullptr : OfferSnippet()) body->text = "\n{\n\t@\n};";

    Ref<IKvNamedType> type;
    if (const Ref<IKvSrcItem> item = hasTag ? FindItem(tag, !hasBody) : nullptr) {
        const EKvType found = KindOf(TypeOf(*item));
        const bool fits = found == kind || (found == EKvType_StructB && kind == EKvType_Struct);
        if (!fits || KindOf(*item) != EKvSrcItem_Type) return nullptr;
        if (!hasBody) return MentionNamedType(*item, tag);
        type = com::call(*typeMgr, &IKvTypeMgr::RegisterType, TypeOf(*item).get()).as<IKvNamedType>();
    } else {
        type = CreateNamedType(kind, tag);
    }
    CreateDecl(hasBody ? EKvDecl_Definition : EKvDecl_Declaration, *itemOf(*type), nameScope_.get(), tag);
    return type;
}

// A tag at file level names one type, even if an imported declaration has brought it here first. "!" keeps all others
// apart from their namesakes.
Ref<IKvNamedType> CParser::CreateNamedType(EKvType kind, const TToken& tag) {
    const bool hasTag = tag.code == tokenIdentifier;
    const std::string name(hasTag ? tag.text.GetView() : kind == EKvType_Enum ? "!unnamed_enum" : "!unnamed_struct");
    if (hasTag && nameScope_ == globalScope) {
        Ref<IKvNamedType> type = com::call(*typeMgr, &IKvTypeMgr::GetNamedType, kind, Bstr(name), Bstr(name));
        if (KindOf(type) == kind) return type;
    }
    return com::call(*typeMgr, &IKvTypeMgr::CreateNamedType, kind, Bstr(name), Bstr(hasTag ? "!" + name : name));
}

// `struct S *p;` for a known S. The mention enters no scope: there a later body would take it for its own type.
Ref<IKvNamedType> CParser::MentionNamedType(IKvSrcItem& item, const TToken& tag) {
    const auto original = (IsOwn(item) ? TypeOf(item) : FindCompleteType(TypeOf(item))).as<IKvNamedType>();
    const auto copy = com::call(*typeMgr, &IKvTypeMgr::RegisterType, original.get()).as<IKvNamedType>();
    const Ref<IKvSrcItem> originalItem = itemOf(*original), copyItem = itemOf(*copy);
    if (!com::get(*copyItem, &IKvSrcItem::get_PrimaryDecl))
        com::check(declMgr->CloneDeclList(copyItem.get(), originalItem.get()));
    CreateBareDecl(EKvDecl_Declaration, *copyItem, nullptr, tag);
    com::check(module->Use(originalItem.get()));
    OfferQuickInfo(*originalItem, tag);
    return com::get(*copy, &IKvType::get_IsIncomplete) ? original : copy;
}

// enum Colour { RED, GREEN = 5, }
TType CParser::ParseEnumSpecifier() {
    const TToken keyword = GetToken();
    Take();
    const auto type = ParseTag(EKvType_Enum, keyword).as<IKvEnumType>();
    return type && (!Accept('{') || ParseEnumerators(*type)) ? type : nullptr;
}

bool CParser::ParseEnumerators(IKvEnumType& type) {
    com::check(type.RemoveAllMembers());
    com::check(type.put_BaseType(com::call(*typeMgr, &IKvTypeMgr::GetSimpleType, EKvType_Int8).get()));
    int64_t highest = 0;
    for (int64_t value = 0; Peek() != '}'; ++value) {
        const TToken name = GetToken();
        if (!Expect(tokenIdentifier)) return false;
        if (Accept('=')) {
            value = ParseConstantInteger().value_or(value);
            SkipTo({','});
        }
        AddEnumerator(type, name, value);
        highest = std::max(highest, value);
        if (!Accept(',') && (Peek() != tokenIdentifier || Require('}'))) break;
    }
    if (!Expect('}')) return false;
    CompleteEnumeration(*typeMgr, type, highest);
    return true;
}

// Two enumerations may share an enumerator of one value, and a tag its name with one.
bool CParser::IsTaken(const TToken& name, int64_t value) {
    const Ref<IKvSrcItem> found = FindItem(name, false);
    if (!found || !IsOwn(*found)) return false;
    if (const auto constant = found.as<IKvConstItem>())
        return !com::call(*operatorMgr, &IKvOperatorMgr::IsEqual, com::get(*constant, &IKvConstItem::get_Value).get(),
                          IntegerConstant(*constMgr, value).get());
    const auto type = KindOf(*found) == EKvSrcItem_Type ? TypeOf(*found).as<IKvNamedType>() : nullptr;
    return !type || itemOf(*type) != found;
}

// The model takes every value for a signed one.
void CParser::AddEnumerator(IKvEnumType& type, const TToken& name, int64_t value) {
    if (IsTaken(name, value)) OnError(name, "'%S': identifier redefinition", name.text.GetView());
    const auto member = com::call(type, &IKvEnumType::AddMember, NameOf(name), LONG(value));
    const auto item = com::get(*member, &IKvEnumMember::get_SrcItem).as<IKvConstItem>();
    if (value > INT32_MAX) com::check(item->put_Value(IntegerConstant(*constMgr, value).get()));
    CreateDecl(EKvDecl_Definition, *item, nameScope_.get(), name);
}

// struct __basic Point { int x, y; }
TType CParser::ParseStructSpecifier(bool isBasic) {
    const TToken keyword = GetToken();
    Take();
    isBasic |= Accept(keywordBasic);
    const EKvType kind = keyword.code == keywordUnion ? EKvType_Union : isBasic ? EKvType_StructB : EKvType_Struct;
    const auto type = ParseTag(kind, keyword).as<IKvStructType>();
    return type && (Peek() != '{' || structures_.Enter([&] { return ParseStructBody(*type); })) ? type : nullptr;
}

// A second body replaces the first.
bool CParser::ParseStructBody(IKvStructType& type) {
    com::check(type.RemoveAllMembers());
    com::check(type.put_AlignFactor(1));
    StructLayout layout(*typeMgr, type);
    const bool isClosed = InScope([&, around = nameScope_] {
        nameScope_ = around;
        Take();
        bool isOver = false; // though its "}" is missing
        for (const int depth = braceDepth_; Peek() != '}';) {
            const size_t start = GetConsumedCount();
            if (ParseStructMember(type, layout, isOver)) continue;
            if (isOver || !HasTokensLeft()) return false;
            SkipStatement(depth, start);
        }
        return true;
    });
    if (!isClosed) return false;
    Take();
    layout.Complete(packing);
    return true;
}

// int a, b : 3;
bool CParser::ParseStructMember(IKvStructType& type, StructLayout& layout, bool& isOver) {
    isOver = Peek() == '{' || (Peek() == ';' && !GetToken().IsOnLineOf(GetCurrentToken()));
    TDeclSpec specifiers;
    if (!ParseTypeSpecifiers(specifiers)) return false;
    do {
        CDeclarator declarator;
        if (!ParseTypedDeclarator(specifiers, declarator)) return false;
        if ((isOver = KindOf(declarator.type) == EKvType_Function)) {
            bool isDefinition;
            return Declare(specifiers.storage, declarator, isDefinition), false;
        }
        AddStructMember(type, layout, declarator);
        SkipTo({';', ','});
    } while (Accept(','));
    UseNamedType(specifiers.type);
    return Expect(';');
}

// A bit field that the compiler would refuse is an ordinary member.
void CParser::AddStructMember(IKvStructType& type, StructLayout& layout, const CDeclarator& declarator) {
    if (!declarator.HasName() && declarator.type.get() == &type) return; // it can't adopt its own members
    if (declarator.HasName() && com::call(type, &IKvStructType::FindMember, NameOf(declarator.name).get()))
        OnError(declarator.name, "duplicate member '%S'", declarator.name.text.GetView());
    const std::optional<int64_t> width = Accept(':') ? ParseConstantInteger() : std::nullopt;
    const Ref<IKvStructMember> member =
        width && CheckBitField(*declarator.type, *width) == BitFieldFault::none
            ? layout.AddBitField(NameOf(declarator.name), *declarator.type, ULONG(*width), packing)
            : layout.AddMember(NameOf(declarator.name), *declarator.type, packing);
    if (!member) return DeclareAdoptedMembers(type, *declarator.type.as<IKvStructType>());
    if (declarator.HasName())
        CreateDecl(EKvDecl_Definition, *com::get(*member, &IKvStructMember::get_SrcItem), currentScope.get(),
                   declarator.name);
}

// struct { union { int a; char b; }; } has an a and a b of its own, which are defined where those of the union are.
void CParser::DeclareAdoptedMembers(IKvStructType& type, IKvStructType& unnamed) {
    for (const Ref<IKvStructMember>& inner : itemsOf(com::get(unnamed, &IKvStructType::get_MemberList))) {
        const auto adopted =
            com::call(type, &IKvStructType::FindMember, Bstr(com::get(*inner, &IKvStructMember::get_Name)));
        const Ref<IKvSrcItem> item = com::get(*adopted, &IKvStructMember::get_SrcItem);
        const Ref<IKvSrcItem> original = com::get(*inner, &IKvStructMember::get_SrcItem);
        com::check(declMgr->CloneDeclList(item.get(), original.get()));
        if (const Ref<IKvDecl> decl = com::get(*item, &IKvSrcItem::get_Definition))
            comments_.Await(decl, 0, 0, com::get(*original, &IKvSrcItem::get_Definition));
    }
}

}
