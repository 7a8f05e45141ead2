#include "basko/parser/constant.h"

#include "basko/parser/model.h"
#include "common/model/value.h"

#include <cmath>
#include <cstring>

namespace kb {
namespace {

using basic::ConstantAsInteger;
using basic::ConstantAsReal;
using basic::Operator;

// Forty constants that each join the one before to itself would fill any memory.
constexpr size_t longestText = 0x10000;

TMaybeConstant integer(std::optional<int64_t> value) {
    if (!value || *value < INT32_MIN || *value > int64_t(UINT32_MAX)) return {};
    return TConstant{*value};
}

TMaybeConstant real(std::optional<double> value) {
    if (!value || !std::isfinite(float(*value))) return {};
    return TConstant{float(*value)};
}

TConstant boolean(bool value) { return {int64_t(value), Meaning::boolean}; }
bool isTrue(const TConstant& constant) { return ConstantAsInteger(constant.value) != 0; }
bool isReal(const TConstant& constant) { return std::holds_alternative<float>(constant.value); }
bool isText(const TConstant& constant) { return std::holds_alternative<std::string>(constant.value); }

// "Not RELEASE And verbose" may be decided by its left side alone.
TMaybeConstant foldLogical(Operator operation, const TConstant& left, const TMaybeConstant& right) {
    if (isTrue(left) == (operation == Operator::bitOr)) return left;
    if (!right || isText(*right)) return {};
    return boolean(isTrue(*right));
}

TMaybeConstant foldNumbers(Operator operation, const TConstant& left, const TConstant& right) {
    if (isText(left) || isText(right)) return {};
    if (isReal(left) || isReal(right))
        return real(foldReals(operation, ConstantAsReal(left.value), ConstantAsReal(right.value)));
    TMaybeConstant result =
        integer(foldIntegers(operation, ConstantAsInteger(left.value), ConstantAsInteger(right.value)));
    if (joinsTruths(operation, left.meaning, right.meaning)) result->meaning = Meaning::truth;
    return result;
}

template <class Number> Number read(std::span<const BYTE> bytes) {
    Number number = 0;
    std::memcpy(&number, bytes.data(), std::min(bytes.size(), sizeof number));
    return number;
}

TMaybeConstant constantOf(IKvValue& value) {
    const std::span<const BYTE> bytes = bytesOf(value);
    const Ref<IKvType> type = com::get(value, &IKvValue::get_Type);
    switch (KindOf(type)) {
    case EKvType_Bool: return boolean(read<uint8_t>(bytes));
    case EKvType_Int8: return integer(read<int8_t>(bytes));
    case EKvType_Int16: return integer(read<int16_t>(bytes));
    case EKvType_Int32: return integer(read<int32_t>(bytes));
    case EKvType_UInt8:
    case EKvType_UInt16:
    case EKvType_UInt32: return integer(read<uint32_t>(bytes));
    case EKvType_Float: return real(read<float>(bytes));
    case EKvType_Array:
        if (bytes.empty() || !com::get(*type, &IKvType::get_IsCharArrayType)) return {};
        return TConstant{basic::EscapeString({reinterpret_cast<const char*>(bytes.data()), bytes.size() - 1})};
    default: return {};
    }
}

}

TMaybeConstant FoldUnary(Operator operation, TMaybeConstant operand) {
    if (!operand || operation == Operator::plus) return operand;
    if (isText(*operand)) return {};
    if (asksForTruth(operation, operand->meaning)) return boolean(!isTrue(*operand));
    if (!isReal(*operand)) return integer(foldPrefix(operation, ConstantAsInteger(operand->value)));
    return operation == Operator::minus ? real(-ConstantAsReal(operand->value)) : std::nullopt;
}

TMaybeConstant FoldBinary(Operator operation, TMaybeConstant left, const TMaybeConstant& right) {
    if (!left) return {};
    if (asksForTruth(operation, left->meaning)) return foldLogical(operation, *left, right);
    if (!right) return {};
    if (levelOf(operation) == basic::comparisonLevel)
        return TConstant{int64_t(foldComparison(operation, left->value, right->value)), Meaning::truth};

    auto* head = std::get_if<std::string>(&left->value);
    const auto* tail = std::get_if<std::string>(&right->value);
    if (operation != Operator::plus || !head || !tail) return foldNumbers(operation, *left, *right);
    if (head->size() + tail->size() > longestText) return {};
    *head += *tail;
    return left;
}

TMaybeConstant FoldCall(std::string_view procedure, const TConstant& argument) {
    std::optional<basic::Constant> result = basic::foldCall(procedure, argument.value);
    if (!result) return {};
    const auto* number = std::get_if<int64_t>(&*result);
    return number ? integer(*number) : TConstant{std::move(*result)};
}

Ref<IKvValue> CreateValue(IKvConstMgr& constants, IKvTypeMgr& types, const TConstant& constant) {
    if (const auto* text = std::get_if<std::string>(&constant.value)) {
        std::string bytes;
        if (!basic::UnescapeString(*text, bytes)) bytes = *text;
        return com::call(constants, &IKvConstMgr::CreateLiteralValue, bytes.data(), bytes.size(), VARIANT_FALSE);
    }
    if (const auto* number = std::get_if<float>(&constant.value))
        return com::call(constants, &IKvConstMgr::CreateFloatValue, *number);

    const int64_t number = std::get<int64_t>(constant.value);
    if (constant.meaning == Meaning::boolean)
        return com::make<CKvValue>(com::call(types, &IKvTypeMgr::GetSimpleType, EKvType_Bool).get(), &number);
    return com::call(constants, number > INT32_MAX ? &IKvConstMgr::CreateUIntValue : &IKvConstMgr::CreateIntValue,
                     LONG(number));
}

TMaybeConstant ConstantOf(IKvConstItem& item) {
    const Ref<IKvValue> value = com::get(item, &IKvConstItem::get_Value);
    TMaybeConstant constant = value ? constantOf(*value) : std::nullopt;
    if (constant && constant->meaning == Meaning::number && KindOf(TypeOf(item)) == EKvType_Bool)
        constant->meaning = Meaning::truth;
    return constant;
}

}
