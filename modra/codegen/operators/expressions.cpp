// What the operator manager makes of an operation while a front end builds: a constant, the operand itself, or an
// instruction and the temporary that it writes. The operator turns that instruction into code later.

#include "common/model/integers.h"
#include "modra/codegen/generator.h"
#include "modra/codegen/moves/move_manager.h"
#include "modra/codegen/operators/offsets.h"
#include "modra/codegen/operators/operator_manager.h"
#include "modra/codegen/operators/operator_set.h"
#include "modra/codegen/temporaries.h"
#include "modra/items/objects.h"
#include "modra/module/module.h"
#include "modra/types/type_manager.h"

namespace modra {

namespace {

bool isConstantOf(EKvType kind, const Value& value) { return value.isConstant() && required(value.type).kind == kind; }

// A constant reference stands for what the memory will hold.
bool isKnown(const Value& value) { return value.isConstant() && !isConstantOf(EKvType_Reference, value); }

// None if the operation has to convert the operand: i * 1.0, i * 1L.
std::optional<Value> shortcut(EKvBinOp kind, const Value& left, const Value& right, CKvTypeRoot& resultType) {
    if (!isKnown(right) || operandType(left.type).compare(resultType) != 0) return {};
    if (!resultType.isInteger() && resultType.kind != EKvType_Pointer) return {};
    switch (ShortcutOf(kind, toLong(right.constant))) {
    case Shortcut::operand: return left;
    case Shortcut::zero: return Constant(resultType);
    default: return {};
    }
}

ShortInteger inRegister(const Value& value) {
    if (value.isConstant()) return {toLong(value.constant) < 0 ? UpperHalf::sign : UpperHalf::zeros, true};
    if (value.variable() && value.variable()->hasUpperHalf) return {UpperHalf::anything, false};
    return {operandType(value.type).isSigned() ? UpperHalf::sign : UpperHalf::zeros, false};
}

bool meetAsWords(EKvRelOp kind, const Value& left, const Value& right) {
    const CKvTypeRoot &first = operandType(left.type), &second = operandType(right.type);
    if (!first.isInteger() || !second.isInteger() || std::max(first.size, second.size) != 2) return false;
    return !isSignedPair(first, second) && MeetAsWords(kind, inRegister(left), inRegister(right));
}

template <class T> T& orRefuse(T* selected) {
    if (!selected) refuseTypes();
    return *selected;
}

[[noreturn]] void refuseMember(TextView name) { ThrowError(errors::invalidOperation, "member '%S' not found", name); }

}

CKvVariable& CKvOperatorMgr::createTemporary(CKvTypeRoot& type) const {
    return module().variables.createTemp(module().keep(&type));
}

// What a register can be loaded from: a constant or a variable.
const Value& CKvOperatorMgr::prepared(const Value& operand, std::optional<Value>& room) const {
    if (operand.isProperty())
        return room.emplace(converted(operand, required(operand.type).modify(EKvModifyType_GetProperty)));
    if (operand.isCondition()) return room.emplace(module().generator.settled(operand));
    if (isConstantOf(EKvType_Reference, operand)) return room.emplace(module().generator.placeOf(operand));
    return operand;
}

// A condition on the right goes first: its outcome is in the flags, and preparing the left may change them.
struct CKvOperatorMgr::Operands {
    std::optional<Value> rooms[2];
    const Value *left, *right;

