#pragma once
// What all types have. A type's class is CKvTypeRoot and a part: see IKvTypeImplT.

#include "interfaces/modra.h"
#include "modra/parts/part.h"

namespace modra {

class CKvTypeMgr;

// 0 for Void, and for a kind that is not simple.
uint32_t GetSimpleTypeSize(EKvType kind);
constexpr bool isSimple(EKvType kind) { return kind >= EKvType_Void && kind < EKvType__CountSimple; }
// Whether an object file has a record for such a type.
constexpr bool hasRecord(EKvType kind) {
    return kind >= EKvType_Pointer && kind <= EKvType_StructB && kind != EKvType_BitField;
}
// Whether a simple integer type can hold the number.
bool holds(EKvType kind, int64_t number);

class CKvTypeRoot {
public:
    const EKvType kind;
    uint32_t size = 0;
    CKvTypeMgr* const manager; // null for a function type that is not registered yet

    IKvType* face() const { return &face_; }
    Owner& owner() const { return owner_; }
    // type->as<CKvArrayType>(): null when it is of another class.
    template <class T> T* as() { return T::covers(kind) ? static_cast<T*>(this) : nullptr; }
    template <class T> const T* as() const { return T::covers(kind) ? static_cast<const T*>(this) : nullptr; }

    // "?Pi1". A type that is unnamed or private has none, and neither has what is derived from it.
    Text signature() const;
    // By signatures. Without one, a type is equal only to itself and its copies.
    int compare(const CKvTypeRoot& other) const;
    CKvTypeRoot& modify(LONG flags); // EKvModifyType

    uint32_t alignFactor() const;
    bool isIncomplete() const;
    bool hasConstructor() const;
    bool isInteger() const;
    bool isSigned() const;
    bool isNumeric() const { return isInteger() || kind == EKvType_Float; }
    bool isAutoSizeArray() const;
    bool isCharArray() const;
    bool isCharPointer() const;
    bool isRegCompatible() const;
    bool isHeaderInit() const; // a string, BASIC array or BASIC structure, or what holds one outside a union

protected:
    CKvTypeRoot(IKvType& face, Owner& owner, CKvTypeMgr* manager, EKvType kind)
        : kind(kind), manager(manager), face_(face), owner_(owner) {}
    ~CKvTypeRoot() = default;

    HRESULT giveSignature(BSTR* result) const;
    HRESULT giveSignature(void** result) const;
    HRESULT giveOrder(IKvType* other, LONG* result) const;
    HRESULT giveClone(IKvTypeMgr* target, IKvType** result);
    HRESULT giveModified(LONG flags, IKvType** result);
    HRESULT construct(IKvVariable* variable, IKvCodeGenMgr* generator);

    Text signature_;

private:
    const CKvTypeRoot& underlyingInteger() const;

    IKvType& face_;
    Owner& owner_;
};

CKvTypeRoot* own(IKvType* type);

template <class Face, class Root = CKvTypeRoot> class IKvTypeImplT : public Part<Face>, public Root {
public:
    using Part<Face>::owner;

    HRESULT get_Type(EKvType* result) final { return returnValue(this->kind, result); }
    HRESULT get_Size(ULONG_PTR* result) final { return returnValue(this->size, result); }
    HRESULT put_Size(ULONG_PTR argument) final { return this->size = uint32_t(argument), S_OK; }
    HRESULT get_AlignFactor(ULONG_PTR* result) final { return returnValue(this->alignFactor(), result); }
    HRESULT put_AlignFactor(ULONG_PTR) override { return com::fail(E_NOTIMPL); }
    HRESULT get_IsIncomplete(VARIANT_BOOL* result) final { return answer(this->isIncomplete(), result); }
    HRESULT get_HasConstructor(VARIANT_BOOL* result) final { return answer(this->hasConstructor(), result); }
    HRESULT get_Signature(BSTR* result) final { return this->giveSignature(result); }
    HRESULT get__Signature(void** result) final { return this->giveSignature(result); }
    HRESULT Compare(IKvType* other, LONG* result) final { return this->giveOrder(other, result); }
    HRESULT Clone(IKvTypeMgr* target, IKvType** result) final { return this->giveClone(target, result); }
    HRESULT Modify(LONG flags, IKvType** result) final { return this->giveModified(flags, result); }
    HRESULT ConstructVariable(IKvVariable* variable, IKvCodeGenMgr* generator) final {
        return this->construct(variable, generator);
    }
    HRESULT get_IsIntegerType(VARIANT_BOOL* result) final { return answer(this->isInteger(), result); }
    HRESULT get_IsSignedType(VARIANT_BOOL* result) final { return answer(this->isSigned(), result); }
    HRESULT get_IsNumericType(VARIANT_BOOL* result) final { return answer(this->isNumeric(), result); }
    HRESULT get_IsAutoSizeArrayType(VARIANT_BOOL* result) final { return answer(this->isAutoSizeArray(), result); }
    HRESULT get_IsCharArrayType(VARIANT_BOOL* result) final { return answer(this->isCharArray(), result); }
    HRESULT get_IsCharPointerType(VARIANT_BOOL* result) final { return answer(this->isCharPointer(), result); }
    HRESULT get_IsRegCompatibleType(VARIANT_BOOL* result) final { return answer(this->isRegCompatible(), result); }
    HRESULT get_IsHeaderInitType(VARIANT_BOOL* result) final { return answer(this->isHeaderInit(), result); }

protected:
    template <class... Arguments>
    explicit IKvTypeImplT(Owner& owner, Arguments&&... arguments)
        : Part<Face>(owner), Root(*this, owner, std::forward<Arguments>(arguments)...) {}
    ~IKvTypeImplT() = default;

private:
    static HRESULT answer(bool is, VARIANT_BOOL* result) { return returnValue(variantBool(is), result); }
};

class CKvSimpleType final : public IKvTypeImplT<IKvType> {
public:
    static constexpr bool covers(EKvType kind) { return isSimple(kind); }
    CKvSimpleType(Owner& owner, CKvTypeMgr* manager, EKvType kind);
};

bool isSimpleSignature(TextView signature);

}
