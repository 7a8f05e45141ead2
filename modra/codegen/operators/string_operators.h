#pragma once
// Joining and comparing. An array of characters, such as a literal, counts as a string.

#include "modra/codegen/operators/operator.h"

namespace modra {

class CKvAddOperator_str final : public BinaryOperator {
public:
    explicit CKvAddOperator_str(Owner& owner) : BinaryOperator(owner, EKvBinOp_Add) {}

    EKvTacStage stage() const override { return EKvTacStage_Hi; }
    bool isCommutative() const override { return false; }
    CKvTypeRoot& resultType(CKvTypeRoot& left, CKvTypeRoot& right) const override;
    CKvTypeRoot& resultTypeOf(const Value& left, const Value& right) const;
    Constant fold(const Constant& left, const Constant& right) const override;
    void generate(CKvVariable& target, const Value& left, const Value& right) const override;
};

class CKvRelationalOperator_str final : public RelationalOperator {
public:
    using RelationalOperator::RelationalOperator;

    EKvTacStage stage() const override { return EKvTacStage_Hi; }
    void generate(const Value& left, const Value& right) const override;

private:
    std::partial_ordering order(const Constant& left, const Constant& right) const override;
};

}
