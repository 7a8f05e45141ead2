#include "wexo/basic_constants.h"

#include "common/basic/constants.h"
#include "common/model/value.h"

#include <cmath>
#include <cstring>

namespace wexo {

using basic::ConstantAsInteger;
using basic::ConstantAsReal;
using enum basic::Operator;

// In the order of EKvBinOp and EKvRelOp.
static constexpr basic::Operator binaryOperators[] = {plus,      minus,      times,  divide, modulo,
                                                      shiftLeft, shiftRight, bitAnd, bitXor, bitOr};
static constexpr basic::Operator comparisons[] = {equal, notEqual, less, lessEqual, greater, greaterEqual};

static std::optional<basic::Constant> numberIn(const Database& database, const Ref<IKvValue>& value) {
    const Ref<IKvType> type = typeOf(value);
    if (KindOf(type) == EKvType_Float) {
        float real = 0;
        std::memcpy(&real, bytesOf(*value).data(), sizeof real);
        return real;
    }
    if (!com::get(*modified(type, EKvModifyType_Operator), &IKvType::get_IsIntegerType)) return {};
    const LONG number = database.toLong(value);
    return KindOf(type) == EKvType_UInt32 ? int64_t(ULONG(number)) : int64_t(number);
}

static Ref<IKvValue> integer(const Database& database, std::optional<int64_t> number) {
    if (!number) refuse("integer division by zero");
    const LONG flags = EKvIntFlag_RangeCheck | (*number > INT32_MAX ? EKvIntFlag_Unsigned : 0);
    return database.asLiteral(com::call(*database.constants, &IKvConstMgr::CreateIntValueEx, *number, flags));
}

static Ref<IKvValue> real(const Database& database, std::optional<double> number) {
    if (!number) refuse("floating point division by zero");
    return com::call(*database.constants, &IKvConstMgr::CreateFloatValue, float(*number));
}

Ref<IKvValue> foldBasic(const Database& database, EKvUnOp op, const Ref<IKvValue>& operand) {
    const std::optional<basic::Constant> number = numberIn(database, operand);
    if (!number) return nullptr;
    if (std::holds_alternative<float>(*number)) return real(database, -ConstantAsReal(*number));
    return integer(database, foldPrefix(op == EKvUnOp_Minus ? minus : bitNot, ConstantAsInteger(*number)));
}

Ref<IKvValue> foldBasic(const Database& database, EKvBinOp op, const Ref<IKvValue>& left, const Ref<IKvValue>& right) {
    const std::optional<basic::Constant> first = numberIn(database, left), second = numberIn(database, right);
    if (!first || !second) return nullptr;
    const basic::Operator operation = binaryOperators[op];
    if (std::holds_alternative<float>(*first) || std::holds_alternative<float>(*second))
        return real(database, foldReals(operation, ConstantAsReal(*first), ConstantAsReal(*second)));
    return integer(database, foldIntegers(operation, ConstantAsInteger(*first), ConstantAsInteger(*second)));
}

Ref<IKvValue> foldBasic(const Database& database, EKvRelOp op, const Ref<IKvValue>& left, const Ref<IKvValue>& right) {
    const std::optional<basic::Constant> first = numberIn(database, left), second = numberIn(database, right);
    if (!first || !second) return nullptr;
    return database.truth(foldComparison(comparisons[op], *first, *second));
}

}
