#include "modra/codegen/operators/operator.h"

#include "modra/types/type.h"

namespace modra {

CKvTypeRoot& operandType(CKvTypeRoot* type) {
    return isSimple(required(type).kind) ? *type : type->modify(EKvModifyType_Operator);
}

bool isSignedPair(const CKvTypeRoot& left, const CKvTypeRoot& right) {
    if (left.size == right.size) return left.isSigned() && right.isSigned();
    return (left.size > right.size ? left : right).isSigned();
}

void refuseType() { ThrowError(errors::invalidOperation, "invalid operator for this type"); }
void refuseTypes() { ThrowError(errors::invalidOperation, "invalid operator for these types"); }
void refuseAddressOfConstant() { ThrowError(errors::invalidOperation, "cannot take an address of a const"); }

HRESULT UnaryOperator::get_CanFold(VARIANT_BOOL* result) {
    return returnValue(variantBool(stage() == EKvTacStage_Hi || kind == EKvUnOp_Addr), result);
}

HRESULT UnaryOperator::GetResultType(IKvType* operand, IKvType** result) {
    return com::guard([&] { return give(&resultType(operandType(own(operand))), result); });
}

HRESULT UnaryOperator::ConstOperator(IKvValue* operand, IKvValue** result) {
    return com::guard([&] { return giveValue(fold(Constant(required(operand))), result); });
}

HRESULT UnaryOperator::CodeGenOperator(IKvVariable* target, IKvCodeGenValue* operand) {
    return com::guard([&] { generate(required(owner().link(own(target))), required(own(operand))); });
}

HRESULT BinaryOperator::get_CanFold(VARIANT_BOOL* result) {
    return returnValue(variantBool(stage() == EKvTacStage_Hi), result);
}

HRESULT BinaryOperator::get_IsCommutative(VARIANT_BOOL* result) { return returnValue(isCommutative(), result); }

HRESULT BinaryOperator::GetResultType(IKvType* left, IKvType* right, IKvType** result) {
    return com::guard([&] { return give(&resultType(operandType(own(left)), operandType(own(right))), result); });
}

HRESULT BinaryOperator::ConstOperator(IKvValue* left, IKvValue* right, IKvValue** result) {
    return com::guard([&] { return giveValue(fold(Constant(required(left)), Constant(required(right))), result); });
}

HRESULT BinaryOperator::CodeGenOperator(IKvVariable* target, IKvCodeGenValue* left, IKvCodeGenValue* right) {
    return com::guard(
        [&] { generate(required(owner().link(own(target))), required(own(left)), required(own(right))); });
}

EKvJmp RelationalOperator::jump() const {
    switch (kind) {
    case EKvRelOp_Eq: return EKvJmp_Je;
    case EKvRelOp_Ne: return EKvJmp_Jne;
    case EKvRelOp_Lt: return isSigned ? EKvJmp_Jl : EKvJmp_Jb;
    case EKvRelOp_Le: return isSigned ? EKvJmp_Jle : EKvJmp_Jbe;
    case EKvRelOp_Gt: return isSigned ? EKvJmp_Jg : EKvJmp_Ja;
    default: return isSigned ? EKvJmp_Jge : EKvJmp_Jae;
    }
}

bool RelationalOperator::fold(const Constant& left, const Constant& right) const {
    const std::partial_ordering outcome = order(left, right);
    switch (kind) {
    case EKvRelOp_Eq: return outcome == 0;
    case EKvRelOp_Ne: return outcome != 0;
    case EKvRelOp_Lt: return outcome < 0;
    case EKvRelOp_Le: return outcome <= 0;
    case EKvRelOp_Gt: return outcome > 0;
    default: return outcome >= 0;
    }
}

HRESULT RelationalOperator::get_Jmp(EKvJmp* result) { return returnValue(jump(), result); }

HRESULT RelationalOperator::get_IsCommutative(VARIANT_BOOL* result) {
    return returnValue(kind == EKvRelOp_Eq || kind == EKvRelOp_Ne, result);
}

HRESULT RelationalOperator::ConstOperator(IKvValue* left, IKvValue* right, VARIANT_BOOL* result) {
    return com::guard([&] { return returnValue(fold(Constant(required(left)), Constant(required(right))), result); });
}

HRESULT RelationalOperator::CodeGenOperator(IKvCodeGenValue* left, IKvCodeGenValue* right) {
    return com::guard([&] { generate(required(own(left)), required(own(right))); });
}

}