    Operands(const CKvOperatorMgr& manager, const Value& x, const Value& y) {
        if (y.isCondition()) right = &manager.prepared(y, rooms[1]);
        left = &manager.prepared(x, rooms[0]);
        if (!y.isCondition()) right = &manager.prepared(y, rooms[1]);
    }
};

Value CKvOperatorMgr::apply(EKvUnOp kind, const Value& operand) const {
    CKvCodeGenMgr& generator = module().generator;
    if (kind == EKvUnOp_Indir && isConstantOf(EKvType_Pointer, operand)) return apply(kind, generator.placeOf(operand));
    if (isKnown(operand)) return fold(kind, operand.constant);

    if (kind == EKvUnOp_Addr && operand.variable() && isBitField(*operand.variable()))
        ThrowError(errors::invalidOperation, "cannot take an address of a bit field");
    CKvTypeRoot& type = operandType(operand.type);
    UnaryOperator* op = operators_.select(kind, type);
    if (!op) refuseType();
    CKvVariable& result = createTemporary(op->resultType(type));
    result.hasUpperHalf = kind != EKvUnOp_Indir;
    std::optional<Value> room;
    generator.createUnOp(*op, result, prepared(operand, room));
    return result;
}

// Whether the operation reaches from this constant into memory: ((char*)100)[i], (char*)100 + 1, "0123"[i].
static bool needsPlace(EKvBinOp kind, const Value& operand, const Value& other) {
    if (!isKnown(operand) || !operandType(other.type).isInteger()) return false;
    const bool advances = kind == EKvBinOp_Add || kind == EKvBinOp_Sub;
    if (advances && operand.type->kind == EKvType_Array) refuseTypes(); // "Port: " + 80
    if (operand.type->kind == EKvType_Pointer) return true;
    return kind == EKvBinOp_Idx && !isKnown(other);
}

Value CKvOperatorMgr::apply(EKvBinOp kind, const Value& left, const Value& right) const {
    CKvCodeGenMgr& generator = module().generator;
    CKvTypeRoot &leftType = operandType(left.type), &rightType = operandType(right.type);
    BinaryOperator* op = operators_.select(kind, leftType, rightType);
    if (op && needsPlace(kind, left, right)) {
        const Value index = generator.settled(right);
        return apply(kind, generator.placeOf(left), index);
    }
    if (op && kind == EKvBinOp_Add && needsPlace(kind, right, left)) return apply(kind, right, left);
    if (isKnown(left) && isKnown(right)) return fold(kind, left.constant, right.constant);

    if (op == &operators_.concatenation()) {
        CKvVariable& joined = createTemporary(operators_.concatenation().resultTypeOf(left, right));
        generator.createStrCat(joined, left, right);
        return joined;
    }
    CKvTypeRoot& type = orRefuse(op).resultType(leftType, rightType);
    const bool swaps = isKnown(left) && op->isCommutative();
    const Value &first = swaps ? right : left, &second = swaps ? left : right;
    if (const std::optional<Value> same = shortcut(kind, first, second, type)) return copied(*same);

    CKvVariable& result = createTemporary(type);
    const Operands operands(*this, first, second);
    result.hasUpperHalf = type.isInteger() && UpperHalfOf(kind, inRegister(*operands.left),
                                                          inRegister(*operands.right)) == UpperHalf::anything;
    const CKvVariable* whole = kind == EKvBinOp_Idx ? operands.left->variable() : nullptr;
    result.isPassedElement = whole && isPassedArray(*whole);
    generator.createBinOp(*op, result, *operands.left, *operands.right);
    return result;
}

Value CKvOperatorMgr::apply(EKvRelOp kind, const Value& left, const Value& right) const {
    if (isKnown(left) && isKnown(right)) return module().constants.intValue(fold(kind, left.constant, right.constant));
    RelationalOperator& op = orRefuse(operators_.select(kind, operandType(left.type), operandType(right.type)));
    const Operands operands(*this, left, right);
    if (module().dataAddressSize == 4 && meetAsWords(kind, *operands.left, *operands.right)) {
        const Value first = asWord(*operands.left), second = asWord(*operands.right);
        module().generator.createRelOp(op, first, second);
    } else {
        module().generator.createRelOp(op, *operands.left, *operands.right);
    }
    return Value::comparison(module(), op.jump());
}

// With nothing above its 16 bits. What surely lies in memory is only read in another way.
Value CKvOperatorMgr::asWord(const Value& operand) const {
    CKvTypeRoot& word = module().types.simple(EKvType_UInt16);
    if (operand.isConstant()) return cast(operand.constant, word);
    if (inRegister(operand).upperHalf == UpperHalf::zeros) return operand;
    CKvVariable& variable = *operand.variable();
    const bool isInMemory = !isTemporary(variable) && !isReference(variable) && !isBitField(variable);
    if (isInMemory && variable.type->size == word.size) return module().generator.partOf(variable, 0, word);
    return apply(EKvBinOp_And, operand, module().constants.uintValue(0xFFFF));
}

// ser.baudrate, point.x
Value CKvOperatorMgr::memberOf(const Value& whole, TextView name) const {
    if (whole.kind == EKvCodeGenValue_Object) {
        SrcItem* member = whole.item->as<CKvObject>()->findMember(name);
        if (!member) refuseMember(name);
        return Value::of(*member);
    }
    const CKvStructMember* member = orRefuse(operandType(whole.type).as<CKvStructType>()).findMember(name);
    if (!member) refuseMember(name);
    if (whole.isConstant()) constantAt(whole.constant, {required(member->type), member->offset}); // it must lie inside
    return partOf(whole, member->offset, required(member->type));
}

// A part of a variable is a variable at a known address and needs no code. Behind a reference the address is computed.
Value CKvOperatorMgr::partOf(const Value& whole, uint32_t offset, CKvTypeRoot& type) const {
    if (isConstantOf(EKvType_Pointer, whole)) return partOf(apply(EKvUnOp_Indir, whole), offset, type);
    CKvCodeGenMgr& generator = module().generator;
    std::optional<Value> room;
    CKvVariable& place = generator.placeOf(prepared(whole, room));
    if (!isReference(place)) return generator.partOf(place, offset, *module().keep(&type));
    CKvVariable& reference = createTemporary(type.modify(EKvModifyType_Reference));
    generator.createOffs(reference, place, module().constants.uintValue(offset));
    return reference;
}

Value CKvOperatorMgr::converted(const Value& value, CKvTypeRoot& type) const {
    if (isKnown(value)) return cast(value.constant, *module().keep(&type));
    CKvVariable& result = createTemporary(type);
    module().moves.move(result, value);
    return result;
}

// Nothing can be written to `x + 0`, nor to x by way of it.
Value CKvOperatorMgr::copied(const Value& value) const {
    CKvCodeGenMgr& generator = module().generator;
    if (value.isConstant() || (value.variable() && temporaryAround(*value.variable()) == value.variable()))
        return value;
    CKvTypeRoot& type = operandType(value.type);
    if (type.size > module().dataAddressSize) return converted(value, type);
    std::optional<Value> room;
    CKvVariable& copy = createTemporary(type);
    generator.createRegLoad(prepared(value, room), EKvReg_A);
    generator.createRegSetResult(copy);
    return copy;
}

HRESULT CKvOperatorMgr::CodeGenUnaryOperator(EKvUnOp kind, IKvCodeGenValue* value) {
    return com::guard([&] { *own(value) = apply(kind, required(own(value))); });
}

HRESULT CKvOperatorMgr::CodeGenBinaryOperator(EKvBinOp kind, IKvCodeGenValue* left, IKvCodeGenValue* right) {
    return com::guard([&] { *own(left) = apply(kind, required(own(left)), required(own(right))); });
}

HRESULT CKvOperatorMgr::CodeGenRelationalOperator(EKvRelOp kind, IKvCodeGenValue* left, IKvCodeGenValue* right) {
    return com::guard([&] { *own(left) = apply(kind, required(own(left)), required(own(right))); });
}

HRESULT CKvOperatorMgr::CodeGenMemberOperator(IKvCodeGenValue* value, BSTR name) {
    return com::guard([&] { *own(value) = memberOf(required(own(value)), terminatedText(name)); });
}

HRESULT CKvOperatorMgr::CodeGenOffsetOperator(IKvCodeGenValue* value, ULONG_PTR offset, IKvType* type) {
    return com::guard([&] { *own(value) = partOf(required(own(value)), uint32_t(offset), required(own(type))); });
}

HRESULT CKvOperatorMgr::CodeGenCastOperator(IKvCodeGenValue* value, IKvType* type) {
    return com::guard([&] { *own(value) = converted(required(own(value)), required(own(type))); });
}

}
