#pragma once
// Makes and finds a module's types. Even a filled module gets new ones, from whatever thread: `Modify` of an imported
// type makes its pointer type here. So every public method takes the lock, and none takes another manager's.

#include "modra/types/derived_types.h"
#include "modra/types/named_types.h"

#include <mutex>
#include <vector>

namespace modra {

class CKvTypeMgr final : public Part<IKvTypeMgr> {
public:
    explicit CKvTypeMgr(Owner& owner);

    // The types that these are given may be any module's: they are registered first.
    CKvTypeRoot& simple(EKvType kind) const { return *simple_[kind]; }
    CKvStringType& stringType(size_t maxLength);
    CKvPointerType& pointerType(EKvType kind, CKvTypeRoot& base);
    CKvArrayType& arrayType(EKvType kind, CKvTypeRoot& base, uint32_t elementCount);
    CKvArrayType& literalType(uint32_t length, bool isUnsigned); // with room for a zero at the end
    CKvBitFieldType& bitFieldType(CKvTypeRoot& base, uint32_t bitOffset, uint32_t bitCount);
    CKvFunctionType& functionType(EKvCallConv convention, CKvTypeRoot& returnType,
                                  std::span<CKvTypeRoot* const> arguments = {});
    CKvPropertyType& propertyType(CKvFunctionType* getter, CKvFunctionType* setter);
    CKvPropertyType& simplePropertyType(CKvTypeRoot& valueType, bool isReadOnly);

    // Finds the type by its tag, or creates it.
    CKvNamedTypeRoot& namedType(EKvType kind, TextView name, TextView tag);
    // Always a new one, which its tag doesn't find.
    CKvNamedTypeRoot& createNamedType(EKvType kind, TextView name, TextView tag);
    TypeItem& createItem(TextView name, CKvTypeRoot* type);

    // This manager's type for anybody's. A copy points to nothing outside this module.
    CKvTypeRoot& registerType(CKvTypeRoot& type);
    // A new object that is in no list; a structure comes without its members.
    CKvTypeRoot& clone(CKvTypeRoot& type);

    std::vector<CKvTypeRoot*> listedTypes() const;
    void import(CKvTypeRoot& type);
    void exportTo(CKvTypeMgr& target) const;
    // The simple types stay.
    void clear();

    // For loading: a type that is made by `create` is listed, and found from then on, through `enterLoaded`.
    CKvDerivedTypeRoot& create(const Shape& shape);
    CKvNamedTypeRoot& create(EKvType kind, TextView name, TextView tag);
    void enterLoaded(CKvTypeRoot& type);

    HRESULT Clear() override;
    HRESULT get_TypeItemList(IKvSrcItemList** result) override;
    HRESULT CreateTypeItem(BSTR name, IKvType* type, IKvSrcItem** result) override;
    HRESULT get_TypeList(IKvTypeList** result) override;
    HRESULT ImportType(IKvType* type) override;
    HRESULT RegisterType(IKvType* type, IKvType** result) override;
    HRESULT GetSimpleType(EKvType kind, IKvType** result) override;
    HRESULT GetNamedType(EKvType kind, BSTR name, BSTR tag, IKvNamedType** result) override;
    HRESULT CreateNamedType(EKvType kind, BSTR name, BSTR tag, IKvNamedType** result) override;
    HRESULT GetStringType(ULONG_PTR maxLength, IKvStringType** result) override;
    HRESULT GetPointerType(EKvType kind, IKvType* base, IKvPointerType** result) override;
    HRESULT GetArrayType(EKvType kind, IKvType* base, ULONG_PTR elementCount, IKvArrayType** result) override;
    HRESULT GetLiteralType(ULONG_PTR length, VARIANT_BOOL isUnsigned, IKvArrayType** result) override;
    HRESULT GetBitFieldType(IKvType* base, ULONG_PTR bitOffset, ULONG_PTR bitCount, IKvBitFieldType** result) override;
    HRESULT GetPropertyType(IKvFunctionType* getter, IKvFunctionType* setter, IKvPropertyType** result) override;
    HRESULT GetSimplePropertyType(IKvType* type, VARIANT_BOOL isReadOnly, IKvPropertyType** result) override;
    HRESULT CreateFunctionType(IKvFunctionType** result) override;

private:
    using Lock = std::lock_guard<std::recursive_mutex>;
    class Copier;

    // A list that clients read under the manager's lock.
    template <class Face, class Item, class T> class LockedList final : public List<Face, T> {
        using Base = List<Face, T>;

    public:
        explicit LockedList(CKvTypeMgr& manager) : Base(manager.owner()), mutex_(manager.mutex_) {}

        HRESULT get_Count(ULONG_PTR* count) override { return void(Lock(mutex_)), Base::get_Count(count); }
        HRESULT get_IsEmpty(VARIANT_BOOL* isEmpty) override { return void(Lock(mutex_)), Base::get_IsEmpty(isEmpty); }
        HRESULT get_Item(ULONG_PTR index, Item** item) override {
            return void(Lock(mutex_)), Base::get_Item(index, item);
        }
        HRESULT get_Head(Item** item) override { return void(Lock(mutex_)), Base::get_Head(item); }
        HRESULT get_Tail(Item** item) override { return void(Lock(mutex_)), Base::get_Tail(item); }

    private:
        std::recursive_mutex& mutex_;
    };

    template <class T> T& derive(const Shape& shape);
    CKvDerivedTypeRoot* find(const Shape& shape) const;
    void enter(CKvDerivedTypeRoot& type);
    void enter(CKvNamedTypeRoot& type);
    // Of two types with one signature the first is found; they must agree in kind and size.
    void RegisterSignature(CKvNamedTypeRoot& type);

    mutable std::recursive_mutex mutex_;
    CKvSimpleType* simple_[EKvType__CountSimple];
    LockedList<IKvTypeList, IKvType, CKvTypeRoot> types_{*this};
    LockedList<IKvSrcItemList, IKvSrcItem, TypeItem> items_{*this};
    HashChains<CKvDerivedTypeRoot*> byShape_;
    NameIndex<CKvNamedTypeRoot> bySignature_;
    NumberIndex<CKvNamedTypeRoot> byIdentity_;
};
inline CKvTypeMgr* own(IKvTypeMgr* manager) { return static_cast<CKvTypeMgr*>(manager); }

}
