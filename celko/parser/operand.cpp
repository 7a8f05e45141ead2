#include "celko/parser/operand.h"

#include "common/c/typing.h"

namespace kc {

TOperand TOperand::Of(Ref<IKvValue> constant) {
    return {com::get(*constant, &IKvValue::get_Type), std::move(constant)};
}

TOperand TOperand::Of(Ref<IKvSrcItem> item) {
    if (KindOf(*item) == EKvSrcItem_Const)
        if (Ref<IKvValue> value = com::get(*item.as<IKvConstItem>(), &IKvConstItem::get_Value))
            return Of(std::move(value));
    return {TypeOf(*item), nullptr, std::move(item)};
}

CEvaluator::CEvaluator(IKvModule& module)
    : types_(com::get(module, &IKvModule::get_TypeMgr)), constants_(com::get(module, &IKvModule::get_ConstMgr)),
      operators_(com::get(module, &IKvModule::get_OperatorMgr)), moves_(com::get(module, &IKvModule::get_MoveMgr)),
      bool_(com::call(*types_, &IKvTypeMgr::GetSimpleType, EKvType_Bool)) {}

TOperand CEvaluator::Integer(int64_t number) const { return TOperand::Of(IntegerConstant(*constants_, number)); }

TOperand CEvaluator::Integer(const kpp::TToken& token) const {
    return TOperand::Of(IntegerConstant(*constants_, token));
}

TOperand CEvaluator::Real(double number) const {
    return TOperand::Of(com::call(*constants_, &IKvConstMgr::CreateFloatValue, float(number)));
}

TOperand CEvaluator::Literal(std::string_view bytes) const {
    return TOperand::Of(
        com::call(*constants_, &IKvConstMgr::CreateLiteralValue, bytes.data(), bytes.size(), VARIANT_FALSE));
}

TOperand CEvaluator::Apply(EKvUnOp operation, const TOperand& operand) const {
    Ref<IKvValue> folded;
    if (operand.constant && SUCCEEDED(operators_->ConstUnaryOperator(operation, operand.constant.get(), folded.put())))
        return TOperand::Of(folded);
    TOperand result;
    if (operand.type) operators_->GetUnaryOperatorType(operation, operand.type.get(), result.type.put());
    return result;
}

TOperand CEvaluator::Apply(EKvBinOp operation, const TOperand& left, const TOperand& right) const {
    Ref<IKvValue> folded;
    if (left.constant && right.constant &&
        SUCCEEDED(operators_->ConstBinaryOperator(operation, left.constant.get(), right.constant.get(), folded.put())))
        return TOperand::Of(folded);
    TOperand result;
    if (!left.type || !right.type) return result;
    const auto typeOf = [&](const TOperand& operand) { // a literal joins without the zero at its end
        return operation == EKvBinOp_Add ? BranchType(*types_, *operand.type, bool(operand.constant)) : operand.type;
    };
    operators_->GetBinaryOperatorType(operation, typeOf(left).get(), typeOf(right).get(), result.type.put());
    return result;
}

TOperand CEvaluator::Apply(EKvRelOp relation, const TOperand& left, const TOperand& right) const {
    VARIANT_BOOL holds = VARIANT_FALSE;
    if (left.constant && right.constant &&
        SUCCEEDED(operators_->ConstRelationalOperator(relation, left.constant.get(), right.constant.get(), &holds)))
        return Integer(holds != VARIANT_FALSE);
    return Truth();
}

TOperand CEvaluator::Cast(const TOperand& operand, const TType& type) const {
    TOperand result{type};
    if (operand.constant) moves_->Cast(operand.constant.get(), type.get(), result.constant.put());
    return result;
}

// test ? ifTrue : ifFalse
TOperand CEvaluator::Choose(const TOperand& test, const TOperand& ifTrue, const TOperand& ifFalse) const {
    if (float number = 0; test.constant)
        return moves_->CastValueToFloat(test.constant.get(), &number) != S_OK || number != 0 ? ifTrue : ifFalse;
    if (!ifTrue.type || !ifFalse.type) return {ifTrue.type ? ifTrue.type : ifFalse.type};
    const auto typeOf = [&](const TOperand& branch) {
        return BranchType(*types_, *branch.type, bool(branch.constant));
    };
    return {CommonType(*types_, *typeOf(ifTrue), *typeOf(ifFalse))};
}

}
