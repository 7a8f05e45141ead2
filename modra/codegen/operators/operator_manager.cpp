#include "modra/codegen/operators/operator_manager.h"

#include "modra/codegen/operators/offsets.h"
#include "modra/codegen/operators/operator_set.h"
#include "modra/types/type.h"

namespace modra {

namespace {

template <class T> T& orRefuseType(T* selected) {
    if (!selected) refuseType();
    return *selected;
}

// A method whose result is null or 0 when it fails.
template <class Result, class Body> HRESULT answer(Result* result, Body body) {
    if (result) *result = {};
    return com::guard(body);
}

}

CKvOperatorMgr::CKvOperatorMgr(Owner& owner) : Part(owner), operators_(owner.make<OperatorSet>()) {}

Constant CKvOperatorMgr::fold(EKvUnOp kind, const Constant& operand) const {
    return orRefuseType(operators_.select(kind, operandType(operand.type))).fold(operand);
}

Constant CKvOperatorMgr::fold(EKvBinOp kind, const Constant& left, const Constant& right) const {
    return orRefuseType(operators_.select(kind, operandType(left.type), operandType(right.type))).fold(left, right);
}

bool CKvOperatorMgr::fold(EKvRelOp kind, const Constant& left, const Constant& right) const {
    return orRefuseType(operators_.select(kind, operandType(left.type), operandType(right.type))).fold(left, right);
}

HRESULT CKvOperatorMgr::GetUnaryOperator(EKvUnOp kind, IKvType* operand, IKvUnaryOperator** result) {
    return answer(result, [&] { return give(operators_.select(kind, operandType(own(operand))), result); });
}

HRESULT CKvOperatorMgr::GetBinaryOperator(EKvBinOp kind, IKvType* left, IKvType* right, IKvBinaryOperator** result) {
    return answer(
        result, [&] { return give(operators_.select(kind, operandType(own(left)), operandType(own(right))), result); });
}

HRESULT CKvOperatorMgr::GetRelationalOperator(EKvRelOp kind, IKvType* left, IKvType* right,
                                              IKvRelationalOperator** result) {
    return answer(
        result, [&] { return give(operators_.select(kind, operandType(own(left)), operandType(own(right))), result); });
}

HRESULT CKvOperatorMgr::GetUnaryOperatorType(EKvUnOp kind, IKvType* operand, IKvType** result) {
    return answer(result, [&] {
        CKvTypeRoot& type = operandType(own(operand));
        return give(&orRefuseType(operators_.select(kind, type)).resultType(type), result);
    });
}

HRESULT CKvOperatorMgr::GetBinaryOperatorType(EKvBinOp kind, IKvType* left, IKvType* right, IKvType** result) {
    return answer(result, [&] {
        CKvTypeRoot &first = operandType(own(left)), &second = operandType(own(right));
        return give(&orRefuseType(operators_.select(kind, first, second)).resultType(first, second), result);
    });
}

HRESULT CKvOperatorMgr::ConstUnaryOperator(EKvUnOp kind, IKvValue* operand, IKvValue** result) {
    return answer(result, [&] { return giveValue(fold(kind, Constant(required(operand))), result); });
}

HRESULT CKvOperatorMgr::ConstBinaryOperator(EKvBinOp kind, IKvValue* left, IKvValue* right, IKvValue** result) {
    return answer(result,
                  [&] { return giveValue(fold(kind, Constant(required(left)), Constant(required(right))), result); });
}

HRESULT CKvOperatorMgr::ConstRelationalOperator(EKvRelOp kind, IKvValue* left, IKvValue* right, VARIANT_BOOL* result) {
    return answer(result,
                  [&] { return returnValue(fold(kind, Constant(required(left)), Constant(required(right))), result); });
}

HRESULT CKvOperatorMgr::IsEqual(IKvValue* left, IKvValue* right, VARIANT_BOOL* result) {
    return FAILED(ConstRelationalOperator(EKvRelOp_Eq, left, right, result)) ? S_FALSE : S_OK;
}

HRESULT CKvOperatorMgr::ConstIndexOperatorToOffsetOperator(IKvType* operand, ULONG_PTR index, ULONG_PTR* offset,
                                                           IKvType** result) {
    return answer(result, [&] {
        const Element element = elementAt(required(own(operand)), index);
        required(offset) = element.offset;
        return give(&element.type, result);
    });
}

HRESULT CKvOperatorMgr::ConstOffsetOperator(IKvValue* operand, ULONG_PTR offset, IKvType* type, IKvValue** result) {
    return answer(result, [&] {
        return giveValue(constantAt(Constant(required(operand)), {required(own(type)), offset}), result);
    });
}

}
