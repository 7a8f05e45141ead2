#include "modra/scopes/scope.h"

#include "common/model/lists.h"
#include "modra/items/addresses.h"
#include "modra/items/function.h"
#include "modra/module/module.h"
#include "modra/parts/links.h"

namespace modra {

CKvScope::CKvScope(Owner& owner, CKvScope* parent, const Place& place)
    : Part(owner), parent(parent), function(parent ? parent->function : nullptr), level(parent ? parent->level + 1 : 0),
      begin(owner, place), end(owner, place), variables(owner), decls(owner) {}

CKvScope::Details& CKvScope::details() { return details_ ? *details_ : *(details_ = &memory().make<Details>()); }

std::span<CKvScope*> CKvScope::children() const {
    return details_ ? std::span(details_->children.begin(), details_->children.end()) : std::span<CKvScope*>();
}

void CKvScope::makeRoomForDecls(size_t count) {
    decls.makeRoom(count);
    details().declsByName.makeRoom(memory(), count);
}

void CKvScope::makeRoomForVariables(size_t count) {
    makeRoomForDecls(count);
    variables.makeRoom(count);
    details().variablesByAddress.makeRoom(memory(), count);
    if (function) function->locals.makeRoom(count);
}

// An imported scope stays as it is: others may be searching it, and it may outlive the declaration.
void CKvScope::addDecl(CKvDecl& decl) {
    if (!owner().hold(decl.owner())) return;
    decls.add(&decl);
    details().declsByName.add(memory(), decl.item.name, &decl);
    auto* variable = decl.item.as<CKvVariable>();
    if (!variable || decl.kind != EKvDecl_Definition) return;
    if (function && variable->type) function->addLocal(*variable);
    if (variable->hasPlace()) details().variablesByAddress.add(memory(), variable->address->value, variable);
}

CKvDecl* CKvScope::find(const Name& name) const {
    for (const CKvScope* scope = this; scope; scope = scope->parent)
        if (CKvDecl* decl = scope->findHere(name)) return decl;
    return module().imports.findDecl(name);
}

CKvVariable* CKvScope::findVariable(uint32_t address, bool outwards) const {
    for (const CKvScope* scope = this; scope; scope = outwards ? scope->parent : nullptr)
        if (CKvVariable* variable = scope->details_ ? scope->details_->variablesByAddress.find(address) : nullptr)
            return variable;
    return nullptr;
}

HRESULT CKvScope::get_Module(IKvModule** result) { return give(&module(), result); }
HRESULT CKvScope::get_Level(ULONG_PTR* result) { return returnValue(level, result); }

HRESULT CKvScope::get_Context(VARIANT* result) {
    if (!result) return com::fail(E_POINTER);
    result->vt = VT_EMPTY;
    return details_ && details_->context ? VariantCopy(result, details_->context) : S_OK;
}

HRESULT CKvScope::put_Context(VARIANT context) {
    return com::guard([&] {
        Variant*& kept = details().context;
        if (!kept) kept = &memory().make<Variant>();
        return VariantCopy(kept, &context);
    });
}

HRESULT CKvScope::get_Begin(IKvSrcAnchor** result) { return give(&begin, result); }
HRESULT CKvScope::get_End(IKvSrcAnchor** result) { return give(&end, result); }
HRESULT CKvScope::get_Parent(IKvScope** result) { return give(parent, result); }
HRESULT CKvScope::get_Function(IKvFunction** result) { return give(function, result); }
HRESULT CKvScope::put_Function(IKvFunction* argument) {
    return com::guard([&] { relink(owner(), function, own(argument)); });
}
HRESULT CKvScope::get_VariableList(IKvVariableList** result) { return give(&variables, result); }
HRESULT CKvScope::get_DeclList(IKvDeclList** result) { return give(&decls, result); }

HRESULT CKvScope::get_ChildList(IKvScopeList** result) {
    return com::guard([&] {
        auto list = com::make<CKvListRefT<IKvScopeList, IKvScope>>();
        for (CKvScope* child : children())
            list->items.emplace_back(child);
        return give(list.get(), result);
    });
}

HRESULT CKvScope::get_DeclListEx(EKvSrcItem kind, IKvDeclList** result) {
    if (ULONG(kind) >= EKvSrcItem__KindCount) return returnObject<IKvDeclList>(nullptr, result);
    return com::guard([&] {
        auto ofKind = com::make<CKvListRefT<IKvDeclList, IKvDecl>>();
        for (CKvDecl* decl : decls)
            if (decl->item.kind == kind) ofKind->items.emplace_back(decl);
        return give(ofKind.get(), result);
    });
}

HRESULT CKvScope::AddDecl(IKvDecl* decl) {
    return com::guard([&] { addDecl(required(own(decl))); });
}

HRESULT CKvScope::AddVariable(IKvVariable* variable) {
    return com::guard([&] {
        if (owner().hold(required(own(variable)).owner())) variables.add(own(variable));
    });
}

HRESULT CKvScope::giveDecl(const Name& name, bool outwards, IKvDecl** result) const {
    return com::guard([&] { return give(outwards ? find(name) : findHere(name), result); });
}

HRESULT CKvScope::FindDecl(BSTR name, VARIANT_BOOL traverseUp, IKvDecl** result) {
    return giveDecl(terminatedText(name), traverseUp, result);
}

HRESULT CKvScope::FindDeclNoCase(BSTR name, VARIANT_BOOL traverseUp, IKvDecl** result) {
    return giveDecl({terminatedText(name), Case::ignored}, traverseUp, result);
}

HRESULT CKvScope::FindVariableByAddress(ULONG_PTR address, VARIANT_BOOL traverseUp, IKvVariable** result) {
    return give(findVariable(uint32_t(address), traverseUp), result);
}

}
