// Finding names and declaring them, and the scopes that they are in.

#include "celko/parser/parser.h"

namespace kc {

static Ref<IKvSrcItem> itemOf(const Ref<IKvDecl>& decl) {
    return decl ? com::get(*decl, &IKvDecl::get_SrcItem) : nullptr;
}

Ref<IKvSrcItem> CParser::FindItem(const TToken& name, bool outwards) {
    return itemOf(com::call(*nameScope_, &IKvScope::FindDecl, NameOf(name), variantBool(outwards)));
}

// At file level, without what the headers before it bring.
Ref<IKvSrcItem> CParser::FindFilesItem(const TToken& name) const {
    return itemOf(com::call(*globalScope, &IKvScope::FindDecl, NameOf(name), VARIANT_FALSE));
}

// Headers are modules of their own, and so is what stands above the line at which a request begins.
Ref<IKvSrcItem> CParser::FindForeignStatic(const TToken& name) const {
    const Ref<IKvSrcItem> item = itemOf(com::call(*globalScope, &IKvScope::FindDecl, NameOf(name), VARIANT_TRUE));
    if (!item || IsOwn(*item)) return nullptr;
    const auto variable = item.as<IKvVariable>();
    const auto function = item.as<IKvFunction>();
    const bool isStatic = (variable && com::get(*variable, &IKvVariable::get_IsStatic)) ||
                          (function && com::get(*function, &IKvFunction::get_IsStatic));
    return isStatic ? item : nullptr;
}

Ref<IKvSrcItem> CParser::FindTypeItem(const TToken& name) {
    Ref<IKvSrcItem> item = FindItem(name);
    return item && KindOf(*item) == EKvSrcItem_Type ? std::move(item) : nullptr;
}

// To the compiler, the `struct S;` of one header and the `struct S { ... }` of another file are one type. Here each
// file may be a module with an S of its own.
TType CParser::FindCompleteType(const TType& type) {
    if (!type || !com::get(*type, &IKvType::get_IsIncomplete)) return type;
    const Bstr tag = com::get(*type.as<IKvNamedType>(), &IKvNamedType::get_Tag);
    if (tag.view().starts_with(u'!')) return type;

    std::vector<Ref<IKvModule>> modules{module};
    for (size_t i = 0; i < modules.size(); ++i) {
        const auto scope = com::get(*com::get(*modules[i], &IKvModule::get_ScopeMgr), &IKvScopeMgr::get_GlobalScope);
        const Ref<IKvSrcItem> item = itemOf(com::call(*scope, &IKvScope::FindDecl, tag, VARIANT_FALSE));
        const TType found = item && KindOf(*item) == EKvSrcItem_Type ? TypeOf(*item) : nullptr;
        if (KindOf(found) == KindOf(type) && !com::get(*found, &IKvType::get_IsIncomplete)) return found;
        for (const Ref<IKvModule>& imported : itemsOf(com::get(*modules[i], &IKvModule::get_ImportList)))
            if (std::ranges::find(modules, imported) == modules.end()) modules.push_back(imported);
    }
    return type;
}

bool CParser::IsOwn(IKvSrcItem& item) const { return com::get(item, &IKvSrcItem::get_Module) == module; }

void CParser::UseNamedType(const TType& type) {
    if (const EKvType kind = KindOf(type); !IsEnumeration(kind) && !IsStructure(kind)) return;
    if (const auto item = com::get(*type.as<IKvNamedType>(), &IKvNamedType::get_SrcItem))
        com::check(module->Use(item.get()));
}

// Without a scope, only the item knows of it.
Ref<IKvDecl> CParser::CreateBareDecl(EKvDecl kind, IKvSrcItem& item, IKvScope* scope, const TToken& name) {
    if (name.code == tokenIdentifier) OfferQuickInfo(item, name);
    return com::call(*declMgr, &IKvDeclMgr::CreateDecl, kind, EKvLang_C, &item, scope, PathOf(name.pos), name.pos.line,
                     name.pos.column, nullptr);
}

// With the comment that follows it, or that of the original.
Ref<IKvDecl> CParser::CreateDecl(EKvDecl kind, IKvSrcItem& item, IKvScope* scope, const TToken& name,
                                 Ref<IKvDecl> original) {
    Ref<IKvDecl> decl = CreateBareDecl(kind, item, scope, name);
    comments_.Await(decl, name.row, GetConsumedCount(), std::move(original));
    return decl;
}

// A scope lies behind its "{" and includes its "}".
void CParser::BeginScope() {
    const TToken& token = GetToken();
    nameScope_ = currentScope =
        com::call(*scopeMgr, &IKvScopeMgr::BeginScope, PathOf(token.pos), token.pos.line, token.pos.column + 1);
    FollowScope(token);
}

void CParser::EndScope() {
    const TToken& token = GetToken();
    currentScope =
        com::call(*scopeMgr, &IKvScopeMgr::EndScope, PathOf(token.pos), token.pos.line, token.pos.column + 1);
    FollowScope(token);
}

}
