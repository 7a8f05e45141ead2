#include "wexo/rules.h"

#include "common/basic/constants.h"
#include "common/basic/truths.h"
#include "common/c/typing.h"
#include "common/model/value.h"

#include <cstring>

namespace wexo {

bool Rules::asksForTruths(EKvBinOp op, const Operand& left, const Operand& right) const {
    const bool areConstants = left.is(EKvWatchValue_Const) && right.is(EKvWatchValue_Const);
    const bool areTruths = left.valueKind() == EKvType_Bool && right.valueKind() == EKvType_Bool;
    return (op == EKvBinOp_And || op == EKvBinOp_Or) && areTruths && !areConstants;
}

Ref<IKvType> Rules::operandType(const Operand& operand) const {
    if (operand.registerType) return operand.registerType;
    const EKvType kind = operand.valueKind();
    if (!operand.is(EKvWatchValue_Const) || kind < EKvType_Int8 || kind > EKvType_UInt32) return operand.type;
    const LONG flags = kind == EKvType_UInt32 ? EKvIntFlag_Unsigned : 0; // the smallest that holds the number
    return typeOf(
        com::call(*database_.constants, &IKvConstMgr::CreateIntValueEx, database_.toLong(operand.constant), flags));
}

ShortInteger Rules::inRegister(const Operand& operand) const {
    const auto signIf = [](bool hasSign) { return hasSign ? UpperHalf::sign : UpperHalf::zeros; };
    if (operand.is(EKvWatchValue_Const)) return {signIf(database_.toLong(operand.constant) < 0), true};
    if (operand.upperHalf == UpperHalf::anything) return {operand.upperHalf, false};
    const Ref<IKvType> type = operand.registerType ? operand.registerType : operand.valueType();
    return {signIf(com::get(*type, &IKvType::get_IsSignedType)), false};
}

bool Rules::meetAsWords(EKvRelOp op, const Operand& left, const Operand& right) const {
    return MeetAsWords(op, inRegister(left), inRegister(right));
}

ULONG_PTR Rules::measure(const Ref<IKvType>& type) const { return kc::SizeofType(*type); }

Ref<IKvValue> Rules::fold(EKvUnOp, IKvUnaryOperator& model, const Ref<IKvValue>& operand) const {
    return database_.asLiteral(com::call(model, &IKvUnaryOperator::ConstOperator, operand.get()));
}

Ref<IKvValue> Rules::fold(EKvBinOp, IKvBinaryOperator& model, const Ref<IKvValue>& left,
                          const Ref<IKvValue>& right) const {
    const Ref<IKvValue> folded = com::call(model, &IKvBinaryOperator::ConstOperator, left.get(), right.get());
    return isReference(typeOf(folded)) ? pointerFor(folded) : database_.asLiteral(folded);
}

Ref<IKvValue> Rules::fold(EKvRelOp, IKvRelationalOperator& model, const Ref<IKvValue>& left,
                          const Ref<IKvValue>& right) const {
    return database_.truth(com::call(model, &IKvRelationalOperator::ConstOperator, left.get(), right.get()));
}

namespace {

using basic::ConstantAsInteger;
using basic::ConstantAsReal;
using enum basic::Operator;

// In the order of EKvBinOp and EKvRelOp.
constexpr basic::Operator binaryOperators[] = {plus,      minus,      times,  divide, modulo,
                                               shiftLeft, shiftRight, bitAnd, bitXor, bitOr};
constexpr basic::Operator comparisons[] = {equal, notEqual, less, lessEqual, greater, greaterEqual};

// A client may name any number.
basic::Operator operatorOf(EKvBinOp op) {
    return size_t(op) < std::size(binaryOperators) ? binaryOperators[op] : basic::Operator::none;
}

basic::Meaning meaningOf(const Operand& operand) {
    using enum basic::Meaning;
    if (operand.valueKind() != EKvType_Bool) return number;
    return (operand.is(EKvWatchValue_Const) ? operand.isDecision : !operand.registerType) ? boolean : truth;
}

class BasicRules final : public Rules {
public:
    using Rules::Rules;

