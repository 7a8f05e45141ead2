#include "modra/types/type.h"

#include "modra/codegen/generator.h"
#include "modra/module/module.h"
#include "modra/types/type_manager.h"

namespace modra {

namespace {

constexpr struct {
    TextView signature;
    uint32_t size;
    int64_t lowest = 0, highest = -1;
} simpleTypes[EKvType__CountSimple] = {
    {u"v", 0},
    {u"b", 1, 0, 1},
    {u"i1", 1, INT8_MIN, INT8_MAX},
    {u"u1", 1, 0, UINT8_MAX},
    {u"i2", 2, INT16_MIN, INT16_MAX},
    {u"u2", 2, 0, UINT16_MAX},
    {u"i4", 4, INT32_MIN, INT32_MAX},
    {u"u4", 4, 0, UINT32_MAX},
    {u"f4", 4},
};

// One step of `modify`, or null at the end. A flag that holds for one step is used up.
CKvTypeRoot* stepFrom(CKvTypeRoot& type, LONG& flags, CKvTypeMgr& manager) {
    const auto follow = [&](LONG once, LONG always) -> CKvTypeRoot* {
        if (!(flags & (once | always))) return nullptr;
        flags &= ~once;
        return &type.as<CKvPointerType>()->base;
    };
    switch (type.kind) {
    case EKvType_Pointer: return follow(EKvModifyType_Indirect, EKvModifyType_FullIndirect);
    case EKvType_Reference: return follow(EKvModifyType_Dereference, EKvModifyType_FullDereference);
    case EKvType_Array:
        if (!(flags & EKvModifyType_ArrayToPointer)) return nullptr;
        return &manager.pointerType(EKvType_Pointer, type.as<CKvArrayType>()->base);
    case EKvType_BitField: return flags & EKvModifyType_BitFieldToInt ? &type.as<CKvBitFieldType>()->base : nullptr;
    case EKvType_Enum: return flags & EKvModifyType_EnumToInt ? type.as<CKvEnumType>()->base : nullptr;
    case EKvType_Property:
        return flags & EKvModifyType_GetProperty ? &type.as<CKvPropertyType>()->valueType() : nullptr;
    default: return nullptr;
    }
}

}

uint32_t GetSimpleTypeSize(EKvType kind) { return isSimple(kind) ? simpleTypes[kind].size : 0; }

bool holds(EKvType kind, int64_t number) {
    return isSimple(kind) && number >= simpleTypes[kind].lowest && number <= simpleTypes[kind].highest;
}

bool isSimpleSignature(TextView signature) {
    return std::ranges::any_of(simpleTypes, [&](const auto& type) { return type.signature == signature; });
}

CKvSimpleType::CKvSimpleType(Owner& owner, CKvTypeMgr* manager, EKvType kind) : IKvTypeImplT(owner, manager, kind) {
    size = simpleTypes[kind].size;
    signature_ = owner.text(simpleTypes[kind].signature);
}

CKvTypeRoot* own(IKvType* type) {
    if (!type) return nullptr;
    EKvType kind;
    type->get_Type(&kind);
    switch (kind) {
    case EKvType_String: return static_cast<CKvStringType*>(type);
    case EKvType_Pointer:
    case EKvType_Reference: return static_cast<CKvPointerType*>(type);
    case EKvType_Array:
    case EKvType_ArrayB: return static_cast<CKvArrayType*>(type);
    case EKvType_BitField: return static_cast<CKvBitFieldType*>(type);
    case EKvType_Enum:
    case EKvType_EnumH: return static_cast<CKvEnumType*>(type);
    case EKvType_Struct:
    case EKvType_Union:
    case EKvType_StructB: return static_cast<CKvStructType*>(type);
    case EKvType_Function: return static_cast<CKvFunctionType*>(type);
    case EKvType_Property: return static_cast<CKvPropertyType*>(type);
    default: return static_cast<CKvSimpleType*>(type);
    }
}

Text CKvTypeRoot::signature() const { return manager ? signature_ : as<CKvFunctionType>()->draftSignature(); }

int CKvTypeRoot::compare(const CKvTypeRoot& other) const {
    if (this == &other) return 0;
    const auto order = [](const auto& a, const auto& b) { return a == b ? 0 : a < b ? -1 : 1; };
    const TextView mine = signature(), others = other.signature();
    if (!mine.empty() || !others.empty()) return order(mine, others);
    if (kind != other.kind) return order(kind, other.kind);
    if (auto* named = as<CKvNamedTypeRoot>()) return order(named->identity, other.as<CKvNamedTypeRoot>()->identity);
    return as<CKvDerivedTypeRoot>()->shape().compare(other.as<CKvDerivedTypeRoot>()->shape());
}

CKvTypeRoot& CKvTypeRoot::modify(LONG flags) {
    CKvTypeMgr& maker = manager ? *manager : as<CKvFunctionType>()->home();
    CKvTypeRoot* type = this;
    while (CKvTypeRoot* next = stepFrom(*type, flags, maker))
        type = next;
    if (flags & EKvModifyType_Address) type = &maker.pointerType(EKvType_Pointer, *type);
    if (flags & EKvModifyType_Reference && type->kind != EKvType_Reference)
        type = &maker.pointerType(EKvType_Reference, *type);
    return *type;
}

uint32_t CKvTypeRoot::alignFactor() const {
    if (auto* array = as<CKvArrayType>()) return array->base.alignFactor();
    if (auto* structure = as<CKvStructType>()) return structure->alignment;
    return kind == EKvType_String ? 1 : size;
}

bool CKvTypeRoot::isIncomplete() const { return as<CKvNamedTypeRoot>() && !as<CKvNamedTypeRoot>()->isComplete; }

bool CKvTypeRoot::hasConstructor() const {
    if (kind == EKvType_ArrayB || kind == EKvType_StructB) return true;
    if (kind == EKvType_Array) return as<CKvArrayType>()->base.hasConstructor();
    if (auto* structure = as<CKvStructType>()) return structure->needsConstruction;
    return kind == EKvType_String;
}

bool CKvTypeRoot::isHeaderInit() const {
    if (kind == EKvType_ArrayB || kind == EKvType_StructB) return true;
    if (auto* array = as<CKvArrayType>()) return array->base.isHeaderInit();
    if (auto* structure = as<CKvStructType>()) return kind != EKvType_Union && structure->holdsHeader;
    return kind == EKvType_String;
}

bool CKvTypeRoot::isInteger() const {
    return (kind >= EKvType_Bool && kind <= EKvType_UInt32) || kind == EKvType_BitField || kind == EKvType_Enum;
}

const CKvTypeRoot& CKvTypeRoot::underlyingInteger() const {
    if (kind == EKvType_BitField) return as<CKvBitFieldType>()->base.underlyingInteger();
    return kind == EKvType_Enum ? *as<CKvEnumType>()->base : *this;
}

bool CKvTypeRoot::isSigned() const { return holds(underlyingInteger().kind, -1); }

bool CKvTypeRoot::isRegCompatible() const {
    const EKvType stored = underlyingInteger().kind;
    return stored >= EKvType_Bool && stored <= EKvType_UInt16;
}

bool CKvTypeRoot::isAutoSizeArray() const { return kind == EKvType_Array && as<CKvArrayType>()->elementCount == 0; }

bool CKvTypeRoot::isCharArray() const { return kind == EKvType_Array && as<CKvArrayType>()->base.kind == EKvType_Int8; }

bool CKvTypeRoot::isCharPointer() const {
    return kind == EKvType_Pointer && as<CKvPointerType>()->base.kind == EKvType_Int8;
}

HRESULT CKvTypeRoot::giveSignature(BSTR* result) const {
    return com::guard([&] { return returnText(signature().view(), result); });
}

HRESULT CKvTypeRoot::giveSignature(void** result) const {
    return com::guard([&] { return giveUnits(signature(), result); });
}

HRESULT CKvTypeRoot::giveOrder(IKvType* other, LONG* result) const {
    return com::guard([&] { return returnValue(compare(required(own(other))), result); });
}

HRESULT CKvTypeRoot::giveClone(IKvTypeMgr* target, IKvType** result) {
    return com::guard([&] { return giveIfWanted(&required(own(target)).clone(*this), result); });
}

HRESULT CKvTypeRoot::giveModified(LONG flags, IKvType** result) {
    return com::guard([&] { return give(&modify(flags), result); });
}

HRESULT CKvTypeRoot::construct(IKvVariable* variable, IKvCodeGenMgr* generator) {
    return com::guard([&] {
        if (!isHeaderInit()) return;
        CKvCodeGenMgr& builder = required(own(generator));
        builder.construct(required(builder.owner().link(own(variable))), *builder.module().keep(this));
    });
}

}
