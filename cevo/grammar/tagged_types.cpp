// Structures, unions and enumerations.

#include "cevo/compiler.h"
#include "common/c/struct_layout.h"
#include "common/c/typing.h"
#include "common/model/lists.h"

#include <algorithm>

namespace cevo {

using namespace kc;

// Behind the keyword: the type of that tag, made if there is none, or a new one without a name. Before a body only the
// current scope is searched, and a type that is found must still lack its body.
Type CCompiler::ParseTag(EKvType kind, const char* unnamed, const char* complaint) {
    if (Peek() == '{')
        return call(*types_, &IKvTypeMgr::CreateNamedType, kind, Bstr(unnamed).get(), Bstr(unnamed).get());
    if (Peek() != tokenIdentifier) Raise(errorSyntax, complaint);

    const std::string name(GetToken().text.GetView());
    const bool hasBody = Peek(1) == '{';
    Type type;
    if (const Item found = FindItem(Bstr(name), !hasBody)) {
        if (kindOf(*found) == EKvSrcItem_Type) type = typeOf(*found);
        if (!type || kindOf(*type) != kind) Raise(errorRedefinition, name);
    } else {
        const Bstr tag = function_ ? "!" + name : name; // the linker shares a function's own types with nobody
        const Ref<IKvNamedType> created =
            call(*types_, &IKvTypeMgr::CreateNamedType, kind, Bstr(name).get(), tag.get());
        AddDeclaration(EKvDecl_Definition, *com::get(*created, &IKvNamedType::get_SrcItem), GetToken().pos);
        type = created;
    }
    NextToken();
    if (hasBody && (!isIncomplete(*type) || std::ranges::count(openTypes_, type.get()))) Raise(errorRedefinition, name);
    return type;
}

// struct S   union { int a; char b[2]; }   struct __basic S { ... }
Type CCompiler::ParseStructSpecifier(uint32_t modifiers) {
    const Nesting level(*this);
    EKvType kind = Peek() == keywordUnion ? EKvType_Union : EKvType_Struct;
    NextToken();
    if (Accept(keywordBasic) || modifiers & modifierBasic) {
        if (kind == EKvType_Union) Raise(errorModifierNotAllowed, "__basic");
        kind = EKvType_StructB;
    }
    const auto structure = ParseTag(kind, "!unnamed_struct", "invalid struct/union specifier").as<IKvStructType>();
    if (!Accept('{')) return structure;

    openTypes_.push_back(structure.get());
    StructLayout layout(*types_, *structure);
    while (!Accept('}'))
        ParseStructMembers(*structure, layout);
    layout.Complete(packing);
    openTypes_.pop_back();
    return structure;
}

// int a, *p, bits : 3;
void CCompiler::ParseStructMembers(IKvStructType& structure, StructLayout& layout) {
    const auto requirePlainInUnion = [&](IKvType& type) {
        if (kindOf(structure) == EKvType_Union && hasHeaders(type)) Raise(errorUnionMemberNotPod, TypeText(type));
    };
    const TDeclSpec spec = ParseDeclSpecifiers();
    requirePlainInUnion(*spec.type);
    do {
        const TDeclarator member = ParseDeclarator(spec);
        RequireStorable(*member.type);
        if (lacksSize(*member.type)) Raise(errorUnknownSize, member.name.utf8());
        requirePlainInUnion(*member.type);
        RequireNewNames(structure, member);

        Type stored = member.type;
        if (Accept(':'))
            stored = com::get(*ParseBitField(structure, layout, member), &IKvStructMember::get_Type);
        else
            layout.AddMember(member.name, *member.type, packing);
        if (kindOf(structure) == EKvType_StructB) RequireBasicLayout(*stored);
        if (sizeOf(structure) > INT32_MAX) RaiseTooBig();
    } while (Accept(','));
    Take(';');
}

// A structure or union without a name brings those of its members.
void CCompiler::RequireNewNames(IKvStructType& structure, const TDeclarator& member) {
    const auto require = [&](const std::string& name) {
        if (!name.empty() && call(structure, &IKvStructType::FindMember, Bstr(name).get()))
            Raise(errorMemberTwice, name);
    };
    require(member.name.utf8());
    if (!member.name && (kindOf(*member.type) == EKvType_Struct || kindOf(*member.type) == EKvType_Union))
        for (const Ref<IKvStructMember>& inner : itemsOf(membersOf(*member.type)))
            require(com::get(*inner, &IKvStructMember::get_Name));
}

// Behind the ":".
Ref<IKvStructMember> CCompiler::ParseBitField(IKvStructType& structure, StructLayout& layout,
                                              const TDeclarator& member) {
    if (!member.name) Raise(errorUnnamedBitField);
    const int64_t width = ParseIntConstExpression();
    const auto refuse = [&](ECompilerError code) {
        Raise(code, com::get(structure, &IKvNamedType::get_Name), member.name.utf8());
    };
    switch (CheckBitField(*member.type, width)) {
    case BitFieldFault::notInteger: refuse(errorBitFieldNotInteger); break;
    case BitFieldFault::typeTooLarge: refuse(errorBitFieldTypeTooLarge); break;
    case BitFieldFault::tooManyBits: refuse(errorBitFieldTooWide); break;
    case BitFieldFault::noBits: Raise(errorInvalidBitField);
    case BitFieldFault::none: break;
    }
    return layout.AddBitField(member.name, *member.type, uint32_t(width), packing);
}

// enum E   enum { A, B = 5, C, }
Type CCompiler::ParseEnumSpecifier() {
    NextToken();
    const auto enumeration = ParseTag(EKvType_Enum, "!unnamed_enum", "invalid enum specifier").as<IKvEnumType>();
    if (!Accept('{')) return enumeration;

    openTypes_.push_back(enumeration.get());
    int64_t lowest = 0, highest = 0;
    for (int64_t value = 0; Peek() != '}'; ++value) {
        value = ParseEnumMember(*enumeration, value);
        lowest = std::min(lowest, value);
        highest = std::max(highest, value);
        if (highest > (lowest < 0 ? INT32_MAX : UINT32_MAX)) RaiseTooBig(); // no type holds them all
        if (!Accept(',')) break;
    }
    Take('}');
    openTypes_.pop_back();
    CompleteEnumeration(*types_, *enumeration, highest);
    return enumeration;
}

// Takes the value that it has without a "=", and gives the one that it got.
int64_t CCompiler::ParseEnumMember(IKvEnumType& enumeration, int64_t value) {
    const TToken token = Take(tokenIdentifier);
    const Bstr name = token.text.GetView();
    if (Accept('=')) value = ParseIntConstExpression();
    const Constant constant = IntegerConstant(value);
    RequireNewConstant(token, constant);
    check(enumeration.AddMember(name, LONG(value), nullptr));
    const Ref<IKvConstItem> item =
        call(*constants_, &IKvConstMgr::CreateConstItem, com::get(enumeration, &IKvNamedType::get_SrcItem).get(),
             name.get(), constant.get());
    AddDeclaration(EKvDecl_Definition, *item, token.pos);
    return value;
}

// Two enumerations may share an enumerator of one value, and a tag is seldom used without its keyword.
void CCompiler::RequireNewConstant(const TToken& name, const Constant& value) {
    const Item found = FindItem(Bstr(name.text.GetView()), false);
    if (!found) return;
    if (const auto constant = found.as<IKvConstItem>())
        if (call(*operators_, &IKvOperatorMgr::IsEqual, com::get(*constant, &IKvConstItem::get_Value).get(),
                 value.get()))
            return;
    const auto type = kindOf(*found) == EKvSrcItem_Type ? typeOf(*found).as<IKvNamedType>() : nullptr;
    if (type && com::get(*type, &IKvNamedType::get_SrcItem) == found) return;
    RaiseAt(name.pos, errorRedefinition, name.text);
}

}
