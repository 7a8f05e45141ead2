#pragma once
// Expressions: the operator for given operands, its result for constants, and its instruction for anything else.

#include "modra/codegen/operators/operator.h"

#include <optional>

namespace modra {

class OperatorSet;

class CKvOperatorMgr final : public Part<IKvOperatorMgr> {
public:
    explicit CKvOperatorMgr(Owner& owner);

    Constant fold(EKvUnOp kind, const Constant& operand) const;
    Constant fold(EKvBinOp kind, const Constant& left, const Constant& right) const;
    bool fold(EKvRelOp kind, const Constant& left, const Constant& right) const;

    // Each gives what stands for the result, and puts the instructions that compute it into the current block.
    Value apply(EKvUnOp kind, const Value& operand) const;
    Value apply(EKvBinOp kind, const Value& left, const Value& right) const;
    Value apply(EKvRelOp kind, const Value& left, const Value& right) const;
    Value memberOf(const Value& whole, TextView name) const;
    Value partOf(const Value& whole, uint32_t offset, CKvTypeRoot& type) const;
    Value converted(const Value& value, CKvTypeRoot& type) const;
    Value copied(const Value& value) const;

    HRESULT GetUnaryOperator(EKvUnOp kind, IKvType* operand, IKvUnaryOperator** result) override;
    HRESULT GetBinaryOperator(EKvBinOp kind, IKvType* left, IKvType* right, IKvBinaryOperator** result) override;
    HRESULT GetUnaryOperatorType(EKvUnOp kind, IKvType* operand, IKvType** result) override;
    HRESULT GetBinaryOperatorType(EKvBinOp kind, IKvType* left, IKvType* right, IKvType** result) override;
    HRESULT GetRelationalOperator(EKvRelOp kind, IKvType* left, IKvType* right,
                                  IKvRelationalOperator** result) override;
    HRESULT ConstUnaryOperator(EKvUnOp kind, IKvValue* operand, IKvValue** result) override;
    HRESULT ConstBinaryOperator(EKvBinOp kind, IKvValue* left, IKvValue* right, IKvValue** result) override;
    HRESULT ConstRelationalOperator(EKvRelOp kind, IKvValue* left, IKvValue* right, VARIANT_BOOL* result) override;
    HRESULT IsEqual(IKvValue* left, IKvValue* right, VARIANT_BOOL* result) override;
    HRESULT ConstIndexOperatorToOffsetOperator(IKvType* operand, ULONG_PTR index, ULONG_PTR* offset,
                                               IKvType** result) override;
    HRESULT ConstOffsetOperator(IKvValue* operand, ULONG_PTR offset, IKvType* type, IKvValue** result) override;
    HRESULT CodeGenUnaryOperator(EKvUnOp kind, IKvCodeGenValue* value) override;
    HRESULT CodeGenBinaryOperator(EKvBinOp kind, IKvCodeGenValue* left, IKvCodeGenValue* right) override;
    HRESULT CodeGenRelationalOperator(EKvRelOp kind, IKvCodeGenValue* left, IKvCodeGenValue* right) override;
    HRESULT CodeGenMemberOperator(IKvCodeGenValue* value, BSTR name) override;
    HRESULT CodeGenOffsetOperator(IKvCodeGenValue* value, ULONG_PTR offset, IKvType* type) override;
    HRESULT CodeGenCastOperator(IKvCodeGenValue* value, IKvType* type) override;

private:
    struct Operands;

    CKvVariable& createTemporary(CKvTypeRoot& type) const;
    const Value& prepared(const Value& operand, std::optional<Value>& room) const;
    Value asWord(const Value& operand) const;

    OperatorSet& operators_;
};

}
