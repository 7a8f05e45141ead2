#include "modra/codegen/operators/integer_operators.h"

#include "common/pcode/instructions.h"
#include "modra/codegen/generator.h"
#include "modra/codegen/moves/casts.h"
#include "modra/items/constants.h"
#include "modra/module/module.h"
#include "modra/types/type_manager.h"

namespace modra {

namespace {

bool fitsRegisters(const CKvModule& module, Width width) { return width == Width::i16 || module.dataAddressSize == 4; }

struct Operation {
    BYTE opcode;
    EKvStdFunc function;
};

Operation operationOf(EKvBinOp kind, bool isSigned) {
    switch (kind) {
    case EKvBinOp_Add: return {pcode::ADD, EKvStdFunc_ladd};
    case EKvBinOp_Sub: return {pcode::SUB, EKvStdFunc_lsub};
    case EKvBinOp_Mul: return {pcode::MUL, EKvStdFunc_lmul};
    case EKvBinOp_Div:
        return isSigned ? Operation{pcode::DIVI, EKvStdFunc_ldivi} : Operation{pcode::DIV, EKvStdFunc_ldiv};
    case EKvBinOp_Mod:
        return isSigned ? Operation{pcode::MODI, EKvStdFunc_lmodi} : Operation{pcode::MOD, EKvStdFunc_lmod};
    case EKvBinOp_Shl: return {pcode::SHL, EKvStdFunc_lshl};
    case EKvBinOp_Shr: return {pcode::SHR, EKvStdFunc_lshr};
    case EKvBinOp_And: return {pcode::AND, EKvStdFunc_land};
    case EKvBinOp_Xor: return {pcode::XOR, EKvStdFunc_lxor};
    default: return {pcode::OR, EKvStdFunc_lor};
    }
}

EKvTacStage stageOf(const CKvModule& module, Width width) {
    return width == Width::i32 && module.dataAddressSize == 4 ? EKvTacStage_Hi : EKvTacStage_Mid;
}

CKvTypeRoot& integerType(const CKvModule& module, Width width, bool isSigned) {
    if (width == Width::i16) return module.types.simple(isSigned ? EKvType_Int16 : EKvType_UInt16);
    return module.types.simple(isSigned ? EKvType_Int32 : EKvType_UInt32);
}

// Constants are folded in 64 bits, and the result gets the smallest type that holds it.
struct Integer {
    const CKvTypeRoot& type;
    const int64_t value;

    explicit Integer(const Constant& constant)
        : type(operandType(constant.type)),
          value(type.isSigned() ? int64_t(toLong(constant)) : int64_t(uint32_t(toLong(constant)))) {}

