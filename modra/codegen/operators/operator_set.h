#pragma once
// A module's operators, and which of them is for which operands.

#include "modra/codegen/operators/float_operators.h"
#include "modra/codegen/operators/integer_operators.h"
#include "modra/codegen/operators/pointer_operators.h"
#include "modra/codegen/operators/string_operators.h"

namespace modra {

class OperatorSet {
public:
    explicit OperatorSet(Owner& owner);

    // The types are those of `operandType`. Null where there is no such operator; E_INVALIDARG for no operation.
    UnaryOperator* select(EKvUnOp kind, const CKvTypeRoot& operand);
    BinaryOperator* select(EKvBinOp kind, const CKvTypeRoot& left, const CKvTypeRoot& right);
    RelationalOperator* select(EKvRelOp kind, const CKvTypeRoot& left, const CKvTypeRoot& right);

    const CKvAddOperator_str& concatenation() const { return join_; }

private:
    // The arrays are in the order of the operations' numbers.
    struct Integers {
        Integers(Owner& owner, Width width);

        BinaryOperator& select(EKvBinOp kind, bool isSigned);
        RelationalOperator& select(EKvRelOp kind, bool isSigned);

        CKvUnaryArithmeticOperator_i unary[2];
        CKvBinaryArithmeticOperator_i binary[10];
        CKvBinaryArithmeticOperator_i signedDivisions[2];
        CKvRelationalOperator_i comparisons[6];
        CKvRelationalOperator_i signedOrderings[4];
    };

    Integers& integersOf(uint32_t size) { return size == 4 ? i32_ : i16_; }
    BinaryOperator* indexing(const CKvTypeRoot& indexed);

    const CKvModule& module_;
    Integers i16_, i32_;
    CKvUnaryArithmeticOperator_f floatMinus_;
    CKvBinaryArithmeticOperator_f floatBinary_[4];
    CKvRelationalOperator_f floatComparisons_[6];
    CKvAddOperator_str join_;
    CKvRelationalOperator_str stringComparisons_[6];
    CKvAddrOperator address_;
    CKvIndirOperator indirection_;
    CKvAddOperator_ptr_i forward_;
    CKvSubOperator_ptr_i backward_;
    CKvSubOperator_ptr distance_;
    CKvIdxOperator_arr arrayIndex_;
    CKvIdxOperator_ptr pointerIndex_;
    CKvIdxOperator_str stringIndex_;
};

}
