#include "modra/codegen/operators/pointer_operators.h"

#include "common/pcode/instructions.h"
#include "modra/codegen/generator.h"
#include "modra/codegen/moves/casts.h"
#include "modra/codegen/moves/move_manager.h"
#include "modra/codegen/operators/offsets.h"
#include "modra/codegen/operators/operator_manager.h"
#include "modra/codegen/temporaries.h"
#include "modra/items/constants.h"
#include "modra/items/function_manager.h"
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

// Whose elements have a size to count in, unlike those of a void* or of a pointer to an incomplete structure.
CKvPointerType& asCounter(CKvTypeRoot* type) {
    CKvPointerType& pointer = asPointer(type);
    if (pointer.base.size == 0) refuseTypes();
    return pointer;
}

Constant advance(const Constant& pointer, int64_t count) {
    return constantAt(pointer, elementAt(asCounter(pointer.type), size_t(count)));
}

// An offset is computed as wide as an address is, with the sign of its index.
Value inAddressWidth(CKvModule& module, EKvBinOp kind, const Value& index, uint32_t number) {
    Constant operand = module.constants.uintValue(number);
    if (module.dataAddressSize == 4 && !index.isConstant())
        operand =
            cast(operand, module.types.simple(operandType(index.type).isSigned() ? EKvType_Int32 : EKvType_UInt32));
    return module.operators.apply(kind, index, operand);
}

Value scaled(CKvModule& module, const Value& index, const CKvTypeRoot& element) {
    if (element.size == 1) return index;
    return inAddressWidth(module, EKvBinOp_Mul, index, element.size);
}

// Null for a pointer: that is loaded as a value, an array as its address.
CKvVariable* arrayOf(const Value& value) {
    if (operandType(value.type).kind != EKvType_Array) return nullptr;
    if (!value.variable()) refuseAddressOfConstant();
    return value.variable();
}

}

CKvTypeRoot& CKvAddrOperator::resultType(CKvTypeRoot& operand) const { return operand.modify(EKvModifyType_Address); }

Constant CKvAddrOperator::fold(const Constant&) const { refuseAddressOfConstant(); }

void CKvAddrOperator::generate(CKvVariable& target, const Value& operand) const {
    CKvVariable* variable = operand.variable();
    if (!variable) ThrowError(errors::invalidOperation, "invalid operand for address operator");
    module().generator.createRegLoadVariable(*variable, EKvReg_A, addressMode(*variable));
    module().generator.createRegSetResult(target);
}

CKvTypeRoot& CKvIndirOperator::resultType(CKvTypeRoot& operand) const {
    return operand.modify(EKvModifyType_Operator | EKvModifyType_Indirect | EKvModifyType_Reference);
}

Constant CKvIndirOperator::fold(const Constant& operand) const {
    Constant reference(required(operand.type).modify(EKvModifyType_Indirect | EKvModifyType_Reference));
    operand.bytes.copy(reference.bytes.data(), reference.bytes.size());
    return reference;
}

void CKvIndirOperator::generate(CKvVariable& target, const Value& operand) const {
    module().generator.createRegLoad(operand, EKvReg_A);
    module().generator.createRegSetResult(target);
}

CKvTypeRoot& CKvAddOperator_ptr_i::resultType(CKvTypeRoot& left, CKvTypeRoot& right) const {
    return asCounter(points(&left) ? &left : &right);
}

Constant CKvAddOperator_ptr_i::fold(const Constant& left, const Constant& right) const {
    return points(right.type) ? advance(right, toLong(left)) : advance(left, toLong(right));
}

void CKvAddOperator_ptr_i::generate(CKvVariable& target, const Value& left, const Value& right) const {
    CKvCodeGenMgr& generator = module().generator;
    const Value &pointer = points(right.type) ? right : left, &index = points(right.type) ? left : right;
    const Value offset = scaled(module(), index, asPointer(pointer.type).base);
    if (CKvVariable* array = arrayOf(pointer))
        generator.createRegLoadAddrOffs(*array, offset);
    else
        generator.createRegCommLoad(pointer, offset);
    generator.createOpcode(pcode::ADD);
    generator.createRegSetResult(target);
}

CKvTypeRoot& CKvSubOperator_ptr_i::resultType(CKvTypeRoot& left, CKvTypeRoot&) const { return asCounter(&left); }

Constant CKvSubOperator_ptr_i::fold(const Constant& left, const Constant& right) const {
    return advance(left, -int64_t(toLong(right)));
}

