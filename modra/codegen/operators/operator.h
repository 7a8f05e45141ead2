#pragma once
// An operator knows one operation on one family of types: the type of its result, its result for constants, and its
// code. It has no state. The types that it is given count as operands: see `operandType`.

#include "modra/codegen/value.h"

#include <compare>

namespace modra {

// A reference counts as what it refers to, a property as its value, an enumeration or a bit field as its integer.
CKvTypeRoot& operandType(CKvTypeRoot* type);
// As the wider of the two is; when they are equally wide, only if both are.
bool isSignedPair(const CKvTypeRoot& left, const CKvTypeRoot& right);

[[noreturn]] void refuseType();  // "invalid operator for this type"
[[noreturn]] void refuseTypes(); // "invalid operator for these types"
[[noreturn]] void refuseAddressOfConstant();

template <class Face, class Kind> class Operator : public Part<Face> {
public:
    const Kind kind;

    // The pass in which its instruction is lowered. What may become a call has to go in the first.
    virtual EKvTacStage stage() const = 0;

    HRESULT get_Kind(Kind* result) final { return returnValue(kind, result); }
    HRESULT get_TacStage(EKvTacStage* result) final { return returnValue(stage(), result); }

protected:
    Operator(Owner& owner, Kind kind) : Part<Face>(owner), kind(kind) {}
    ~Operator() = default;
};

class UnaryOperator : public Operator<IKvUnaryOperator, EKvUnOp> {
public:
    UnaryOperator(Owner& owner, EKvUnOp kind) : Operator(owner, kind) {}

    virtual CKvTypeRoot& resultType(CKvTypeRoot& operand) const = 0;
    virtual Constant fold(const Constant& operand) const = 0;
    virtual void generate(CKvVariable& target, const Value& operand) const = 0;

    HRESULT get_CanFold(VARIANT_BOOL* result) final;
    HRESULT GetResultType(IKvType* operand, IKvType** result) final;
    HRESULT ConstOperator(IKvValue* operand, IKvValue** result) final;
    HRESULT CodeGenOperator(IKvVariable* target, IKvCodeGenValue* operand) final;

protected:
    ~UnaryOperator() = default;
};
inline UnaryOperator* own(IKvUnaryOperator* face) { return static_cast<UnaryOperator*>(face); }

class BinaryOperator : public Operator<IKvBinaryOperator, EKvBinOp> {
public:
    BinaryOperator(Owner& owner, EKvBinOp kind) : Operator(owner, kind) {}

    virtual bool isCommutative() const { return kind == EKvBinOp_Add || kind == EKvBinOp_Mul; }
    virtual CKvTypeRoot& resultType(CKvTypeRoot& left, CKvTypeRoot& right) const = 0;
    virtual Constant fold(const Constant& left, const Constant& right) const = 0;
    virtual void generate(CKvVariable& target, const Value& left, const Value& right) const = 0;

    HRESULT get_CanFold(VARIANT_BOOL* result) final;
    HRESULT get_IsCommutative(VARIANT_BOOL* result) override;
    HRESULT GetResultType(IKvType* left, IKvType* right, IKvType** result) final;
    HRESULT ConstOperator(IKvValue* left, IKvValue* right, IKvValue** result) final;
    HRESULT CodeGenOperator(IKvVariable* target, IKvCodeGenValue* left, IKvCodeGenValue* right) final;

protected:
    ~BinaryOperator() = default;
};
inline BinaryOperator* own(IKvBinaryOperator* face) { return static_cast<BinaryOperator*>(face); }

// Its code leaves the flags for a conditional jump.
class RelationalOperator : public Operator<IKvRelationalOperator, EKvRelOp> {
public:
    RelationalOperator(Owner& owner, EKvRelOp kind, bool isSigned = false)
        : Operator(owner, kind), isSigned(isSigned) {}

    const bool isSigned;

    EKvJmp jump() const; // that is taken when the comparison is true
    bool fold(const Constant& left, const Constant& right) const;
    virtual void generate(const Value& left, const Value& right) const = 0;

    HRESULT get_Jmp(EKvJmp* result) final;
    HRESULT get_IsCommutative(VARIANT_BOOL* result) final;
    HRESULT ConstOperator(IKvValue* left, IKvValue* right, VARIANT_BOOL* result) final;
    HRESULT CodeGenOperator(IKvCodeGenValue* left, IKvCodeGenValue* right) final;

protected:
    ~RelationalOperator() = default;

    virtual std::partial_ordering order(const Constant& left, const Constant& right) const = 0;
};
inline RelationalOperator* own(IKvRelationalOperator* face) { return static_cast<RelationalOperator*>(face); }

}
