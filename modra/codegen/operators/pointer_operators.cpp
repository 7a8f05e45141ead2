#include "modra/codegen/operators/pointer_operators.h"

#include "modra/codegen/moves/casts.h"
#include "modra/codegen/operators/offsets.h"
#include "modra/items/constants.h"
#include "modra/module/module.h"
#include "modra/types/type_manager.h"

namespace modra {

namespace {

bool points(CKvTypeRoot* type) {
    const EKvType kind = operandType(type).kind;
    return kind == EKvType_Pointer || kind == EKvType_Array;
}

CKvPointerType& asPointer(CKvTypeRoot* type) {
    if (!points(type)) refuseType();
    return *type->modify(EKvModifyType_Operator | EKvModifyType_ArrayToPointer).as<CKvPointerType>();
}

Constant advance(const Constant& pointer, int64_t count) {
    return partOf(pointer, elementAt(asPointer(pointer.type), size_t(count)));
}

// What the distance of two such pointers is counted in.
uint32_t unitOf(CKvTypeRoot* pointer) {
    const uint32_t size = asPointer(pointer).base.size;
    if (size == 0) refuseTypes();
    return size;
}

}

CKvTypeRoot& CKvAddrOperator::resultType(CKvTypeRoot& operand) const { return operand.modify(EKvModifyType_Address); }

Constant CKvAddrOperator::fold(const Constant&) const {
    ThrowError(errors::invalidOperation, "cannot take an address of a const");
}

CKvTypeRoot& CKvIndirOperator::resultType(CKvTypeRoot& operand) const {
    return operand.modify(EKvModifyType_Operator | EKvModifyType_Indirect | EKvModifyType_Reference);
}

Constant CKvIndirOperator::fold(const Constant& operand) const {
    Constant reference(required(operand.type).modify(EKvModifyType_Indirect | EKvModifyType_Reference));
    operand.bytes.copy(reference.bytes.data(), reference.bytes.size());
    return reference;
}

CKvTypeRoot& CKvAddOperator_ptr_i::resultType(CKvTypeRoot& left, CKvTypeRoot& right) const {
    return asPointer(points(&left) ? &left : &right);
}

Constant CKvAddOperator_ptr_i::fold(const Constant& left, const Constant& right) const {
    return points(right.type) ? advance(right, toLong(left)) : advance(left, toLong(right));
}

CKvTypeRoot& CKvSubOperator_ptr_i::resultType(CKvTypeRoot& left, CKvTypeRoot&) const { return asPointer(&left); }

Constant CKvSubOperator_ptr_i::fold(const Constant& left, const Constant& right) const {
    return advance(left, -int64_t(toLong(right)));
}

CKvTypeRoot& CKvSubOperator_ptr::resultType(CKvTypeRoot& left, CKvTypeRoot&) const {
    unitOf(&left);
    return module().types.simple(EKvType_Int16);
}

Constant CKvSubOperator_ptr::fold(const Constant& left, const Constant& right) const {
    const int32_t distance = int32_t(uint32_t(toLong(left)) - uint32_t(toLong(right)));
    return module().constants.intValue(int32_t(distance / int64_t(unitOf(left.type))));
}

CKvTypeRoot& CKvIdxOperator::resultType(CKvTypeRoot& left, CKvTypeRoot&) const {
    return module().types.pointerType(EKvType_Reference, elementType(left));
}

Constant CKvIdxOperator::fold(const Constant& left, const Constant& right) const {
    return partOf(left, elementAt(required(left.type), size_t(toLong(right))));
}

CKvTypeRoot& CKvIdxOperator_arr::elementType(CKvTypeRoot& indexed) const {
    if (!indexed.as<CKvArrayType>()) refuseType();
    return indexed.as<CKvArrayType>()->base;
}

CKvTypeRoot& CKvIdxOperator_ptr::elementType(CKvTypeRoot& indexed) const { return asPointer(&indexed).base; }

CKvTypeRoot& CKvIdxOperator_str::elementType(CKvTypeRoot&) const { return module().types.simple(EKvType_Int8); }

}