    LONG flags() const { return EKvIntFlag_RangeCheck | (type.size == 4 ? EKvIntFlag_Long : 0); }
};

// The literal 200 is a UInt8 only because that holds it: 100 - 200 is -100 all the same.
bool isMeantUnsigned(const Integer& a, const Integer& b) {
    return a.type.kind == EKvType_UInt32 || b.type.kind == EKvType_UInt32 ||
           (a.type.kind == EKvType_UInt16 && b.type.kind == EKvType_UInt16);
}

bool needsSign(const Integer& a, const Integer& b) { return (a.value < 0 || b.value < 0) && !isMeantUnsigned(a, b); }

int64_t divide(EKvBinOp kind, int64_t a, int64_t b, bool isSigned) {
    if (b == 0) ThrowError(errors::invalidParameter, "integer division by zero");
    if (!isSigned) a = uint32_t(a), b = uint32_t(b);
    return kind == EKvBinOp_Div ? a / b : a % b;
}

int64_t compute(EKvBinOp kind, int64_t a, int64_t b, bool isSigned) {
    const int shift = uint8_t(b);
    switch (kind) {
    case EKvBinOp_Add: return a + b;
    case EKvBinOp_Sub: return a - b;
    case EKvBinOp_Mul: return int64_t(uint64_t(a) * uint64_t(b));
    case EKvBinOp_Shl: return shift < 64 ? a << shift : 0;
    case EKvBinOp_Shr: return a >> std::min(shift, 63);
    case EKvBinOp_And: return a & b;
    case EKvBinOp_Xor: return a ^ b;
    case EKvBinOp_Or: return a | b;
    default: return divide(kind, a, b, isSigned);
    }
}

}

EKvTacStage CKvUnaryArithmeticOperator_i::stage() const { return stageOf(module(), width_); }

CKvTypeRoot& CKvUnaryArithmeticOperator_i::resultType(CKvTypeRoot& operand) const {
    return integerType(module(), width_, operand.isSigned());
}

Constant CKvUnaryArithmeticOperator_i::fold(const Constant& operand) const {
    const Integer a(operand);
    if (kind == EKvUnOp_Not && a.type.kind == EKvType_UInt32)
        return module().constants.intValue(uint32_t(~a.value), a.flags() | EKvIntFlag_Unsigned);
    return module().constants.intValue(kind == EKvUnOp_Minus ? -a.value : ~a.value, a.flags());
}

void CKvUnaryArithmeticOperator_i::generate(CKvVariable& target, const Value& operand) const {
    CKvCodeGenMgr& generator = module().generator;
    const bool negates = kind == EKvUnOp_Minus;
    if (!fitsRegisters(module(), width_))
        return generator.createStdCall(negates ? EKvStdFunc_lneg : EKvStdFunc_lnot, &target, {operand});
    generator.createRegLoad(operand, EKvReg_A);
    generator.createOpcode(negates ? pcode::NEG : pcode::NOT);
    generator.createRegSetResult(target);
}

EKvTacStage CKvBinaryArithmeticOperator_i::stage() const { return stageOf(module(), width_); }

CKvTypeRoot& CKvBinaryArithmeticOperator_i::resultType(CKvTypeRoot& left, CKvTypeRoot& right) const {
    return integerType(module(), width_, isSignedPair(left, right));
}

Constant CKvBinaryArithmeticOperator_i::fold(const Constant& left, const Constant& right) const {
    const Integer a(left), b(right);
    const int64_t result = compute(kind, a.value, b.value, isSigned_ || needsSign(a, b));
    const bool isSigned = isSignedPair(a.type, b.type) || needsSign(a, b) || (result < 0 && !isMeantUnsigned(a, b));
    return module().constants.intValue(result, a.flags() | b.flags() | (isSigned ? 0 : EKvIntFlag_Unsigned));
}

void CKvBinaryArithmeticOperator_i::generate(CKvVariable& target, const Value& left, const Value& right) const {
    CKvCodeGenMgr& generator = module().generator;
    const Operation operation = operationOf(kind, isSigned_);
    if (!fitsRegisters(module(), width_)) return generator.createStdCall(operation.function, &target, {left, right});
    if (isCommutative()) {
        generator.createRegCommLoad(left, right);
    } else {
        generator.createRegLoad(left, EKvReg_A);
        generator.createRegLoad(right, EKvReg_B);
    }
    generator.createOpcode(operation.opcode);
    generator.createRegSetResult(target);
}

EKvTacStage CKvRelationalOperator_i::stage() const { return stageOf(module(), width_); }

std::partial_ordering CKvRelationalOperator_i::order(const Constant& left, const Constant& right) const {
    const Integer a(left), b(right);
    if (isSigned || needsSign(a, b)) return int32_t(a.value) <=> int32_t(b.value);
    return uint32_t(a.value) <=> uint32_t(b.value);
}

void CKvRelationalOperator_i::generate(const Value& left, const Value& right) const {
    CKvCodeGenMgr& generator = module().generator;
    if (!fitsRegisters(module(), width_)) return generator.createStdCall(EKvStdFunc_lcmp, nullptr, {left, right});
    generator.createRegLoad(left, EKvReg_A);
    generator.createRegLoad(right, EKvReg_B);
    generator.createOpcode(pcode::CMP);
}

}
