#include "wexo/evaluation.h"

#include "system/bytes.h"

#include <algorithm>

namespace wexo {

using enum WatchInstrKind;

std::optional<Read> Evaluation::run() {
    while (cursor_ < program_->instructions.size())
        if (std::optional<Read> read = execute(program_->instructions[cursor_++])) return read;
    return {};
}

std::optional<Read> Evaluation::execute(const WatchInstr& instruction) {
    switch (instruction.kind) {
    case Swap:
        if (stack_.size() < 2) ThrowError(errors::invalidState, "not enough arguments on stack for a swap");
        std::swap(stack_.end()[-1], stack_.end()[-2]);
        return {};
    case PushConst: stack_.push_back(WatchValue::ofConstant(instruction.constant)); return {};
    case ReadMemory:
        return startRead({EKvWatchValue_Address, instruction.type, instruction.number, instruction.item},
                         instruction.type);
    case ReadProperty: return startPropertyRead(instruction);
    case Unary:
        if (instruction.op == EKvUnOp_Deref && isReference(typeOf(top())))
            return startRead(WatchValue::at(addressIn(pop()), instruction.type), instruction.type);
        [[fallthrough]];
    default: stack_.push_back({.kind = EKvWatchValue_Dynamic, .constant = compute(instruction)}); return {};
    }
}

Ref<IKvValue> Evaluation::compute(const WatchInstr& instruction) {
    const Ref<IKvValue> last = pop();
    switch (instruction.kind) {
    case Unary: return unary(instruction, last);
    case Binary: return binary(EKvBinOp(instruction.op), pop(), last);
    case Relational:
        return database_.truth(com::call(operators_, &IKvOperatorMgr::ConstRelationalOperator, EKvRelOp(instruction.op),
                                         asText(pop()).get(), asText(last).get()));
    case Conditional: {
        const Ref<IKvValue> middle = pop(), condition = pop();
        return com::call(operators_, &IKvOperatorMgr::IsEqual, condition.get(), database_.zero().get()) ? last : middle;
    }
    case Offset:
        return com::call(operators_, &IKvOperatorMgr::ConstOffsetOperator, last.get(), instruction.number,
                         instruction.type.get());
    default: return com::call(*database_.moves, &IKvMoveMgr::Cast, last.get(), instruction.type.get());
    }
}

Ref<IKvValue> Evaluation::unary(const WatchInstr& instruction, const Ref<IKvValue>& operand) const {
    if (instruction.op == EKvUnOp_Deref) return operand; // a part of what was read whole: (c ? s : t).x
    if (instruction.op == EKvUnOp_Addr && isReference(typeOf(operand)))
        return valueOfNumber(instruction.type, addressIn(operand));
    return com::call(operators_, &IKvOperatorMgr::ConstUnaryOperator, EKvUnOp(instruction.op), operand.get());
}

Ref<IKvValue> Evaluation::binary(EKvBinOp op, Ref<IKvValue> left, Ref<IKvValue> right) const {
    if (op != EKvBinOp_Idx) left = asText(left), right = asText(right);
    const Ref<IKvValue> result =
        com::call(operators_, &IKvOperatorMgr::ConstBinaryOperator, op, left.get(), right.get());
    return op != EKvBinOp_Idx && isReference(typeOf(result)) ? pointerFor(result) : result;
}

// The model takes an array of characters for a literal, which fills it. In the device, the text ends at its zero.
Ref<IKvValue> Evaluation::asText(const Ref<IKvValue>& value) const {
    if (!com::get(*typeOf(value), &IKvType::get_IsCharArrayType)) return value;
    const std::string_view all = textOf(bytesOf(*value)), text = all.substr(0, all.find('\0'));
    return com::call(*database_.constants, &IKvConstMgr::CreateStringValue, text.data(), text.size());
}

Read Evaluation::startRead(WatchValue value, const Ref<IKvType>& type) {
    value.constant = com::make<CKvValue>(type.get(), nullptr);
    stack_.push_back(std::move(value));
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
    const Ref<IKvValue>& value = top();
    const std::span<BYTE> room = bytesOf(*value);
    std::copy_n(bytes.begin(), std::min(bytes.size(), room.size()), room.begin());
    if (const Ref<IKvStringType> string = typeOf(value).as<IKvStringType>())
        room[0] = BYTE(std::min<ULONG_PTR>(room[0], com::get(*string, &IKvStringType::get_MaxLength)));
}

// An operand that was made inside a sizeof and is used outside of it has no instructions.
const Ref<IKvValue>& Evaluation::top() const {
    if (stack_.empty()) ThrowError(errors::invalidState, "not enough arguments on stack");
    return stack_.back().constant;
}

Ref<IKvValue> Evaluation::pop() {
    const Ref<IKvValue> value = top();
    stack_.pop_back();
    return value;
}

}
