#pragma once
// What the parser asks of types. Null is the type of what is unknown.

#include "common/model/kinds.h"

namespace kc {

using TType = Ref<IKvType>;

inline ULONG_PTR SizeOf(const TType& type) { return type ? com::get(*type, &IKvType::get_Size) : 0; }
inline TType Modified(const TType& type, LONG flags) {
    return type ? com::call(*type, &IKvType::Modify, flags) : nullptr;
}
inline TType ElementTypeOf(const TType& array) {
    return com::get(*array.as<IKvArrayType>(), &IKvArrayType::get_BaseType);
}

// As its user sees it: through references, properties and bit fields, but an enumeration stays one.
inline TType PlainType(const TType& type) { return Modified(type, EKvModifyType_Operator & ~EKvModifyType_EnumToInt); }

}
