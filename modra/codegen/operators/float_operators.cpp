#include "modra/codegen/operators/float_operators.h"

#include "modra/codegen/moves/casts.h"
#include "modra/items/constants.h"
#include "modra/module/module.h"
#include "modra/types/type_manager.h"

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

CKvTypeRoot& FloatMinusOperator::resultType(CKvTypeRoot&) const { return module().types.simple(EKvType_Float); }

Constant FloatMinusOperator::fold(const Constant& operand) const {
    return module().constants.floatValue(-toFloat(operand));
}

CKvTypeRoot& FloatBinaryOperator::resultType(CKvTypeRoot&, CKvTypeRoot&) const {
    return module().types.simple(EKvType_Float);
}

Constant FloatBinaryOperator::fold(const Constant& left, const Constant& right) const {
    return module().constants.floatValue(compute(kind, toFloat(left), toFloat(right)));
}

std::partial_ordering FloatComparison::order(const Constant& left, const Constant& right) const {
    return toFloat(left) <=> toFloat(right);
}

}
