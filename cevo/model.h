#pragma once
// Short words for what the grammar asks the module model all the time. A failing call is thrown as a ComError.

#include "interfaces/modra.h"
#include "system/calls.h"
#include "system/properties.h"

namespace cevo {

using com::call;
using com::check;

using Type = Ref<IKvType>;
using Constant = Ref<IKvValue>;
using Value = Ref<IKvCodeGenValue>; // what an expression stands for; an operator turns its left one into the result
using Block = Ref<IKvBasicBlock>;
using Item = Ref<IKvSrcItem>;
using Variable = Ref<IKvVariable>;
using Function = Ref<IKvFunction>;

constexpr uint32_t longestString = 255;

inline EKvType kindOf(IKvType& type) { return com::get(type, &IKvType::get_Type); }
inline EKvSrcItem kindOf(IKvSrcItem& item) { return com::get(item, &IKvSrcItem::get_Kind); }
inline EKvCodeGenValue kindOf(IKvCodeGenValue& value) { return com::get(value, &IKvCodeGenValue::get_Kind); }

inline Type typeOf(IKvSrcItem& item) { return com::get(item, &IKvSrcItem::get_Type); }
inline Type typeOf(IKvValue& constant) { return com::get(constant, &IKvValue::get_Type); }
inline std::string nameOf(IKvSrcItem& item) { return com::get(item, &IKvSrcItem::get_Name); }

inline uint32_t sizeOf(IKvType& type) { return uint32_t(com::get(type, &IKvType::get_Size)); }
inline bool isSame(IKvType& a, IKvType& b) { return com::get(a, &IKvType::Compare, &b) == 0; }
inline bool isIncomplete(IKvType& type) { return com::get(type, &IKvType::get_IsIncomplete); }
inline bool isInteger(IKvType& type) { return com::get(type, &IKvType::get_IsIntegerType); }
inline bool isSigned(IKvType& type) { return com::get(type, &IKvType::get_IsSignedType); }
inline bool isNumeric(IKvType& type) { return com::get(type, &IKvType::get_IsNumericType); }
inline bool hasHeaders(IKvType& type) { return com::get(type, &IKvType::get_IsHeaderInitType); }
inline Type modified(IKvType& type, LONG flags) { return com::get(type, &IKvType::Modify, flags); }
// Without references, and with the plain type for a property, a bit field or an enumeration.
inline Type operandType(IKvType& type) { return modified(type, EKvModifyType_Move); }

inline bool isByte(EKvType kind) { return kind == EKvType_Int8 || kind == EKvType_UInt8; }
inline bool isArray(EKvType kind) { return kind == EKvType_Array || kind == EKvType_ArrayB; }

// For a type that is known to be of that kind.
inline Type elementOf(IKvType& array) {
    return com::get(static_cast<IKvArrayType&>(array), &IKvArrayType::get_BaseType);
}
inline uint32_t countOf(IKvType& array) {
    return uint32_t(com::get(static_cast<IKvArrayType&>(array), &IKvArrayType::get_ElementCount));
}
inline uint32_t capacityOf(IKvType& string) {
    return uint32_t(com::get(static_cast<IKvStringType&>(string), &IKvStringType::get_MaxLength));
}
inline Ref<IKvStructMemberList> membersOf(IKvType& structure) {
    return com::get(static_cast<IKvStructType&>(structure), &IKvStructType::get_MemberList);
}
inline Type resultOf(IKvType& function) {
    return com::get(static_cast<IKvFunctionType&>(function), &IKvFunctionType::get_ReturnType);
}
inline bool isSyscall(IKvType& function) {
    return com::get(static_cast<IKvFunctionType&>(function), &IKvFunctionType::get_Convention) == EKvCallConv_Syscall;
}

inline bool lacksSize(IKvType& type) { return isArray(kindOf(type)) && countOf(type) == 0; } // int a[]

inline bool isConstant(IKvCodeGenValue& value) { return kindOf(value) == EKvCodeGenValue_Const; }
inline bool isCondition(IKvCodeGenValue& value) { return kindOf(value) >= EKvCodeGenValue_Cmp; }
inline Constant constantOf(IKvCodeGenValue& value) { return com::get(value, &IKvCodeGenValue::get_Const); }

inline bool isReachable(IKvBasicBlock& block) { return com::get(block, &IKvBasicBlock::get_IsReachable); }

// Of a variable, a function or a block.
template <class Owner> Ref<IKvAddress> addressOf(Owner& owner) { return com::get(owner, &Owner::get_Address); }
inline LONG flagsOf(IKvAddress& address) { return com::get(address, &IKvAddress::get_Flags); }
// To those of an address, a function or a file's header.
template <class Owner> void addFlags(Owner& owner, LONG flags) {
    check(owner.put_Flags(com::get(owner, &Owner::get_Flags) | flags));
}

}
