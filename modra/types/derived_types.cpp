#include "modra/types/derived_types.h"

#include "common/model/methods.h"
#include "modra/module/module.h"
#include "modra/types/type_manager.h"

#include <tuple>

namespace modra {

namespace {

auto numbersOf(const Shape& shape) {
    return std::tuple(shape.kind, shape.count, shape.bitOffset, shape.convention, !shape.base, shape.operands.size());
}

Text signatureOf(Owner& owner, const Shape& shape) {
    const TextView base = shape.base ? shape.base->signature().view() : u"";
    if (shape.base && base.empty()) return {};
    std::u16string operands;
    for (const CKvTypeRoot* operand : shape.operands) {
        if (operand->signature().empty()) return {};
        if (!operands.empty()) operands += u',';
        operands += operand->signature().view();
    }

    const Decimal count = int32_t(shape.count);
    switch (shape.kind) {
    case EKvType_String: return owner.text({u"?S", count});
    case EKvType_Pointer: return owner.text({u"?P", base});
    case EKvType_Reference: return owner.text({u"?R", base});
    case EKvType_Array: return owner.text({u"?A", base, u"[", count, u"]"});
    case EKvType_ArrayB: return owner.text({base, u"(", count, u")"});
    case EKvType_BitField:
        return owner.text(
            {base, u":", Decimal(int32_t(shape.bitOffset)), u":", Decimal(int32_t(shape.bitOffset + shape.count))});
    case EKvType_Function:
        return owner.text({shape.convention == EKvCallConv_Syscall ? u"?FS" : u"?FP", base, u"(", operands, u")"});
    default: return owner.text({u"?Y{", base, u",", operands, u"}"});
    }
}

// What a function type is a part of while it belongs to no module.
class Draft final : public com::Object<IUnknown>, public Owner {
public:
    explicit Draft(CKvTypeMgr& home) : Owner(static_cast<IUnknown&>(*this), nullptr), home(&home) {}

