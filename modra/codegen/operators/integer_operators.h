#pragma once
// Integers are computed in 16 bits, or in 32 when an operand has them. Registers are as wide as a data address; what
// doesn't fit them is left to standard functions.

#include "modra/codegen/operators/operator.h"

namespace modra {

enum class Width : bool { i16, i32 };

class CKvUnaryArithmeticOperator_i final : public UnaryOperator {
public:
    CKvUnaryArithmeticOperator_i(Owner& owner, EKvUnOp kind, Width width) : UnaryOperator(owner, kind), width_(width) {}

    EKvTacStage stage() const override;
    CKvTypeRoot& resultType(CKvTypeRoot& operand) const override;
    Constant fold(const Constant& operand) const override;
    void generate(CKvVariable& target, const Value& operand) const override;

private:
    const Width width_;
};

class CKvBinaryArithmeticOperator_i final : public BinaryOperator {
public:
    // Only divisions and remainders have a signed form.
    CKvBinaryArithmeticOperator_i(Owner& owner, EKvBinOp kind, Width width, bool isSigned = false)
        : BinaryOperator(owner, kind), width_(width), isSigned_(isSigned) {}

    EKvTacStage stage() const override;
    CKvTypeRoot& resultType(CKvTypeRoot& left, CKvTypeRoot& right) const override;
    Constant fold(const Constant& left, const Constant& right) const override;
    void generate(CKvVariable& target, const Value& left, const Value& right) const override;

private:
    const Width width_;
    const bool isSigned_;
};

// Compares pointers too.
class CKvRelationalOperator_i final : public RelationalOperator {
public:
    CKvRelationalOperator_i(Owner& owner, EKvRelOp kind, Width width, bool isSigned = false)
        : RelationalOperator(owner, kind, isSigned), width_(width) {}

    EKvTacStage stage() const override;
    void generate(const Value& left, const Value& right) const override;

private:
    std::partial_ordering order(const Constant& left, const Constant& right) const override;

    const Width width_;
};

}
