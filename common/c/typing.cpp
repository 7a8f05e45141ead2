#include "common/c/typing.h"

#include <algorithm>

namespace kc {

static EKvType kindOf(IKvType& type) { return com::get(type, &IKvType::get_Type); }
static bool isNumeric(IKvType& type) { return com::get(type, &IKvType::get_IsNumericType); }
static bool isSigned(IKvType& type) { return com::get(type, &IKvType::get_IsSignedType); }

ULONG_PTR SizeofType(IKvType& type) {
    const EKvType kind = kindOf(type);
    if (kind != EKvType_Array && kind != EKvType_ArrayB) return sizeOf(type);
    auto& array = static_cast<IKvArrayType&>(type);
    return com::get(array, &IKvArrayType::get_ElementCount) * SizeofType(*com::get(array, &IKvArrayType::get_BaseType));
}

Ref<IKvValue> IntegerConstant(IKvConstMgr& constants, int64_t number, LONG flags) {
    if (number > INT32_MAX) flags |= EKvIntFlag_Unsigned;
    return com::call(constants, &IKvConstMgr::CreateIntValueEx, number, flags);
}

Ref<IKvValue> IntegerConstant(IKvConstMgr& constants, const kpp::TToken& token) {
    return IntegerConstant(constants, uint32_t(token.integer),
                           (token.flags & kpp::flagUnsigned ? EKvIntFlag_Unsigned : 0) |
                               (token.flags & kpp::flagLong ? EKvIntFlag_Long : 0));
}

// The model has widened the base type member by member, but takes every value for a signed one.
void CompleteEnumeration(IKvTypeMgr& types, IKvEnumType& enumeration, int64_t highest) {
    if (highest > INT32_MAX)
        com::check(enumeration.put_BaseType(com::call(types, &IKvTypeMgr::GetSimpleType, EKvType_UInt32).get()));
    com::check(enumeration.put_Size(sizeOf(*com::get(enumeration, &IKvEnumType::get_BaseType))));
    com::check(enumeration.Complete());
}

// A literal counts as a string.
Ref<IKvType> BranchType(IKvTypeMgr& types, IKvType& type, bool isConstant) {
    const Ref<IKvType> operand = com::call(type, &IKvType::Modify, EKvModifyType_Operator);
    if (kindOf(*operand) != EKvType_Array || !isConstant) return operand;
    return com::call(types, &IKvTypeMgr::GetStringType, sizeOf(*operand) - 1);
}

static Ref<IKvType> arrayAsPointer(IKvType& type) {
    return kindOf(type) == EKvType_Array ? com::call(type, &IKvType::Modify, EKvModifyType_ArrayToPointer) : &type;
}

static Ref<IKvType> largerType(IKvTypeMgr& types, IKvType& first, IKvType& second) {
    if (sizeOf(first) != sizeOf(second)) return sizeOf(first) > sizeOf(second) ? &first : &second;
    if (!isNumeric(first) || !isNumeric(second) || kindOf(first) == EKvType_Float) return &first;
    if (kindOf(second) == EKvType_Float) return &second;
    if (isSigned(first) == isSigned(second)) return &first;
    if (sizeOf(first) == 1) return com::call(types, &IKvTypeMgr::GetSimpleType, EKvType_Int16); // holds -1 and 200
    return isSigned(first) ? &second : &first;
}

// Beside a string, an array gives its characters. Beside anything else it is a pointer.
Ref<IKvType> CommonType(IKvTypeMgr& types, IKvType& first, IKvType& second) {
    const bool isFirstString = kindOf(first) == EKvType_String;
    if (isFirstString == (kindOf(second) == EKvType_String))
        return largerType(types, *arrayAsPointer(first), *arrayAsPointer(second));
    IKvType &string = isFirstString ? first : second, &other = isFirstString ? second : first;
    const ULONG_PTR capacity = com::get(static_cast<IKvStringType&>(string), &IKvStringType::get_MaxLength);
    return com::call(types, &IKvTypeMgr::GetStringType, std::clamp<ULONG_PTR>(sizeOf(other), capacity, 255));
}

}
