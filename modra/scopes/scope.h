#pragma once
// A scope: a module, a function's body or a block, with what is declared in it.

#include "modra/scopes/declaration.h"

#include <span>

namespace modra {

class CKvFunction;
class CKvVariable;

// One end of a scope, in the source and in the code.
class CKvSrcAnchor final : public Part<IKvSrcAnchor> {
public:
    CKvSrcAnchor(Owner& owner, const Place& place) : Part(owner), position(owner, place) {}

    Position position;
    uint32_t address = 0;

    HRESULT get_SrcPos(IKvSrcPos** result) override { return give(&position, result); }
    HRESULT get_Address(ULONG_PTR* result) override { return returnValue(address, result); }
    HRESULT put_Address(ULONG_PTR argument) override { return address = uint32_t(argument), S_OK; }
};

class CKvScope final : public Part<IKvScope> {
public:
    // Lies in the parent's function, and ends where it begins.
    CKvScope(Owner& owner, CKvScope* parent, const Place& place);

    CKvScope* const parent;
    CKvFunction* function;
    const uint32_t level;
    uint32_t saveIndex = KV_NONE;
    CKvSrcAnchor begin;
    CKvSrcAnchor end;
    List<IKvVariableList, CKvVariable> variables;
    List<IKvDeclList, CKvDecl> decls;

    // In the order of their code; filled by loading.
    std::span<CKvScope*> children() const;
    void addChild(CKvScope& child) { details().children.add(memory(), &child); }

    void makeRoomForDecls(size_t count);
    void makeRoomForVariables(size_t count);
    void addDecl(CKvDecl& decl);
    // The latest declaration of the name in this scope alone.
    CKvDecl* findHere(const Name& name) const { return details_ ? details_->declsByName.find(name) : nullptr; }
    // All of them, the latest first.
    template <class Visit> void forEachHere(const Name& name, Visit visit) const {
        if (details_) details_->declsByName.forEach(name, visit);
    }
    // From here outwards, and on through the imported modules.
    CKvDecl* find(const Name& name) const;
    CKvVariable* findVariable(uint32_t address, bool outwards) const;

    HRESULT get_Module(IKvModule** result) override;
    HRESULT get_Level(ULONG_PTR* result) override;
    HRESULT get_Context(VARIANT* result) override;
    HRESULT put_Context(VARIANT context) override;
    HRESULT get_Begin(IKvSrcAnchor** result) override;
    HRESULT get_End(IKvSrcAnchor** result) override;
    HRESULT get_Parent(IKvScope** result) override;
    HRESULT get_ChildList(IKvScopeList** result) override;
    HRESULT get_Function(IKvFunction** result) override;
    HRESULT put_Function(IKvFunction* argument) override;
    HRESULT get_VariableList(IKvVariableList** result) override;
    HRESULT get_DeclListEx(EKvSrcItem kind, IKvDeclList** result) override;
    HRESULT get_DeclList(IKvDeclList** result) override;
    HRESULT AddDecl(IKvDecl* decl) override;
    HRESULT AddVariable(IKvVariable* variable) override;
    HRESULT FindDecl(BSTR name, VARIANT_BOOL traverseUp, IKvDecl** result) override;
    HRESULT FindDeclNoCase(BSTR name, VARIANT_BOOL traverseUp, IKvDecl** result) override;
    HRESULT FindVariableByAddress(ULONG_PTR address, VARIANT_BOOL traverseUp, IKvVariable** result) override;

private:
    // Most blocks have none of these.
    struct Details {
        NameIndex<CKvDecl> declsByName;
        NumberIndex<CKvVariable> variablesByAddress;
        Sequence<CKvScope*> children;
        Variant* context = nullptr;
    };
    Details& details();
    HRESULT giveDecl(const Name& name, bool outwards, IKvDecl** result) const;

    Details* details_ = nullptr;
};
inline CKvScope* own(IKvScope* scope) { return static_cast<CKvScope*>(scope); }

}