void CKvSubOperator_ptr_i::generate(CKvVariable& target, const Value& left, const Value& right) const {
    CKvCodeGenMgr& generator = module().generator;
    generator.createRegLoad(scaled(module(), right, asPointer(left.type).base), EKvReg_B);
    if (CKvVariable* array = arrayOf(left))
        generator.createRegLoadVariable(*array, EKvReg_A, addressMode(*array));
    else
        generator.createRegLoad(left, EKvReg_A);
    generator.createOpcode(pcode::SUB);
    generator.createRegSetResult(target);
}

CKvTypeRoot& CKvSubOperator_ptr::resultType(CKvTypeRoot& left, CKvTypeRoot&) const {
    asCounter(&left);
    return module().types.simple(EKvType_Int16);
}

Constant CKvSubOperator_ptr::fold(const Constant& left, const Constant& right) const {
    const int32_t distance = int32_t(uint32_t(toLong(left)) - uint32_t(toLong(right)));
    return module().constants.intValue(int32_t(distance / int64_t(asCounter(left.type).base.size)));
}

void CKvSubOperator_ptr::generate(CKvVariable& target, const Value& left, const Value& right) const {
    CKvCodeGenMgr& generator = module().generator;
    const Constant unit = module().constants.uintValue(asCounter(left.type).base.size);
    generator.createRegLoad(left, EKvReg_A);
    generator.createRegLoad(right, EKvReg_B);
    generator.createOpcode(pcode::SUB);
    generator.createRegLoad(unit, EKvReg_B);
    generator.createOpcode(pcode::DIVI);
    generator.createRegSetResult(target);
}

CKvTypeRoot& CKvIdxOperator::resultType(CKvTypeRoot& left, CKvTypeRoot&) const {
    return module().types.pointerType(EKvType_Reference, elementType(left));
}

Constant CKvIdxOperator::fold(const Constant& left, const Constant& right) const {
    return constantAt(left, elementAt(required(left.type), size_t(toLong(right))));
}

CKvTypeRoot& CKvIdxOperator_arr::elementType(CKvTypeRoot& indexed) const {
    if (!indexed.as<CKvArrayType>()) refuseType();
    return indexed.as<CKvArrayType>()->base;
}

void CKvIdxOperator_arr::generate(CKvVariable& target, const Value& left, const Value& right) const {
    CKvTypeRoot& array = operandType(left.type);
    const EKvType element = elementType(array).kind;
    if (left.variable() && isPassedArray(*left.variable()) && (element == EKvType_String || element == EKvType_ArrayB))
        if (CKvFunction* finder = module().functions.platformFunction(u"!gotoidx"))
            return askForPlace(*finder, target, *left.variable(), right);
    Value offset = scaled(module(), right, elementType(array));
    if (array.kind == EKvType_ArrayB) offset = inAddressWidth(module(), EKvBinOp_Add, offset, headerSize);
    module().generator.createOffs(target, left, offset);
}

// target = !gotoidx(array, 1, index)
void CKvIdxOperator_arr::askForPlace(CKvFunction& finder, CKvVariable& target, CKvVariable& array,
                                     const Value& index) const {
    CKvCodeGenMgr& generator = module().generator;
    if (finder.arguments.size() < 3 || !finder.result) ThrowError(errors::invalidParameter, "invalid '!gotoidx'");
    CKvVariable& place = module().variables.createTemp(finder.type->as<CKvFunctionType>()->returnType);
    module().moves.moveRef(*finder.arguments[0], array);
    module().moves.move(*finder.arguments[1], module().constants.uintValue(1));
    module().moves.move(*finder.arguments[2], index);
    module().moves.moveRef(*finder.result, place);
    generator.createInvoke(finder);
    generator.createRegLoad(place, EKvReg_A);
    generator.createRegSetResult(target);
}

CKvTypeRoot& CKvIdxOperator_ptr::elementType(CKvTypeRoot& indexed) const { return asCounter(&indexed).base; }

void CKvIdxOperator_ptr::generate(CKvVariable& target, const Value& left, const Value& right) const {
    const Value first = module().operators.apply(EKvUnOp_Indir, left);
    module().generator.createOffs(target, first, scaled(module(), right, asPointer(left.type).base));
}

CKvTypeRoot& CKvIdxOperator_str::elementType(CKvTypeRoot&) const { return module().types.simple(EKvType_Int8); }

void CKvIdxOperator_str::generate(CKvVariable& target, const Value& left, const Value& right) const {
    const Value offset = module().operators.apply(EKvBinOp_Add, module().constants.uintValue(headerSize), right);
    module().generator.createOffs(target, left, offset);
}

}
