#include "modra/items/item.h"

#include "modra/module/module.h"
#include "modra/parts/links.h"
#include "modra/types/type.h"

namespace modra {

// Calls `use` with a null pointer to the one class that items of this kind derive from.
template <class Use> static auto withClassOf(EKvSrcItem kind, Use use) {
    switch (kind) {
    case EKvSrcItem_Const: return use(static_cast<IKvSrcItemImpl<IKvConstItem, EKvSrcItem_Const>*>(nullptr));
    case EKvSrcItem_Variable: return use(static_cast<IKvSrcItemImpl<IKvVariable, EKvSrcItem_Variable>*>(nullptr));
    case EKvSrcItem_Function: return use(static_cast<IKvSrcItemImpl<IKvFunction, EKvSrcItem_Function>*>(nullptr));
    case EKvSrcItem_Property: return use(static_cast<IKvSrcItemImpl<IKvProperty, EKvSrcItem_Property>*>(nullptr));
    case EKvSrcItem_Object: return use(static_cast<IKvSrcItemImpl<IKvObject, EKvSrcItem_Object>*>(nullptr));
    case EKvSrcItem_Label: return use(static_cast<IKvSrcItemImpl<IKvLabel, EKvSrcItem_Label>*>(nullptr));
    case EKvSrcItem_StructMember: return use(static_cast<StructMemberItem*>(nullptr));
    default: return use(static_cast<TypeItem*>(nullptr));
    }
}

SrcItem* own(IKvSrcItem* item) {
    if (!item) return nullptr;
    EKvSrcItem kind{};
    item->get_Kind(&kind);
    return withClassOf(kind, [&]<class Item>(Item*) -> SrcItem* { return static_cast<Item*>(item); });
}

IKvSrcItem* SrcItem::face() {
    return withClassOf(kind, [&]<class Item>(Item*) -> IKvSrcItem* { return static_cast<Item*>(this); });
}

SrcItem::SrcItem(Owner& owner, EKvSrcItem kind, Text name, CKvTypeRoot* type)
    : kind(kind), declaringModule(owner.module()), name(name), type(type), decls(owner) {}

std::u16string SrcItem::fullName() const {
    std::u16string text(name.view());
    for (const SrcItem* outer = parent; outer; outer = outer->parent)
        text.insert(0, 1, u'.').insert(0, outer->name.view());
    return text;
}

void SrcItem::addDecl(CKvDecl& decl) {
    if (&decl.owner() != &owner()) return;
    decls.add(&decl);
    if (decl.kind == EKvDecl_Definition) definition = &decl;
}

void SrcItem::setParent(SrcItem* newParent) {
    for (const SrcItem* outer = newParent; outer; outer = outer->parent)
        if (outer == this) throw com::ComError(E_INVALIDARG);
    relink(owner(), parent, newParent);
}

HRESULT SrcItem::giveModule(IKvModule** result) const { return give(declaringModule, result); }
HRESULT SrcItem::giveType(IKvType** result) const { return give(type, result); }

HRESULT SrcItem::giveFullName(BSTR* result) const {
    return com::guard([&] { return returnText(fullName(), result); });
}

HRESULT SrcItem::takeParent(IKvSrcItem* argument) {
    return com::guard([&] { setParent(own(argument)); });
}

HRESULT SrcItem::takeName(BSTR argument) {
    return com::guard([&] { name = owner().text(terminatedText(argument)); });
}

HRESULT SrcItem::takeType(IKvType* argument) {
    return com::guard([&] { type = required(owner().module()).keep(argument); });
}

HRESULT SrcItem::takeDecl(IKvDecl* argument) {
    return com::guard([&] { addDecl(required(own(argument))); });
}

}
