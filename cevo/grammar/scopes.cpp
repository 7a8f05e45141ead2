// Where names are entered and found. Tags share the one name space with all others.

#include "cevo/compiler.h"

namespace cevo {

// The reference is good until the next scope is opened.
TOpenScope& CCompiler::OpenScope() {
    const TSrcPos& pos = GetToken().pos;
    Ref<IKvScope> scope = call(*scopeMgr_, &IKvScopeMgr::BeginScope, FileOf(pos), pos.line, pos.column);
    check(scope->put_Function(function_.get()));
    check(generator_->CreateBeginScopeTac(scope.get()));
    return scopes_.emplace_back(TOpenScope{std::move(scope)});
}

void CCompiler::CloseScope() {
    const TSrcPos& pos = GetToken().pos;
    check(generator_->CreateEndScopeTac(&CurrentScope()));
    check(scopeMgr_->EndScope(FileOf(pos), pos.line, pos.column, nullptr));
    scopes_.pop_back();
}

// Upwards lie the enclosing scopes, and behind them the BASIC headers.
Item CCompiler::FindItem(BSTR name, bool traverseUp) {
    const Ref<IKvDecl> decl = call(CurrentScope(), &IKvScope::FindDecl, name, variantBool(traverseUp));
    return decl ? com::get(*decl, &IKvDecl::get_SrcItem) : nullptr;
}

Type CCompiler::FindType(const TToken& name) {
    const Item item = FindItem(Bstr(name.text.GetView()), true);
    return item && kindOf(*item) == EKvSrcItem_Type ? typeOf(*item) : nullptr;
}

// The language is not saved, and nothing asks for it in a compiled module.
void CCompiler::AddDeclaration(EKvDecl kind, IKvSrcItem& item, const TSrcPos& pos) {
    check(decls_->CreateDecl(kind, EKvLang_Basic, &item, &CurrentScope(), FileOf(pos), pos.line, pos.column, nullptr,
                             nullptr));
}

}
