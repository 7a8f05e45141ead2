#pragma once
// The machine has no instructions for floats: each operator is a standard function, whose call converts an integer.

#include "modra/codegen/operators/operator.h"

namespace modra {

class CKvUnaryArithmeticOperator_f final : public UnaryOperator {
public:
    explicit CKvUnaryArithmeticOperator_f(Owner& owner) : UnaryOperator(owner, EKvUnOp_Minus) {}

    EKvTacStage stage() const override { return EKvTacStage_Hi; }
    CKvTypeRoot& resultType(CKvTypeRoot& operand) const override;
    Constant fold(const Constant& operand) const override;
    void generate(CKvVariable& target, const Value& operand) const override;
};

class CKvBinaryArithmeticOperator_f final : public BinaryOperator {
public:
    using BinaryOperator::BinaryOperator;

    EKvTacStage stage() const override { return EKvTacStage_Hi; }
    CKvTypeRoot& resultType(CKvTypeRoot& left, CKvTypeRoot& right) const override;
    Constant fold(const Constant& left, const Constant& right) const override;
    void generate(CKvVariable& target, const Value& left, const Value& right) const override;
};

class CKvRelationalOperator_f final : public RelationalOperator {
public:
    using RelationalOperator::RelationalOperator;

    EKvTacStage stage() const override { return EKvTacStage_Hi; }
    void generate(const Value& left, const Value& right) const override;

private:
    std::partial_ordering order(const Constant& left, const Constant& right) const override;
};

}
