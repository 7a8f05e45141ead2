#include "modra/codegen/operators/float_operators.h"

#include "modra/codegen/generator.h"
#include "modra/codegen/moves/casts.h"
#include "modra/items/constants.h"
#include "modra/module/module.h"
#include "modra/types/type_manager.h"

#include <cmath>

namespace modra {

static float compute(EKvBinOp kind, float x, float y) {
    switch (kind) {
    case EKvBinOp_Add: return x + y;
    case EKvBinOp_Sub: return x - y;
    case EKvBinOp_Mul: return x * y;
    default:
        if (y == 0) ThrowError(errors::invalidParameter, "floating point division by zero");
        return x / y;
    }
}

CKvTypeRoot& CKvUnaryArithmeticOperator_f::resultType(CKvTypeRoot&) const {
    return module().types.simple(EKvType_Float);
}

Constant CKvUnaryArithmeticOperator_f::fold(const Constant& operand) const {
    return module().constants.floatValue(-toFloat(operand));
}

void CKvUnaryArithmeticOperator_f::generate(CKvVariable& target, const Value& operand) const {
    module().generator.createStdCall(EKvStdFunc_fneg, &target, {operand});
}

CKvTypeRoot& CKvBinaryArithmeticOperator_f::resultType(CKvTypeRoot&, CKvTypeRoot&) const {
    return module().types.simple(EKvType_Float);
}

Constant CKvBinaryArithmeticOperator_f::fold(const Constant& left, const Constant& right) const {
    return module().constants.floatValue(compute(kind, toFloat(left), toFloat(right)));
}

void CKvBinaryArithmeticOperator_f::generate(CKvVariable& target, const Value& left, const Value& right) const {
    static constexpr EKvStdFunc functions[] = {EKvStdFunc_fadd, EKvStdFunc_fsub, EKvStdFunc_fmul, EKvStdFunc_fdiv};
    module().generator.createStdCall(functions[kind], &target, {left, right});
}

// A watch may read what is no number: 0 / 0. The device takes that for less than anything.
std::partial_ordering CKvRelationalOperator_f::order(const Constant& left, const Constant& right) const {
    const float x = toFloat(left), y = toFloat(right);
    if (std::isnan(x)) return std::partial_ordering::less;
    return std::isnan(y) ? std::partial_ordering::greater : x <=> y;
}

void CKvRelationalOperator_f::generate(const Value& left, const Value& right) const {
    module().generator.createStdCall(EKvStdFunc_fcmp, nullptr, {left, right});
}

}
