#pragma once
// The machine has no instructions for floats: each operator is a standard function, whose call converts an integer.

#include "modra/codegen/operators/operator.h"

namespace modra {

class FloatMinusOperator final : public UnaryOperator {
public:
    explicit FloatMinusOperator(Owner& owner) : UnaryOperator(owner, EKvUnOp_Minus) {}

    EKvTacStage stage() const override { return EKvTacStage_Hi; }
    CKvTypeRoot& resultType(CKvTypeRoot& operand) const override;
    Constant fold(const Constant& operand) const override;
};

class FloatBinaryOperator final : public BinaryOperator {
public:
    using BinaryOperator::BinaryOperator;

    EKvTacStage stage() const override { return EKvTacStage_Hi; }
    CKvTypeRoot& resultType(CKvTypeRoot& left, CKvTypeRoot& right) const override;
    Constant fold(const Constant& left, const Constant& right) const override;
};

class FloatComparison final : public RelationalOperator {
public:
    using RelationalOperator::RelationalOperator;

    EKvTacStage stage() const override { return EKvTacStage_Hi; }

private:
    std::partial_ordering order(const Constant& left, const Constant& right) const override;
};

}
