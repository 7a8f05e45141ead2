#pragma once
// Addresses, their arithmetic, and indexing. What denotes a place (`*p`, `a[i]`) is a reference: a variable that holds
// the place's address.

#include "modra/codegen/operators/operator.h"

namespace modra {

class CKvAddrOperator final : public UnaryOperator {
public:
    explicit CKvAddrOperator(Owner& owner) : UnaryOperator(owner, EKvUnOp_Addr) {}

    EKvTacStage stage() const override { return EKvTacStage_Mid; }
    CKvTypeRoot& resultType(CKvTypeRoot& operand) const override;
    Constant fold(const Constant& operand) const override;
    void generate(CKvVariable& target, const Value& operand) const override;
};

class CKvIndirOperator final : public UnaryOperator {
public:
    explicit CKvIndirOperator(Owner& owner) : UnaryOperator(owner, EKvUnOp_Indir) {}

    EKvTacStage stage() const override { return EKvTacStage_Mid; }
    CKvTypeRoot& resultType(CKvTypeRoot& operand) const override;
    Constant fold(const Constant& operand) const override;
    void generate(CKvVariable& target, const Value& operand) const override;
};

// p + i and i + p. Here and in p - i an array counts as a pointer to its first element.
class CKvAddOperator_ptr_i final : public BinaryOperator {
public:
    explicit CKvAddOperator_ptr_i(Owner& owner) : BinaryOperator(owner, EKvBinOp_Add) {}

    EKvTacStage stage() const override { return EKvTacStage_Mid; }
    CKvTypeRoot& resultType(CKvTypeRoot& left, CKvTypeRoot& right) const override;
    Constant fold(const Constant& left, const Constant& right) const override;
    void generate(CKvVariable& target, const Value& left, const Value& right) const override;

    HRESULT get_IsCommutative(VARIANT_BOOL* result) override { return returnValue(VARIANT_TRUE, result); }
};

class CKvSubOperator_ptr_i final : public BinaryOperator {
public:
    explicit CKvSubOperator_ptr_i(Owner& owner) : BinaryOperator(owner, EKvBinOp_Sub) {}

    EKvTacStage stage() const override { return EKvTacStage_Mid; }
    CKvTypeRoot& resultType(CKvTypeRoot& left, CKvTypeRoot& right) const override;
    Constant fold(const Constant& left, const Constant& right) const override;
    void generate(CKvVariable& target, const Value& left, const Value& right) const override;
};

class CKvSubOperator_ptr final : public BinaryOperator {
public:
    explicit CKvSubOperator_ptr(Owner& owner) : BinaryOperator(owner, EKvBinOp_Sub) {}

    EKvTacStage stage() const override { return EKvTacStage_Mid; }
    CKvTypeRoot& resultType(CKvTypeRoot& left, CKvTypeRoot& right) const override;
    Constant fold(const Constant& left, const Constant& right) const override;
    void generate(CKvVariable& target, const Value& left, const Value& right) const override;
};

class CKvIdxOperator : public BinaryOperator {
public:
    explicit CKvIdxOperator(Owner& owner) : BinaryOperator(owner, EKvBinOp_Idx) {}

    EKvTacStage stage() const final { return EKvTacStage_Hi; }
    CKvTypeRoot& resultType(CKvTypeRoot& left, CKvTypeRoot& right) const final;
    Constant fold(const Constant& left, const Constant& right) const final;

protected:
    ~CKvIdxOperator() = default;

    virtual CKvTypeRoot& elementType(CKvTypeRoot& indexed) const = 0;
};

class CKvIdxOperator_arr final : public CKvIdxOperator {
public:
    using CKvIdxOperator::CKvIdxOperator;

    void generate(CKvVariable& target, const Value& left, const Value& right) const override;

private:
    void askForPlace(CKvFunction& finder, CKvVariable& target, CKvVariable& array, const Value& index) const;
    CKvTypeRoot& elementType(CKvTypeRoot& indexed) const override;
};

class CKvIdxOperator_ptr final : public CKvIdxOperator {
public:
    using CKvIdxOperator::CKvIdxOperator;

    void generate(CKvVariable& target, const Value& left, const Value& right) const override;

private:
    CKvTypeRoot& elementType(CKvTypeRoot& indexed) const override;
};

class CKvIdxOperator_str final : public CKvIdxOperator {
public:
    using CKvIdxOperator::CKvIdxOperator;

    void generate(CKvVariable& target, const Value& left, const Value& right) const override;

private:
    CKvTypeRoot& elementType(CKvTypeRoot& indexed) const override;
};

}
