// Expressions from the comma down to the binary operators. A rule may give a condition that is still pending; whoever
// makes other code before using it settles it first.

#include "cevo/compiler.h"
#include "common/c/operators.h"
#include "common/model/methods.h"

#include <optional>

namespace cevo {

using namespace kc;

namespace {

std::optional<EKvBinOp> compoundOperationOf(int token) {
    switch (token) {
    case tokenMulAssign: return EKvBinOp_Mul;
    case tokenDivAssign: return EKvBinOp_Div;
    case tokenModAssign: return EKvBinOp_Mod;
    case tokenAddAssign: return EKvBinOp_Add;
    case tokenSubAssign: return EKvBinOp_Sub;
    case tokenShlAssign: return EKvBinOp_Shl;
    case tokenShrAssign: return EKvBinOp_Shr;
    case tokenAndAssign: return EKvBinOp_And;
    case tokenXorAssign: return EKvBinOp_Xor;
    case tokenOrAssign: return EKvBinOp_Or;
    default: return {};
    }
}

}

// What a call, a sum or a property gives is a copy, and so are its members and elements: `f().x = 5` would be lost.
// A member has its address already, and an element is a reference.
bool CCompiler::LiesInCopy(IKvCodeGenValue& value) {
    if (kindOf(value) != EKvCodeGenValue_Variable) return false;
    const Variable variable = com::get(value, &IKvCodeGenValue::get_Variable);
    return variable == partOfCopy_ || (com::get(*variable, &IKvVariable::get_VariableKind) == EKvVariable_Temp &&
                                       !addressOf(*variable) && kindOf(*typeOf(*variable)) != EKvType_Reference);
}

void CCompiler::RequirePlace(IKvCodeGenValue& target) {
    if (LiesInCopy(target)) RaiseBackEndError(ReportError(errors::invalidOperation, "not an l-value"));
}

// a, b, c
Value CCompiler::ParseExpression() {
    EmitLineInfo();
    Value value = ParseAssignment();
    while (Accept(',')) {
        Settled(value);
        value = ParseAssignment();
    }
    return value;
}

// a = b += c
Value CCompiler::ParseAssignment() {
    Value target = ParseConditional();
    const std::optional<EKvBinOp> operation = compoundOperationOf(Peek());
    if (!operation && Peek() != '=') return target;

    const Nesting level(*this);
    RequirePlace(*target);
    NextToken();
    const Value source = ParseAssignment();
    if (operation)
        Update(target, *operation, Settled(source));
    else
        Assign(target, source);
    return target;
}

// A condition puts its 1 or 0 straight into a number.
void CCompiler::Assign(const Value& target, const Value& source) {
    const Type type = TypeOf(target);
    CheckInitializerType(*type, source);
    if (kindOf(*type) == EKvType_Reference) RequireComplete(*operandType(*type));
    if (kindOf(*operandType(*type)) == EKvType_Void) Raise(errorTypeNotAllowed, "void");
    if (isCondition(*source) && !isNumeric(*operandType(*type))) Settled(source);
    Move(target, source);
}

void CCompiler::Update(const Value& target, EKvBinOp operation, const Value& right) {
    const Value result = Settled(com::get(*target, &IKvCodeGenValue::Clone));
    Calculate(result, operation, right);
    Move(target, result);
}

// Operands, and the operators between them that bind at least so tightly.
Value CCompiler::ParseBinary(int lowestLevel) {
    Value left = ParseCastExpression();
    while (true) {
        const auto [kind, level, operation, relation] = InfixOperatorOf(Peek());
        if (level < lowestLevel || (isInAngleBrackets_ && Peek() == '>')) return left;
        NextToken();
        if (kind == TInfixOperator::logical) {
            ExtendChain(left, operation == EKvBinOp_Or, level);
            continue;
        }
        Settled(left);
        const Value right = Settled(ParseBinary(level + 1));
        if (kind == TInfixOperator::comparison)
            CheckHResult(operators_->CodeGenRelationalOperator(relation, left.get(), right.get()));
        else
            Calculate(left, operation, right);
    }
}

// The right side of a joined text may be long too, and two literals make one.
void CCompiler::Calculate(const Value& left, EKvBinOp operation, const Value& right) {
    uint32_t size = 0;
    if (operation == EKvBinOp_Add) {
        const uint32_t first = TextSizeOf(left), second = TextSizeOf(right);
        size = isConstant(*left) && isConstant(*right) ? first + second : std::max(first, second);
    }
    CheckHResult(operators_->CodeGenBinaryOperator(operation, left.get(), right.get()));
    if (size) WarnOfCut(*TypeOf(left), size);
}

// Behind an "&&" or "||". Each operand but the last jumps to one block when it decides the chain. Where that block
// lies, and where the last operand jumps, is up to whoever takes the chain.
void CCompiler::ExtendChain(const Value& chain, bool isOr, int level) {
    if (kindOf(*chain) == (isOr ? EKvCodeGenValue_BoolOr : EKvCodeGenValue_BoolAnd)) {
        JumpIf(isOr, com::get(*chain, &IKvCodeGenValue::get_LastOperand),
               com::get(*chain, &IKvCodeGenValue::get_Block));
    } else {
        const Block decided = CreateBlock(isOr ? "!_or_true" : "!_and_false");
        JumpIf(isOr, chain, decided);
        check(isOr ? chain->SetBoolOr(decided.get()) : chain->SetBoolAnd(decided.get()));
    }
    const Value last = ParseBinary(level + 1);
    RequireValue(last);
    check(chain->put_LastOperand(last.get()));
}

// What turns out not to be constant must have left no code: at file level there is no block for it.
Constant CCompiler::ParseConstExpression() {
    BeginNoEmit();
    const Value value = ParseConditional();
    EndNoEmit();
    if (!isConstant(*value)) Raise(errorNotConstant);
    return constantOf(*value);
}

int64_t CCompiler::ParseIntConstExpression() {
    const Constant constant = ParseConstExpression();
    const Type type = typeOf(*constant);
    if (!isInteger(*type)) Raise(errorNotConstant);
    const LONG bits = com::get(*moves_, &IKvMoveMgr::CastValueToLong, constant.get());
    return isSigned(*type) ? int64_t(bits) : int64_t(uint32_t(bits));
}

}
