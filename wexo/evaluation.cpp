#include "wexo/evaluation.h"

#include "common/model/passed_arrays.h"
#include "common/pcode/arithmetic.h"
#include "system/bytes.h"

#include <algorithm>

namespace wexo {

using enum WatchInstrKind;

const Ref<IKvValue>& Evaluation::Operand::value() const {
    if (failure) throw *failure;
    return constant;
}

std::optional<Read> Evaluation::run() {
    while (cursor_ < program_->instructions.size())
        if (std::optional<Read> read = execute(program_->instructions[cursor_++])) return read;
    top().value();
    return {};
}

// A register may hold more than the expression's type does: 200 + 100 of two Bytes is 300, and 5 - 10 is -5.
WatchValue Evaluation::result() const {
    WatchValue result = stack_.back();
    const EKvType kind = KindOf(typeOf(result.constant));
    const bool isComputed = result.kind == EKvWatchValue_Dynamic && (kind == EKvType_Int32 || kind == EKvType_UInt32);
    if (!isComputed || sizeOf(program_->type) == 4) return result;
    const LONG number = database_.toLong(result.constant);
    result.constant = valueOfNumber(program_->type, number);
    if (database_.toLong(result.constant) != number)
        result.constant = valueOfNumber(database_.simple(EKvType_Int32), number);
    return result;
}

std::optional<Read> Evaluation::execute(const WatchInstr& instruction) {
    switch (instruction.kind) {
    case Swap:
        if (stack_.size() < 2) ThrowError(errors::invalidState, "not enough arguments on stack for a swap");
        std::swap(stack_.end()[-1], stack_.end()[-2]);
        return {};
    case PushConst: stack_.push_back({WatchValue::ofConstant(instruction.constant)}); return {};
    case ReadMemory:
        return startRead({EKvWatchValue_Address, instruction.type, instruction.number, instruction.item},
                         instruction.type);
    case ReadProperty: return startPropertyRead(instruction);
    case ReadHeader: {
        const Ref<IKvType> type = database_.simple(EKvType_UInt16);
        return startRead(WatchValue::at(addressIn(top().constant), type), type);
    }
    case Unary:
        if (instruction.op == EKvUnOp_Deref && !top().failure && isReference(typeOf(top().constant))) {
            WatchValue value = WatchValue::at(addressIn(top().constant), typeBehind(top().constant, instruction));
            value.item = top().item;
            stack_.pop_back();
            tellsCapacity_ = !instruction.type;
            return startRead(value, value.type);
        }
        [[fallthrough]];
    default: stack_.push_back(compute(instruction)); return {};
    }
}

// What lies in an array that was passed may be larger or smaller than the parameter says.
Ref<IKvType> Evaluation::typeBehind(const Ref<IKvValue>& reference, const WatchInstr& instruction) const {
    if (!instruction.type) return database_.stringOf(UINT8_MAX);
    const Ref<IKvType> target = targetOf(typeOf(reference));
    const EKvType kind = KindOf(target);
    return kind == EKvType_String || kind == EKvType_ArrayB ? target : instruction.type;
}

static size_t operandCount(WatchInstrKind kind) {
    switch (kind) {
    case Conditional: return 3;
    case Binary:
    case Integers:
    case Logical:
    case Relational:
    case PassedArray: return 2;
    default: return 1;
    }
}

Evaluation::Operand Evaluation::compute(const WatchInstr& instruction) {
    const size_t count = operandCount(instruction.kind);
    if (stack_.size() < count) ThrowError(errors::invalidState, "not enough arguments on stack");
    Operand result{{.kind = EKvWatchValue_Dynamic}};
    try {
        result.constant = valueOf(instruction, std::span(stack_).last(count));
    } catch (const com::ComError& failure) {
        result.failure = failure;
    }
    stack_.resize(stack_.size() - count);
    return result;
}

Ref<IKvValue> Evaluation::valueOf(const WatchInstr& instruction, Operands operands) const {
    const Ref<IKvValue>& first = operands[0].value();
    switch (instruction.kind) {
    case Unary: return unary(instruction, first);
    case Binary: return binary(EKvBinOp(instruction.op), first, operands[1].value());
    case Integers: return integers(instruction, first, operands[1].value());
    case Logical: {
        const bool isDecided = database_.isTrue(first) == (instruction.op == EKvBinOp_Or);
        return valueOfNumber(instruction.type, database_.isTrue(isDecided ? first : operands[1].value()));
    }
    case Relational: return database_.truth(compare(instruction, first, operands[1].value()));
    case Conditional: return operands[database_.isTrue(first) ? 1 : 2].value();
    case PassedArray: return passedArray(first, instruction.type, operands[1].value());
    case Offset:
        return com::call(operators_, &IKvOperatorMgr::ConstOffsetOperator, first.get(), instruction.number,
                         instruction.type.get());
    default: return com::call(*database_.moves, &IKvMoveMgr::Cast, first.get(), instruction.type.get());
    }
}

Ref<IKvValue> Evaluation::unary(const WatchInstr& instruction, const Ref<IKvValue>& operand) const {
    if (instruction.op == EKvUnOp_Deref) return operand; // a part of what was read whole: (c ? s : t).x
    if (instruction.op == EKvUnOp_Addr && isReference(typeOf(operand)))
        return valueOfNumber(instruction.type, addressIn(operand));
    return com::call(operators_, &IKvOperatorMgr::ConstUnaryOperator, EKvUnOp(instruction.op), operand.get());
}

Ref<IKvValue> Evaluation::binary(EKvBinOp op, Ref<IKvValue> left, Ref<IKvValue> right) const {
    if (op == EKvBinOp_Idx) return element(left, right);
    const Ref<IKvValue> result = com::call(operators_, &IKvOperatorMgr::ConstBinaryOperator, op,
                                           asText(left, false).get(), asText(right, false).get());
    return isReference(typeOf(result)) ? pointerFor(result) : result;
}

Ref<IKvValue> Evaluation::element(const Ref<IKvValue>& whole, const Ref<IKvValue>& index) const {
    const Ref<IKvType> type = isReference(typeOf(whole)) ? targetOf(typeOf(whole)) : typeOf(whole);
    const LONG number = database_.toLong(index);
    checkIndex(type, number);
    if (KindOf(type) == EKvType_String)
        return com::call(operators_, &IKvOperatorMgr::ConstOffsetOperator, whole.get(), characterOffset(number),
                         database_.simple(EKvType_Int8).get());
    return com::call(operators_, &IKvOperatorMgr::ConstBinaryOperator, EKvBinOp_Idx, whole.get(), index.get());
}

Ref<IKvValue> Evaluation::passedArray(const Ref<IKvValue>& reference, const Ref<IKvType>& parameterType,
                                      const Ref<IKvValue>& header) const {
    const auto type = TypeOfPassedArray(*database_.module, parameterType, uint16_t(database_.toLong(header)));
    if (!type) refuse("it refers to no array yet");
    return valueOfNumber(modified(type, EKvModifyType_Reference), addressIn(reference));
}

// What a register of the device holds, in its low 16 bits if it has no more.
uint32_t Evaluation::inRegister(const Ref<IKvValue>& value, const Ref<IKvType>& type) const {
    const uint32_t number = uint32_t(database_.toLong(value));
    if (database_.hasWideRegisters || sizeOf(type) == 4) return number;
    return com::get(*type, &IKvType::get_IsSignedType) ? uint32_t(int16_t(number)) : uint16_t(number);
}

static uint32_t calculate(EKvBinOp op, uint32_t a, uint32_t b, bool isSigned) {
    switch (op) {
    case EKvBinOp_Add: return a + b;
    case EKvBinOp_Sub: return a - b;
    case EKvBinOp_Mul: return a * b;
    case EKvBinOp_Shl: return a << (b & 31);
    case EKvBinOp_Shr: return a >> (b & 31);
    case EKvBinOp_And: return a & b;
    case EKvBinOp_Xor: return a ^ b;
    case EKvBinOp_Or: return a | b;
    default: break;
    }
    if (b == 0) ThrowError(errors::invalidParameter, "integer division by zero");
    if (op == EKvBinOp_Div) return isSigned ? pcode::divideSigned(a, b) : a / b;
    return isSigned ? pcode::moduloSigned(a, b) : a % b;
}

Ref<IKvValue> Evaluation::integers(const WatchInstr& instruction, const Ref<IKvValue>& left,
                                   const Ref<IKvValue>& right) const {
    const Ref<IKvType>& type = instruction.type;
    const bool isSigned = com::get(*type, &IKvType::get_IsSignedType);
    const uint32_t result =
        calculate(EKvBinOp(instruction.op), inRegister(left, type), inRegister(right, type), isSigned);
    return valueOfNumber(
        database_.hasWideRegisters ? database_.simple(isSigned ? EKvType_Int32 : EKvType_UInt32) : type, result);
}

bool Evaluation::compare(const WatchInstr& instruction, const Ref<IKvValue>& left, const Ref<IKvValue>& right) const {
    const EKvRelOp relation = EKvRelOp(instruction.op);
    const bool isShort = instruction.number;
    if (!instruction.type)
        return com::call(operators_, &IKvOperatorMgr::ConstRelationalOperator, relation, asText(left, isShort).get(),
                         asText(right, isShort).get());
    uint32_t a = inRegister(left, instruction.type), b = inRegister(right, instruction.type);
    if (isShort) a = uint16_t(a), b = uint16_t(b);
    const bool isLess = com::get(*instruction.type, &IKvType::get_IsSignedType) ? int32_t(a) < int32_t(b) : a < b;
    switch (relation) {
    case EKvRelOp_Eq: return a == b;
    case EKvRelOp_Ne: return a != b;
    case EKvRelOp_Lt: return isLess;
    case EKvRelOp_Le: return isLess || a == b;
    case EKvRelOp_Gt: return !isLess && a != b;
    default: return !isLess;
    }
}

// The model takes an array of characters for a literal, whose last one doesn't count. Here all do, zeros too.
Ref<IKvValue> Evaluation::asText(const Ref<IKvValue>& value, bool endsAtZero) const {
    if (!com::get(*typeOf(value), &IKvType::get_IsCharArrayType)) return value;
    const std::string_view all = textOf(bytesOf(*value)), text = all.substr(0, endsAtZero ? all.find('\0') : all.npos);
    return com::call(*database_.constants, &IKvConstMgr::CreateStringValue, text.data(), text.size());
}

Read Evaluation::startRead(WatchValue value, const Ref<IKvType>& type) {
    value.constant = com::make<CKvValue>(type.get(), nullptr);
    stack_.push_back({std::move(value)});
    return {stack_.back().address, sizeOf(type), KindOf(type) == EKvType_String, {}};
}

Read Evaluation::startPropertyRead(const WatchInstr& instruction) {
    const Ref<IKvProperty> property = instruction.item.as<IKvProperty>();
    const Ref<IKvFunction> getter = com::get(*property, &IKvProperty::get_Getter);
    if (!getter) refuse("cannot read write-only property");
    const Ref<IKvType> ownType = com::get(*property, &IKvProperty::get_Type);
    Read read = startRead({EKvWatchValue_Property, ownType, instruction.number, property}, instruction.type);
    read.getter = com::get(*getter, &IKvFunction::get_Syscall);
    return read;
}

// Before its Dim, a string's length is whatever lay there, and the reader brings that many characters.
void Evaluation::takeAnswer(std::span<const BYTE> bytes) {
    const bool tellsCapacity = std::exchange(tellsCapacity_, false);
    if (tellsCapacity && bytes.size() > 1) {
        top().type = database_.stringOf(bytes[1]);
        top().constant = com::make<CKvValue>(top().type.get(), nullptr);
    }
    const Ref<IKvValue>& value = top().constant;
    const std::span<BYTE> room = bytesOf(*value);
    std::copy_n(bytes.begin(), std::min(bytes.size(), room.size()), room.begin());
    if (const Ref<IKvStringType> string = typeOf(value).as<IKvStringType>())
        room[0] = BYTE(std::min<ULONG_PTR>(room[0], com::get(*string, &IKvStringType::get_MaxLength)));
}

// An operand that was made inside a sizeof and is used outside of it has no instructions.
Evaluation::Operand& Evaluation::top() {
    if (stack_.empty()) ThrowError(errors::invalidState, "not enough arguments on stack");
    return stack_.back();
}

}
