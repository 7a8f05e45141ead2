#pragma once
// Source items: whatever a module declares by name.

#include "modra/parts/list.h"
#include "modra/scopes/declaration.h"

#include <atomic>

namespace modra {

class CKvTypeRoot;

// What items of all kinds have. An item's class is this and a part: see IKvSrcItemImpl.
class SrcItem {
public:
    const EKvSrcItem kind;

private:
    std::atomic<EKvSrcItemUsage> usage_{EKvSrcItemUsage_None}; // the super-module marks items that others are reading

public:
    CKvModule* declaringModule; // null for a label; for a link function, that of the function it stands for
    SrcItem* parent = nullptr;
    Text name;
    CKvTypeRoot* type;
    CKvDecl* definition = nullptr;
    List<IKvDeclList, CKvDecl> decls;

    Owner& owner() const { return decls.owner(); }
    IKvSrcItem* face();
    // item->as<CKvFunction>(): null when it is of another kind.
    template <class T> T* as() { return kind == T::itemKind ? static_cast<T*>(this) : nullptr; }
    template <class T> const T* as() const { return kind == T::itemKind ? static_cast<const T*>(this) : nullptr; }

    EKvSrcItemUsage usage() const { return usage_.load(std::memory_order_relaxed); }
    void setUsage(EKvSrcItemUsage usage) { usage_.store(usage, std::memory_order_relaxed); }
    std::u16string fullName() const; // "ser.baudrate.get"
    CKvDecl* primaryDecl() const { return definition ? definition : decls.first(); }
    // An imported item stays as it is: others may be reading it, and it may outlive the declaration.
    void addDecl(CKvDecl& decl);
    // Nor does it get a parent here. E_INVALIDARG when the item would enclose itself.
    void setParent(SrcItem* newParent);

protected:
    SrcItem(Owner& owner, EKvSrcItem kind, Text name, CKvTypeRoot* type);
    ~SrcItem() = default;

    HRESULT giveModule(IKvModule** result) const;
    HRESULT giveFullName(BSTR* result) const;
    HRESULT giveType(IKvType** result) const;
    HRESULT takeParent(IKvSrcItem* argument);
    HRESULT takeName(BSTR argument);
    HRESULT takeType(IKvType* argument);
    HRESULT takeDecl(IKvDecl* argument);
};

SrcItem* own(IKvSrcItem* item);

// class CKvLabel final : public IKvSrcItemImpl<IKvLabel, EKvSrcItem_Label> { ... };
template <class Face, EKvSrcItem Kind> class IKvSrcItemImpl : public Part<Face>, public SrcItem {
public:
    static constexpr EKvSrcItem itemKind = Kind;
    using Part<Face>::owner;

    HRESULT get_Kind(EKvSrcItem* result) final { return returnValue(Kind, result); }
    HRESULT get_Module(IKvModule** result) final { return giveModule(result); }
    HRESULT get_Parent(IKvSrcItem** result) final { return give(parent, result); }
    HRESULT put_Parent(IKvSrcItem* argument) final { return takeParent(argument); }
    HRESULT get_Name(BSTR* result) final { return returnText(name.view(), result); }
    HRESULT put_Name(BSTR argument) final { return takeName(argument); }
    HRESULT get__Name(void** result) final { return giveUnits(name, result); }
    HRESULT get_FullName(BSTR* result) final { return giveFullName(result); }
    HRESULT get_Type(IKvType** result) final { return giveType(result); }
    HRESULT put_Type(IKvType* argument) final { return takeType(argument); }
    HRESULT get_Definition(IKvDecl** result) final { return give(definition, result); }
    HRESULT get_PrimaryDecl(IKvDecl** result) final { return give(primaryDecl(), result); }
    HRESULT get_DeclList(IKvDeclList** result) final { return give(&decls, result); }
    HRESULT AddDecl(IKvDecl* argument) final { return takeDecl(argument); }
    HRESULT get_Usage(EKvSrcItemUsage* result) final { return returnValue(usage(), result); }
    HRESULT put_Usage(EKvSrcItemUsage argument) final { return setUsage(argument), S_OK; }

protected:
    IKvSrcItemImpl(Owner& owner, Text name, CKvTypeRoot* type) : Part<Face>(owner), SrcItem(owner, Kind, name, type) {}
    ~IKvSrcItemImpl() = default;
};

// The items without an interface of their own: the names of types, and the members of structures.
template <EKvSrcItem Kind> class CKvSimpleSrcItemT final : public IKvSrcItemImpl<IKvSrcItem, Kind> {
public:
    CKvSimpleSrcItemT(Owner& owner, Text name, CKvTypeRoot* type)
        : IKvSrcItemImpl<IKvSrcItem, Kind>(owner, name, type) {}
};
using TypeItem = CKvSimpleSrcItemT<EKvSrcItem_Type>;
using StructMemberItem = CKvSimpleSrcItemT<EKvSrcItem_StructMember>;

}
