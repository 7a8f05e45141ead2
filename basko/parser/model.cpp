#include "basko/parser/model.h"

#include "common/model/lists.h"

namespace kb {

Ref<IKvType> ValueTypeOf(Ref<IKvType> type) {
    while (true) {
        switch (KindOf(type)) {
        case EKvType_Property: type = com::get(*type.as<IKvPropertyType>(), &IKvPropertyType::get_ValueType); break;
        case EKvType_Function: type = com::get(*type.as<IKvFunctionType>(), &IKvFunctionType::get_ReturnType); break;
        case EKvType_Pointer:
        case EKvType_Reference: type = com::get(*type.as<IKvPointerType>(), &IKvPointerType::get_BaseType); break;
        default: return type;
        }
    }
}

ULONG_PTR ElementCountOf(const Ref<IKvType>& type) {
    if (const auto string = type.as<IKvStringType>()) return com::get(*string, &IKvStringType::get_MaxLength);
    if (const auto array = type.as<IKvArrayType>()) return com::get(*array, &IKvArrayType::get_ElementCount);
    if (const auto structure = type.as<IKvStructType>())
        return com::get(*com::get(*structure, &IKvStructType::get_MemberList), &IKvStructMemberList::get_Count);
    return 1;
}

std::optional<uint32_t> CPayloadSizes::Of(const Ref<IKvType>& type, int depth) {
    constexpr int maxDepth = 1000;
    if (!type || depth > maxDepth) return {};
    switch (KindOf(type)) {
    case EKvType_String: return ElementCountOf(type);
    case EKvType_StructB: return OfStructure(*type.as<IKvStructType>(), depth);
    case EKvType_ArrayB: {
        const auto element = Of(com::get(*type.as<IKvArrayType>(), &IKvArrayType::get_BaseType), depth + 1);
        return element ? *element * uint32_t(ElementCountOf(type)) : element;
    }
    default: return com::get(*type, &IKvType::get_Size);
    }
}

// Each is measured once: thirty types that each hold the one before twice have a billion members.
std::optional<uint32_t> CPayloadSizes::OfStructure(IKvStructType& type, int depth) {
    if (const auto known = structures_.find(&type); known != structures_.end()) return known->second;
    std::optional<uint32_t> sum = 0;
    for (const Ref<IKvStructMember>& member : itemsOf(com::get(type, &IKvStructType::get_MemberList))) {
        const auto size = Of(com::get(*member, &IKvStructMember::get_Type), depth + 1);
        sum = sum && size ? *sum + *size : std::optional<uint32_t>();
    }
    return structures_[&type] = sum;
}

}
