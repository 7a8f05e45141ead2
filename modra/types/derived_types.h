#pragma once
// The types that are made of other types and of numbers.

#include "modra/items/addresses.h"
#include "modra/types/type.h"

#include <span>

namespace modra {

// The longest chain of types that are derived from each other.
constexpr uint32_t deepestNesting = 256;
// What stands before the characters of a string, and before the elements of BASIC's array.
constexpr uint32_t headerSize = 2;

// What a derived type is made of. A manager has one type of each shape.
struct Shape {
    EKvType kind;
    CKvTypeRoot* base = nullptr; // also a function's result, and a property's getter
    uint32_t count = 0;          // of characters, elements or bits
    uint32_t bitOffset = 0;
    EKvCallConv convention = EKvCallConv_Pcall;
    std::span<CKvTypeRoot* const> operands = {}; // a function's arguments, or a property's setter

    bool operator==(const Shape& other) const;
    uint32_t hash() const;
    // Of types that have no signature.
    int compare(const Shape& other) const;
};

class CKvDerivedTypeRoot : public CKvTypeRoot {
public:
    static constexpr bool covers(EKvType kind) {
        return !isSimple(kind) && (kind < EKvType_Enum || kind > EKvType_StructB);
    }

    Shape shape() const;

protected:
    // Fails when the type would be nested too deeply.
    CKvDerivedTypeRoot(IKvType& face, Owner& owner, CKvTypeMgr* manager, const Shape& shape);
    ~CKvDerivedTypeRoot() = default;

private:
    uint32_t depth_;
};

template <class Face> using IKvDerivedTypeImplT = IKvTypeImplT<Face, CKvDerivedTypeRoot>;

class CKvStringType final : public IKvDerivedTypeImplT<IKvStringType> {
public:
    static constexpr bool covers(EKvType kind) { return kind == EKvType_String; }
    static constexpr uint32_t longest = 255;
    CKvStringType(Owner& owner, CKvTypeMgr* manager, const Shape& shape);

    const uint32_t maxLength;

    HRESULT get_MaxLength(ULONG_PTR* result) override { return returnValue(maxLength, result); }
};

class CKvPointerType final : public IKvDerivedTypeImplT<IKvPointerType> {
public:
    static constexpr bool covers(EKvType kind) { return kind == EKvType_Pointer || kind == EKvType_Reference; }
    CKvPointerType(Owner& owner, CKvTypeMgr* manager, const Shape& shape);

    CKvTypeRoot& base;

    HRESULT get_BaseType(IKvType** result) override { return give(&base, result); }
};

class CKvArrayType final : public IKvDerivedTypeImplT<IKvArrayType> {
public:
    static constexpr bool covers(EKvType kind) { return kind == EKvType_Array || kind == EKvType_ArrayB; }
    CKvArrayType(Owner& owner, CKvTypeMgr* manager, const Shape& shape);

    CKvTypeRoot& base;
    const uint32_t elementCount;
    FixupList fixups; // where code names its run-time record

    uint32_t offsetOf(uint32_t index) const;

    HRESULT get_BaseType(IKvType** result) override { return give(&base, result); }
    HRESULT get_ElementCount(ULONG_PTR* result) override { return returnValue(elementCount, result); }
};

class CKvBitFieldType final : public IKvDerivedTypeImplT<IKvBitFieldType> {
public:
    static constexpr bool covers(EKvType kind) { return kind == EKvType_BitField; }
    CKvBitFieldType(Owner& owner, CKvTypeMgr* manager, const Shape& shape);

    CKvTypeRoot& base;
    const uint32_t bitOffset;
    const uint32_t bitCount;

    HRESULT get_BaseType(IKvType** result) override { return give(&base, result); }
    HRESULT get_BitOffset(ULONG_PTR* result) override { return returnValue(bitOffset, result); }
    HRESULT get_BitCount(ULONG_PTR* result) override { return returnValue(bitCount, result); }
};

class CKvFunctionType final : public IKvDerivedTypeImplT<IKvFunctionType> {
public:
    static constexpr bool covers(EKvType kind) { return kind == EKvType_Function; }
    CKvFunctionType(Owner& owner, CKvTypeMgr* manager, const Shape& shape);
    // One for a client to fill and register. It counts for itself, and holds the types that it is given.
    static Ref<IKvFunctionType> createDraft(CKvTypeMgr& home);

    EKvCallConv convention;
    CKvTypeRoot* returnType; // never null
    List<IKvTypeList, CKvTypeRoot> arguments{owner()};

    // The arguments, and the reference to the result.
    uint32_t stackFrameSize() const;
    // The manager, or the one that made the draft.
    CKvTypeMgr& home() const;
    Text draftSignature() const;

    HRESULT get_Convention(EKvCallConv* result) override { return returnValue(convention, result); }
    HRESULT put_Convention(EKvCallConv argument) override { return convention = argument, S_OK; }
    HRESULT get_ReturnType(IKvType** result) override { return give(returnType, result); }
    HRESULT put_ReturnType(IKvType* type) override;
    HRESULT get_StackFrameSize(ULONG_PTR* result) override { return returnValue(stackFrameSize(), result); }
    HRESULT get_ArgumentTypeList(IKvTypeList** result) override { return give(&arguments, result); }
    HRESULT AddArgumentType(IKvType* type) override;

private:
    CKvTypeRoot* keep(IKvType* type);
};
inline CKvFunctionType* own(IKvFunctionType* type) { return static_cast<CKvFunctionType*>(type); }

class CKvPropertyType final : public IKvDerivedTypeImplT<IKvPropertyType> {
public:
    static constexpr bool covers(EKvType kind) { return kind == EKvType_Property; }
    CKvPropertyType(Owner& owner, CKvTypeMgr* manager, const Shape& shape);

    CKvFunctionType* getter() const { return static_cast<CKvFunctionType*>(getter_); } // either may be null
    CKvFunctionType* setter() const { return static_cast<CKvFunctionType*>(setter_); }
    CKvTypeRoot& valueType() const;

    HRESULT get_GetterType(IKvFunctionType** result) override { return give(getter(), result); }
    HRESULT get_SetterType(IKvFunctionType** result) override { return give(setter(), result); }
    HRESULT get_ValueType(IKvType** result) override { return give(&valueType(), result); }

private:
    friend CKvDerivedTypeRoot;

    CKvTypeRoot* const getter_;
    CKvTypeRoot* const setter_;
};

}