    bool negatesTruth(const Operand& operand) const override { return asksForTruth(bitNot, meaningOf(operand)); }
    bool asksForTruths(EKvBinOp op, const Operand& left, const Operand&) const override {
        return asksForTruth(operatorOf(op), meaningOf(left));
    }
    bool joinsTruths(EKvBinOp op, const Operand& left, const Operand& right) const override {
        return basic::joinsTruths(operatorOf(op), meaningOf(left), meaningOf(right));
    }
    EKvType logicalKind() const override { return EKvType_Bool; }

    Ref<IKvType> operandType(const Operand& operand) const override {
        const bool isTruth = !operand.registerType && operand.valueKind() == EKvType_Bool;
        return isTruth ? database_.simple(EKvType_Int8) : Rules::operandType(operand);
    }
    Ref<IKvType> registerType(const Ref<IKvType>& type) const override {
        if (!database_.hasWideRegisters) return type;
        return database_.simple(com::get(*type, &IKvType::get_IsSignedType) ? EKvType_Int32 : EKvType_UInt32);
    }
    bool takesShortcuts() const override { return false; }
    bool meetAsWords(EKvRelOp, const Operand&, const Operand&) const override { return false; }
    ULONG_PTR measure(const Ref<IKvType>& type) const override { return sizeOf(type); }

    // The compiler computes constants in 64 bits, and the result must fit into 32.
    Ref<IKvValue> fold(EKvUnOp op, IKvUnaryOperator& model, const Ref<IKvValue>& operand) const override {
        const Number number = numberIn(operand);
        if (!number) return Rules::fold(op, model, operand);
        if (std::holds_alternative<float>(*number)) return real(-ConstantAsReal(*number));
        return integer(foldPrefix(op == EKvUnOp_Minus ? minus : bitNot, ConstantAsInteger(*number)));
    }
    Ref<IKvValue> fold(EKvBinOp op, IKvBinaryOperator& model, const Ref<IKvValue>& left,
                       const Ref<IKvValue>& right) const override {
        const Number first = numberIn(left), second = numberIn(right);
        if (!first || !second) return Rules::fold(op, model, left, right);
        const basic::Operator operation = operatorOf(op);
        if (std::holds_alternative<float>(*first) || std::holds_alternative<float>(*second))
            return real(foldReals(operation, ConstantAsReal(*first), ConstantAsReal(*second)));
        return integer(foldIntegers(operation, ConstantAsInteger(*first), ConstantAsInteger(*second)));
    }
    Ref<IKvValue> fold(EKvRelOp op, IKvRelationalOperator& model, const Ref<IKvValue>& left,
                       const Ref<IKvValue>& right) const override {
        const Number first = numberIn(left), second = numberIn(right);
        if (!first || !second) return Rules::fold(op, model, left, right);
        return database_.truth(foldComparison(comparisons[op], *first, *second));
    }

private:
    using Number = std::optional<basic::Constant>;

    Number numberIn(const Ref<IKvValue>& value) const {
        const Ref<IKvType> type = typeOf(value);
        if (KindOf(type) == EKvType_Float) {
            float real = 0;
            std::memcpy(&real, bytesOf(*value).data(), sizeof real);
            return real;
        }
        if (!com::get(*modified(type, EKvModifyType_Operator), &IKvType::get_IsIntegerType)) return {};
        const LONG number = database_.toLong(value);
        return KindOf(type) == EKvType_UInt32 ? int64_t(ULONG(number)) : int64_t(number);
    }

    Ref<IKvValue> integer(std::optional<int64_t> number) const {
        if (!number) refuse("integer division by zero");
        const LONG flags = EKvIntFlag_RangeCheck | (*number > INT32_MAX ? EKvIntFlag_Unsigned : 0);
        return database_.asLiteral(com::call(*database_.constants, &IKvConstMgr::CreateIntValueEx, *number, flags));
    }

    Ref<IKvValue> real(std::optional<double> number) const {
        if (!number) refuse("floating point division by zero");
        return com::call(*database_.constants, &IKvConstMgr::CreateFloatValue, float(*number));
    }
};

}

std::unique_ptr<const Rules> rulesOf(const Names& names, const Database& database) {
    if (names.isBasic()) return std::make_unique<BasicRules>(database);
    return std::make_unique<Rules>(database);
}

}
