#pragma once
// The program database, and short ways to ask about its types and values. Failures are thrown.

#include "common/model/kinds.h"
#include "common/model/methods.h"
#include "system/properties.h"

namespace wexo {

struct Database {
    explicit Database(IKvModule& module);

    Ref<IKvType> boolType() const;
    Ref<IKvValue> truth(bool isTrue) const;
    Ref<IKvValue> zero() const { return com::get(*constants, &IKvConstMgr::get_Zero); }
    LONG toLong(const Ref<IKvValue>& value) const;
    bool isTrue(const Ref<IKvValue>& value) const;
    // What is computed of constants is as wide as a literal: a single byte would look like a character.
    Ref<IKvValue> asLiteral(const Ref<IKvValue>& computed) const;
    Ref<IKvType> simple(EKvType kind) const { return com::call(*types, &IKvTypeMgr::GetSimpleType, kind); }
    Ref<IKvType> stringOf(ULONG_PTR capacity) const { return com::call(*types, &IKvTypeMgr::GetStringType, capacity); }

    Ref<IKvModule> module;
    Ref<IKvTypeMgr> types;
    Ref<IKvConstMgr> constants;
    Ref<IKvFunctionMgr> functions;
    Ref<IKvVariableMgr> variables;
    Ref<IKvDeclMgr> decls;
    Ref<IKvOperatorMgr> operators;
    Ref<IKvMoveMgr> moves;
    bool hasWideRegisters;
    uint64_t memorySize; // no less than the program needs
};

// The expression makes no sense in this program.
template <class... Values> [[noreturn]] void refuse(std::string_view format, const Values&... values) {
    ThrowError(errors::invalidData, format, values...);
}

Ref<IKvType> modified(const Ref<IKvType>& type, LONG flags);
Ref<IKvType> targetOf(const Ref<IKvType>& pointerOrReference);
// An element that the array doesn't have is refused. Nothing is known of what a pointer leads to.
void checkIndex(const Ref<IKvType>& indexed, LONG index);
ULONG_PTR characterOffset(LONG index); // in a string
inline bool isReference(const Ref<IKvType>& type) { return KindOf(type) == EKvType_Reference; }
inline ULONG_PTR sizeOf(const Ref<IKvType>& type) { return com::get(*type, &IKvType::get_Size); }
inline Ref<IKvType> typeOf(const Ref<IKvValue>& value) { return com::get(*value, &IKvValue::get_Type); }

// An integer, enumerator, pointer or reference, from the low bytes of the number.
Ref<IKvValue> valueOfNumber(const Ref<IKvType>& type, uint64_t number);
uint32_t addressIn(const Ref<IKvValue>& pointerOrReference);
// The model folds "p + 1" to a reference to that element: this is the pointer that was meant.
Ref<IKvValue> pointerFor(const Ref<IKvValue>& reference);

}
