#include "modra/types/type_manager.h"

#include "common/model/methods.h"
#include "modra/module/module.h"

namespace modra {

namespace {

template <class Class> void requireKindOf(EKvType kind) {
    if (!Class::covers(kind)) throw com::ComError(E_INVALIDARG);
}

HRESULT giveNamed(CKvNamedTypeRoot& type, IKvNamedType** result) {
    return giveIfWanted(static_cast<IKvNamedType*>(type.face()), result);
}

}

CKvTypeMgr::CKvTypeMgr(Owner& owner) : Part(owner) {
    for (LONG kind = 0; kind < EKvType__CountSimple; ++kind)
        types_.add(simple_[kind] = &owner.make<CKvSimpleType>(this, EKvType(kind)));
}

void CKvTypeMgr::clear() {
    const Lock lock(mutex_);
    items_.clear();
    types_.clear();
    byShape_.clear();
    bySignature_.clear();
    byIdentity_.clear();
    for (CKvSimpleType* type : simple_)
        types_.add(type);
}

CKvStringType& CKvTypeMgr::stringType(size_t maxLength) {
    return derive<CKvStringType>(
        {EKvType_String, nullptr, uint32_t(std::min<size_t>(maxLength, CKvStringType::longest))});
}

CKvPointerType& CKvTypeMgr::pointerType(EKvType kind, CKvTypeRoot& base) {
    return derive<CKvPointerType>({kind, &registerType(base)});
}

CKvArrayType& CKvTypeMgr::arrayType(EKvType kind, CKvTypeRoot& base, uint32_t elementCount) {
    return derive<CKvArrayType>({kind, &registerType(base), elementCount});
}

CKvArrayType& CKvTypeMgr::literalType(uint32_t length, bool isUnsigned) {
    return arrayType(EKvType_Array, simple(isUnsigned ? EKvType_UInt8 : EKvType_Int8), length + 1);
}

CKvBitFieldType& CKvTypeMgr::bitFieldType(CKvTypeRoot& base, uint32_t bitOffset, uint32_t bitCount) {
    return derive<CKvBitFieldType>({EKvType_BitField, &registerType(base), bitCount, bitOffset});
}

CKvFunctionType& CKvTypeMgr::functionType(EKvCallConv convention, CKvTypeRoot& returnType,
                                          std::span<CKvTypeRoot* const> arguments) {
    CKvTypeRoot& base = registerType(returnType);
    std::vector<CKvTypeRoot*> operands;
    for (CKvTypeRoot* argument : arguments)
        operands.push_back(&registerType(*argument));
    return derive<CKvFunctionType>(
        {.kind = EKvType_Function, .base = &base, .convention = convention, .operands = operands});
}

CKvPropertyType& CKvTypeMgr::propertyType(CKvFunctionType* getter, CKvFunctionType* setter) {
    CKvTypeRoot* const ownGetter = getter ? &registerType(*getter) : nullptr;
    CKvTypeRoot* const ownSetter = setter ? &registerType(*setter) : nullptr;
    return derive<CKvPropertyType>(
        {.kind = EKvType_Property, .base = ownGetter, .operands = {&ownSetter, setter ? 1u : 0u}});
}

CKvPropertyType& CKvTypeMgr::simplePropertyType(CKvTypeRoot& valueType, bool isReadOnly) {
    CKvTypeRoot* const value[] = {&valueType};
    CKvFunctionType& getter = functionType(EKvCallConv_Syscall, valueType);
    return propertyType(&getter,
                        isReadOnly ? nullptr : &functionType(EKvCallConv_Syscall, simple(EKvType_Void), value));
}

// The shape's types are this manager's.
template <class T> T& CKvTypeMgr::derive(const Shape& shape) {
    requireKindOf<T>(shape.kind);
    const Lock lock(mutex_);
    CKvDerivedTypeRoot* type = find(shape);
    if (!type) enter(*(type = &create(shape)));
    return static_cast<T&>(*type);
}

CKvDerivedTypeRoot* CKvTypeMgr::find(const Shape& shape) const {
    auto* found = byShape_.find(shape.hash(), [&](const CKvDerivedTypeRoot* type) { return type->shape() == shape; });
    return found ? *found : nullptr;
}

CKvDerivedTypeRoot& CKvTypeMgr::create(const Shape& shape) {
    const Lock lock(mutex_);
    switch (shape.kind) {
    case EKvType_String: return owner().make<CKvStringType>(this, shape);
    case EKvType_Array:
    case EKvType_ArrayB: return owner().make<CKvArrayType>(this, shape);
    case EKvType_BitField: return owner().make<CKvBitFieldType>(this, shape);
    case EKvType_Function: return owner().make<CKvFunctionType>(this, shape);
    case EKvType_Property: return owner().make<CKvPropertyType>(this, shape);
    default: return owner().make<CKvPointerType>(this, shape);
    }
}

void CKvTypeMgr::enter(CKvDerivedTypeRoot& type) {
    types_.add(&type);
    const Shape shape = type.shape();
    if (!find(shape)) byShape_.add(memory(), shape.hash(), &type);
}

CKvNamedTypeRoot& CKvTypeMgr::namedType(EKvType kind, TextView name, TextView tag) {
    requireKindOf<CKvNamedTypeRoot>(kind);
    const Lock lock(mutex_);
    const std::u16string signature = CKvNamedTypeRoot::signatureOf(kind, tag);
    if (CKvNamedTypeRoot* known = bySignature_.find(TextView(signature))) return *known;
    CKvNamedTypeRoot& type = createNamedType(kind, name, tag);
    RegisterSignature(type);
    return type;
}

CKvNamedTypeRoot& CKvTypeMgr::createNamedType(EKvType kind, TextView name, TextView tag) {
    const Lock lock(mutex_);
    CKvNamedTypeRoot& type = create(kind, name, tag);
    type.item = &createItem(name, &type);
    enter(type);
    return type;
}

CKvNamedTypeRoot& CKvTypeMgr::create(EKvType kind, TextView name, TextView tag) {
    requireKindOf<CKvNamedTypeRoot>(kind);
    const Lock lock(mutex_);
    if (CKvEnumType::covers(kind)) return owner().make<CKvEnumType>(this, kind, name, tag);
    return owner().make<CKvStructType>(this, kind, name, tag);
}

void CKvTypeMgr::enter(CKvNamedTypeRoot& type) {
    types_.add(&type);
    byIdentity_.add(memory(), type.identity, &type);
}

void CKvTypeMgr::RegisterSignature(CKvNamedTypeRoot& type) {
    if (type.signature().empty()) return;
    const CKvNamedTypeRoot* known = bySignature_.find(type.signature().view());
    if (!known)
        bySignature_.add(memory(), type.signature(), &type);
    else if (known->kind != type.kind || known->size != type.size)
        ThrowError(errors::invalidParameter, "link stage type mismatch");
}

void CKvTypeMgr::enterLoaded(CKvTypeRoot& type) {
    const Lock lock(mutex_);
    if (auto* derived = type.as<CKvDerivedTypeRoot>()) return enter(*derived);
    enter(*type.as<CKvNamedTypeRoot>());
    RegisterSignature(*type.as<CKvNamedTypeRoot>());
}

TypeItem& CKvTypeMgr::createItem(TextView name, CKvTypeRoot* type) {
    const Lock lock(mutex_);
    TypeItem& item = owner().make<TypeItem>(owner().text(name), module().keep(type));
    items_.add(&item);
    return item;
}

std::vector<CKvTypeRoot*> CKvTypeMgr::listedTypes() const {
    const Lock lock(mutex_);
    return {types_.begin(), types_.end()};
}

void CKvTypeMgr::import(CKvTypeRoot& type) {
    const Lock lock(mutex_);
    if (type.manager && type.manager != this && owner().hold(type.owner())) types_.add(&type);
}

void CKvTypeMgr::exportTo(CKvTypeMgr& target) const {
    for (CKvTypeRoot* type : listedTypes())
        if (hasRecord(type->kind)) target.import(*type);
}

HRESULT CKvTypeMgr::Clear() {
    return com::guard([&] { clear(); });
}

HRESULT CKvTypeMgr::get_TypeItemList(IKvSrcItemList** result) { return give(&items_, result); }

HRESULT CKvTypeMgr::CreateTypeItem(BSTR name, IKvType* type, IKvSrcItem** result) {
    return com::guard([&] { return giveIfWanted(&createItem(terminatedText(name), own(type)), result); });
}

HRESULT CKvTypeMgr::get_TypeList(IKvTypeList** result) { return give(&types_, result); }

HRESULT CKvTypeMgr::ImportType(IKvType* type) {
    return com::guard([&] { import(required(own(type))); });
}

HRESULT CKvTypeMgr::RegisterType(IKvType* type, IKvType** result) {
    return com::guard([&] { return giveIfWanted(&registerType(required(own(type))), result); });
}

HRESULT CKvTypeMgr::GetSimpleType(EKvType kind, IKvType** result) {
    return isSimple(kind) ? give(simple_[kind], result) : com::fail(E_INVALIDARG);
}

HRESULT CKvTypeMgr::GetNamedType(EKvType kind, BSTR name, BSTR tag, IKvNamedType** result) {
    return com::guard([&] { return giveNamed(namedType(kind, terminatedText(name), terminatedText(tag)), result); });
}

HRESULT CKvTypeMgr::CreateNamedType(EKvType kind, BSTR name, BSTR tag, IKvNamedType** result) {
    return com::guard(
        [&] { return giveNamed(createNamedType(kind, terminatedText(name), terminatedText(tag)), result); });
}

HRESULT CKvTypeMgr::GetStringType(ULONG_PTR maxLength, IKvStringType** result) {
    return com::guard([&] { return giveIfWanted(&stringType(uint32_t(maxLength)), result); });
}

HRESULT CKvTypeMgr::GetPointerType(EKvType kind, IKvType* base, IKvPointerType** result) {
    return com::guard([&] { return giveIfWanted(&pointerType(kind, required(own(base))), result); });
}

HRESULT CKvTypeMgr::GetArrayType(EKvType kind, IKvType* base, ULONG_PTR elementCount, IKvArrayType** result) {
    return com::guard(
        [&] { return giveIfWanted(&arrayType(kind, required(own(base)), uint32_t(elementCount)), result); });
}

HRESULT CKvTypeMgr::GetLiteralType(ULONG_PTR length, VARIANT_BOOL isUnsigned, IKvArrayType** result) {
    return com::guard([&] { return giveIfWanted(&literalType(uint32_t(length), isUnsigned), result); });
}

HRESULT CKvTypeMgr::GetBitFieldType(IKvType* base, ULONG_PTR bitOffset, ULONG_PTR bitCount, IKvBitFieldType** result) {
    return com::guard([&] {
        return giveIfWanted(&bitFieldType(required(own(base)), uint32_t(bitOffset), uint32_t(bitCount)), result);
    });
}

HRESULT CKvTypeMgr::GetPropertyType(IKvFunctionType* getter, IKvFunctionType* setter, IKvPropertyType** result) {
    return com::guard([&] { return giveIfWanted(&propertyType(own(getter), own(setter)), result); });
}

HRESULT CKvTypeMgr::GetSimplePropertyType(IKvType* type, VARIANT_BOOL isReadOnly, IKvPropertyType** result) {
    return com::guard([&] { return giveIfWanted(&simplePropertyType(required(own(type)), isReadOnly), result); });
}

HRESULT CKvTypeMgr::CreateFunctionType(IKvFunctionType** result) {
    return com::guard([&] { return giveIfWanted(CKvFunctionType::createDraft(*this).get(), result); });
}

}