    const Ref<CKvTypeMgr> home;
    std::vector<Ref<IKvType>> held;
};

}

bool Shape::operator==(const Shape& other) const {
    return numbersOf(*this) == numbersOf(other) && base == other.base && std::ranges::equal(operands, other.operands);
}

uint32_t Shape::hash() const {
    uint64_t hash = uint64_t(kind);
    const auto mix = [&](uint64_t value) { hash = (hash ^ value) * 0x9E3779B97F4A7C15; };
    mix(uintptr_t(base));
    mix(count);
    mix(bitOffset);
    for (const CKvTypeRoot* operand : operands)
        mix(uintptr_t(operand));
    return uint32_t(hash >> 32);
}

int Shape::compare(const Shape& other) const {
    if (numbersOf(*this) != numbersOf(other)) return numbersOf(*this) < numbersOf(other) ? -1 : 1;
    int order = base ? base->compare(*other.base) : 0;
    for (size_t index = 0; order == 0 && index < operands.size(); ++index)
        order = operands[index]->compare(*other.operands[index]);
    return order;
}

CKvDerivedTypeRoot::CKvDerivedTypeRoot(IKvType& face, Owner& owner, CKvTypeMgr* manager, const Shape& shape)
    : CKvTypeRoot(face, owner, manager, shape.kind), depth_(0) {
    const auto standOn = [&](const CKvTypeRoot* type) {
        const auto* derived = type->as<CKvDerivedTypeRoot>();
        depth_ = std::max(depth_, derived ? derived->depth_ + 1 : 1);
    };
    if (shape.base) standOn(shape.base);
    std::ranges::for_each(shape.operands, standOn);
    if (depth_ > deepestNesting) ThrowError(errors::invalidData, "type is nested too deeply");
    if (manager) signature_ = signatureOf(owner, shape);
}

Shape CKvDerivedTypeRoot::shape() const {
    if (auto* pointer = as<CKvPointerType>()) return {kind, &pointer->base};
    if (auto* array = as<CKvArrayType>()) return {kind, &array->base, array->elementCount};
    if (auto* string = as<CKvStringType>()) return {kind, nullptr, string->maxLength};
    if (auto* field = as<CKvBitFieldType>()) return {kind, &field->base, field->bitCount, field->bitOffset};
    if (auto* function = as<CKvFunctionType>())
        return {.kind = kind,
                .base = function->returnType,
                .convention = function->convention,
                .operands = {function->arguments.begin(), function->arguments.end()}};
    auto* property = as<CKvPropertyType>();
    return {.kind = kind, .base = property->getter_, .operands = {&property->setter_, property->setter_ ? 1u : 0u}};
}

CKvStringType::CKvStringType(Owner& owner, CKvTypeMgr* manager, const Shape& shape)
    : IKvTypeImplT(owner, manager, shape), maxLength(shape.count) {
    size = headerSize + maxLength;
}

CKvPointerType::CKvPointerType(Owner& owner, CKvTypeMgr* manager, const Shape& shape)
    : IKvTypeImplT(owner, manager, shape), base(*shape.base) {
    size = module().dataAddressSize;
}

CKvArrayType::CKvArrayType(Owner& owner, CKvTypeMgr* manager, const Shape& shape)
    : IKvTypeImplT(owner, manager, shape), base(*shape.base), elementCount(shape.count) {
    size = offsetOf(elementCount);
}

uint32_t CKvArrayType::offsetOf(uint32_t index) const {
    return (kind == EKvType_ArrayB ? headerSize : 0) + index * base.size;
}

CKvBitFieldType::CKvBitFieldType(Owner& owner, CKvTypeMgr* manager, const Shape& shape)
    : IKvTypeImplT(owner, manager, shape), base(*shape.base), bitOffset(shape.bitOffset), bitCount(shape.count) {
    size = base.size;
}

CKvFunctionType::CKvFunctionType(Owner& owner, CKvTypeMgr* manager, const Shape& shape)
    : IKvTypeImplT(owner, manager, shape), convention(shape.convention), returnType(shape.base) {
    for (CKvTypeRoot* argument : shape.operands)
        arguments.add(argument);
}

Ref<IKvFunctionType> CKvFunctionType::createDraft(CKvTypeMgr& home) {
    const Ref<Draft> draft = com::make<Draft>(home);
    return &draft->make<CKvFunctionType>(nullptr, Shape{EKvType_Function, &home.simple(EKvType_Void)});
}

CKvTypeMgr& CKvFunctionType::home() const { return manager ? *manager : *static_cast<Draft&>(owner()).home; }

Text CKvFunctionType::draftSignature() const { return signatureOf(owner(), shape()); }

uint32_t CKvFunctionType::stackFrameSize() const {
    uint32_t sum = returnType->kind == EKvType_Void ? 0 : home().module().dataAddressSize;
    for (const CKvTypeRoot* argument : arguments)
        sum += argument->size;
    return sum;
}

CKvTypeRoot* CKvFunctionType::keep(IKvType* argument) {
    CKvTypeRoot& type = required(own(argument));
    if (manager || !type.manager) return &home().registerType(type); // drafts that held each other would never go
    if (type.manager != &home()) static_cast<Draft&>(owner()).held.emplace_back(argument);
    return &type;
}

HRESULT CKvFunctionType::put_ReturnType(IKvType* type) {
    return com::guard([&] { returnType = keep(type); });
}

HRESULT CKvFunctionType::AddArgumentType(IKvType* type) {
    return com::guard([&] { arguments.add(keep(type)); });
}

CKvPropertyType::CKvPropertyType(Owner& owner, CKvTypeMgr* manager, const Shape& shape)
    : IKvTypeImplT(owner, manager, shape), getter_(shape.base),
      setter_(shape.operands.empty() ? nullptr : shape.operands.front()) {}

CKvTypeRoot& CKvPropertyType::valueType() const {
    if (getter()) return *getter()->returnType;
    if (setter() && !setter()->arguments.empty()) return *setter()->arguments.first();
    return manager->simple(EKvType_Void);
}

}
