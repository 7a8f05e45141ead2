#pragma once
// Declarations: where an item is declared or defined, and the comment that stood there.

#include "modra/parts/list.h"
#include "modra/parts/position.h"
#include "modra/scopes/private_names.h"

namespace modra {

class CKvScope;
class CKvTypeRoot;
class KeptValue;
class SrcItem;

class CKvFunctionArgumentDecl final : public Part<IKvFunctionArgumentDecl> {
public:
    CKvFunctionArgumentDecl(Owner& owner, Text name, CKvTypeRoot* type, KeptValue* defaultValue, Text comment)
        : Part(owner), name(name), type(type), defaultValue(defaultValue), comment(comment) {}

    const Text name;
    CKvTypeRoot* const type;
    KeptValue* const defaultValue;
    const Text comment;

    HRESULT get_Name(BSTR* result) override;
    HRESULT get_Type(IKvType** result) override;
    HRESULT get_DefaultValue(IKvValue** result) override;
    HRESULT get_Comment(BSTR* result) override;
};

// Only the declaration of a function, a CKvFunctionDecl, owns up to IKvFunctionDecl.
class CKvDecl : public Part<IKvFunctionDecl> {
public:
    CKvDecl(Owner& owner, EKvDecl kind, EKvLang language, SrcItem& item, const Place& place, Text comment)
        : Part(owner), kind(kind), language(language), item(item), position(owner, place), comment(comment) {}

    const EKvDecl kind;
    const EKvLang language;
    SrcItem& item;
    Position position;
    Text comment;

    HRESULT QueryInterface(const GUID& iid, void** object) override;
    HRESULT get_Kind(EKvDecl* result) override;
    HRESULT get_Language(EKvLang* result) override;
    HRESULT get_SrcItem(IKvSrcItem** result) override;
    HRESULT get_SrcPos(IKvSrcPos** result) override;
    HRESULT get_Comment(BSTR* result) override;
    HRESULT put_Comment(BSTR text) override;
    HRESULT get_ArgumentDeclList(IKvFunctionArgumentDeclList**) override { return com::fail(E_NOTIMPL); }
    HRESULT AddArgumentDecl(BSTR, IKvType*, IKvValue*, BSTR, IKvFunctionArgumentDecl**) override {
        return com::fail(E_NOTIMPL);
    }
};
inline CKvDecl* own(IKvDecl* decl) { return static_cast<CKvDecl*>(decl); }

class CKvFunctionDecl final : public CKvDecl {
public:
    using CKvDecl::CKvDecl;

    List<IKvFunctionArgumentDeclList, CKvFunctionArgumentDecl> arguments{owner()};

    HRESULT get_ArgumentDeclList(IKvFunctionArgumentDeclList** result) override;
    HRESULT AddArgumentDecl(BSTR name, IKvType* type, IKvValue* defaultValue, BSTR comment,
                            IKvFunctionArgumentDecl** result) override;
};

class CKvDeclMgr final : public Part<IKvDeclMgr> {
public:
    explicit CKvDeclMgr(Owner& owner) : Part(owner) {}

    List<IKvDeclList, CKvDecl> list{owner()};
    PrivateNames privateNames; // filled by loading

    // Enters the declaration into this list, the item's and the scope's.
    CKvDecl& create(EKvDecl kind, EKvLang language, SrcItem& item, CKvScope* scope, const Place& place = {},
                    TextView comment = {});
    void cloneDecls(SrcItem& target, const SrcItem& source);

    HRESULT Clear() override;
    HRESULT get_DeclList(IKvDeclList** result) override;
    HRESULT CreateDecl(EKvDecl kind, EKvLang language, IKvSrcItem* item, IKvScope* scope, BSTR path, LONG line,
                       LONG col, BSTR comment, IKvDecl** result) override;
    HRESULT CloneDeclList(IKvSrcItem* target, IKvSrcItem* source) override;
    HRESULT FindDeclByAddress(BSTR name, ULONG_PTR address, VARIANT_BOOL isCaseSensitive, IKvDecl** result) override;
    HRESULT FindDeclBySrcPos(BSTR name, BSTR path, LONG line, LONG col, IKvDecl** result) override;
};

}
