// How names get into the module's scopes, and are found there.

#include "basko/parser/parser.h"

namespace kb {

void CParser::BeginScope(const TSrcPos& position) {
    currentScope = com::call(*scopeMgr, &IKvScopeMgr::BeginScope, PathOf(position), position.line, position.column);
}

void CParser::EndScope() {
    const TSrcPos& position = Peek().pos;
    currentScope = com::call(*scopeMgr, &IKvScopeMgr::EndScope, PathOf(position), position.line, position.column);
}

Ref<IKvDecl> CParser::FindDecl(IKvScope& from, BSTR name) const {
    return com::call(from, &IKvScope::FindDeclNoCase, name, VARIANT_TRUE);
}

Ref<IKvSrcItem> CParser::FindItem(BSTR name) const {
    const Ref<IKvDecl> decl = FindDecl(*currentScope, name);
    return decl ? com::get(*decl, &IKvDecl::get_SrcItem) : nullptr;
}

// Members of objects and structures are declared in no scope.
Ref<IKvDecl> CParser::CreateDecl(EKvDecl kind, IKvSrcItem& item, IKvScope* scope, const TDeclText& name,
                                 std::string_view comment) {
    OfferQuickInfo(item, name);
    return com::call(*declMgr, &IKvDeclMgr::CreateDecl, kind, EKvLang_Basic, &item, scope, PathOf(name.start),
                     name.start.line, name.start.column, comment.empty() ? Bstr() : Bstr(comment));
}

// An imported object takes no new members, so one of this module stands in for it and has its members too.
Ref<IKvObject> CParser::FindOrCreateObject(BSTR name) {
    if (Ref<IKvObject> known = com::call(*functionMgr, &IKvFunctionMgr::FindObjectNoCase, name)) return known;
    const Ref<IKvObject> object = com::call(*functionMgr, &IKvFunctionMgr::CreateObject, name);
    if (const Ref<IKvObject> imported = FindItem(name).as<IKvObject>())
        for (const Ref<IKvSrcItem>& member : itemsOf(com::get(*imported, &IKvObject::get_MemberList)))
            com::check(object->AddMember(member.get()));
    return object;
}

}
