#pragma once
// What the clients of the module model ask about nearly every type and item. Failures are thrown.

#include "interfaces/modra.h"
#include "system/calls.h"

inline EKvType KindOf(IKvType* type) { return type ? com::get(*type, &IKvType::get_Type) : EKvType_Void; }
inline EKvType KindOf(const Ref<IKvType>& type) { return KindOf(type.get()); }
inline EKvSrcItem KindOf(IKvSrcItem& item) { return com::get(item, &IKvSrcItem::get_Kind); }
inline Ref<IKvType> TypeOf(IKvSrcItem& item) { return com::get(item, &IKvSrcItem::get_Type); }

constexpr bool IsEnumeration(EKvType kind) { return kind == EKvType_Enum || kind == EKvType_EnumH; }
constexpr bool IsStructure(EKvType kind) { return kind >= EKvType_Struct && kind <= EKvType_StructB; }
