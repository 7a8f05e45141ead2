#include "modra/scopes/declaration.h"

#include "modra/items/item.h"
#include "modra/items/value.h"
#include "modra/module/module.h"
#include "modra/parts/links.h"
#include "modra/scopes/scope_manager.h"
#include "modra/types/type.h"

namespace modra {

HRESULT CKvFunctionArgumentDecl::get_Name(BSTR* result) { return returnText(name.view(), result); }
HRESULT CKvFunctionArgumentDecl::get_Type(IKvType** result) { return give(type, result); }
HRESULT CKvFunctionArgumentDecl::get_DefaultValue(IKvValue** result) { return give(defaultValue, result); }
HRESULT CKvFunctionArgumentDecl::get_Comment(BSTR* result) { return returnText(comment.view(), result); }

HRESULT CKvDecl::QueryInterface(const GUID& iid, void** object) {
    if (!object || iid != IKvFunctionDecl::iid || item.kind == EKvSrcItem_Function)
        return Part::QueryInterface(iid, object);
    *object = nullptr;
    return E_NOINTERFACE;
}

HRESULT CKvDecl::get_Kind(EKvDecl* result) { return returnValue(kind, result); }
HRESULT CKvDecl::get_Language(EKvLang* result) { return returnValue(language, result); }
HRESULT CKvDecl::get_SrcItem(IKvSrcItem** result) { return give(&item, result); }
HRESULT CKvDecl::get_SrcPos(IKvSrcPos** result) { return give(&position, result); }
HRESULT CKvDecl::get_Comment(BSTR* result) { return returnText(comment.view(), result); }
HRESULT CKvDecl::put_Comment(BSTR text) {
    return com::guard([&] { comment = owner().text(terminatedText(text)); });
}

HRESULT CKvFunctionDecl::get_ArgumentDeclList(IKvFunctionArgumentDeclList** result) { return give(&arguments, result); }

HRESULT CKvFunctionDecl::AddArgumentDecl(BSTR name, IKvType* type, IKvValue* defaultValue, BSTR comment,
                                         IKvFunctionArgumentDecl** result) {
    return com::guard([&] {
        auto& argument =
            owner().make<CKvFunctionArgumentDecl>(owner().text(terminatedText(name)), module().keep(type),
                                                  keep(owner(), defaultValue), owner().text(terminatedText(comment)));
        arguments.add(&argument);
        return giveIfWanted(&argument, result);
    });
}

CKvDecl& CKvDeclMgr::create(EKvDecl kind, EKvLang language, SrcItem& item, CKvScope* scope, const Place& place,
                            TextView comment) {
    const Text text = owner().text(comment);
    CKvDecl& decl = item.kind == EKvSrcItem_Function ? owner().make<CKvFunctionDecl>(kind, language, item, place, text)
                                                     : owner().make<CKvDecl>(kind, language, item, place, text);
    list.add(&decl);
    item.addDecl(decl);
    if (scope) scope->addDecl(decl);
    return decl;
}

void CKvDeclMgr::cloneDecls(SrcItem& target, const SrcItem& source) {
    for (const CKvDecl* decl : source.decls)
        create(decl->kind, decl->language, target, nullptr, decl->position.place(), decl->comment);
}

HRESULT CKvDeclMgr::Clear() {
    list.clear();
    privateNames.clear();
    return S_OK;
}

HRESULT CKvDeclMgr::get_DeclList(IKvDeclList** result) { return give(&list, result); }

HRESULT CKvDeclMgr::CreateDecl(EKvDecl kind, EKvLang language, IKvSrcItem* item, IKvScope* scope, BSTR path, LONG line,
                               LONG col, BSTR comment, IKvDecl** result) {
    return com::guard([&] {
        CKvDecl& decl = create(kind, language, required(held(owner(), own(item))), own(scope),
                               {terminatedText(path), line, col}, terminatedText(comment));
        return giveIfWanted(&decl, result);
    });
}

HRESULT CKvDeclMgr::CloneDeclList(IKvSrcItem* target, IKvSrcItem* source) {
    return com::guard([&] { cloneDecls(required(held(owner(), own(target))), required(own(source))); });
}

HRESULT CKvDeclMgr::FindDeclByAddress(BSTR name, ULONG_PTR address, VARIANT_BOOL isCaseSensitive, IKvDecl** result) {
    const Name wanted(terminatedText(name), isCaseSensitive ? Case::exact : Case::ignored);
    return com::guard([&] {
        const CKvScope* scope = module().scopes.findByAddress(uint32_t(address));
        CKvDecl* decl = nullptr;
        for (; scope && !decl; scope = scope->parent)
            decl = scope->parent ? scope->findHere(wanted) : privateNames.choose(module(), wanted, uint32_t(address));
        return give(decl ? decl : module().imports.findDecl(wanted), result);
    });
}

HRESULT CKvDeclMgr::FindDeclBySrcPos(BSTR name, BSTR path, LONG line, LONG col, IKvDecl** result) {
    const CKvScope* scope = module().scopes.findByPlace({terminatedText(path), line, col});
    if (!scope) scope = module().scopes.global();
    const Name wanted(terminatedText(name), Case::ignored);
    return com::guard([&] { return give(scope ? scope->find(wanted) : nullptr, result); });
}

}
