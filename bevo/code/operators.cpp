#include "bevo/code/code_generator.h"
#include "bevo/code/constants.h"
#include "bevo/source/keywords.h"

#include <algorithm>
#include <iterator>

using namespace pcode;

namespace {

struct BinaryOperator {
    int token;
    uint8_t instruction, signedInstruction; // 0: the same
    const char* longRoutine;                // for 32-bit values in 16-bit registers
    const char* signedLongRoutine;
    const char* realRoutine; // null: such values can't take part, or go through the long routine
    bool isCommutative;
};

constexpr BinaryOperator binaryOperators[] = {
    {'+', ADD, 0, "!ladd", nullptr, "!fadd", true},
    {'-', SUB, 0, "!lsub", nullptr, "!fsub", false},
    {'*', MUL, 0, "!lmul", nullptr, "!fmul", true},
    {'/', DIV, DIVI, "!ldiv", "!ldivi", "!fdiv", false},
    {keywordMod, MOD, MODI, "!lmod", "!lmodi", nullptr, false},
    {keywordAnd, AND, 0, "!land", nullptr, nullptr, true},
    {keywordOr, OR, 0, "!lor", nullptr, nullptr, true},
    {keywordXor, XOR, 0, "!lxor", nullptr, nullptr, true},
    {keywordShl, SHL, 0, "!lshl", nullptr, nullptr, false},
    {keywordShr, SHR, 0, "!lshr", nullptr, nullptr, false},
};

struct JumpPair {
    uint8_t ifTrue, ifFalse;
};

struct Comparison {
    int token;
    JumpPair unsignedJumps, swappedUnsigned; // swapped: register B is compared with A
    JumpPair signedJumps, swappedSigned;
};

constexpr Comparison comparisons[] = {
    {'=', {JZ, JNZ}, {JZ, JNZ}, {JZ, JNZ}, {JZ, JNZ}},
    {tokenNotEqual, {JNZ, JZ}, {JNZ, JZ}, {JNZ, JZ}, {JNZ, JZ}},
    {'>', {JA, JBE}, {JB, JAE}, {JG, JLE}, {JL, JGE}},
    {'<', {JB, JAE}, {JA, JBE}, {JL, JGE}, {JG, JLE}},
    {tokenGreaterEqual, {JAE, JB}, {JBE, JA}, {JGE, JL}, {JLE, JG}},
    {tokenLessEqual, {JBE, JA}, {JAE, JB}, {JLE, JG}, {JGE, JL}},
};

template <class Table> const auto& entryOf(const Table& table, int token) {
    return *std::find_if(std::begin(table), std::end(table), [&](const auto& entry) { return entry.token == token; });
}

bool oneIs(MOFA_DATA_TYPES type, const OperandRef& left, const OperandRef& right) {
    return storedAs(*left->type) == type || storedAs(*right->type) == type;
}

}

void CodeGenerator::requireValue(const Operand& operand) const {
    if (!operand.type) RaiseError(1009, "subroutines cannot be used in expressions");
}

void CodeGenerator::requireNumber(const Operand& operand, const char* operation) const {
    requireValue(operand);
    if (storedAs(*operand.type) > MOFA_TYPE_REAL)
        RaiseError(1009, "type mismatch - unable to perform %s with '%s'", operation, operand.type->name);
}

bool CodeGenerator::isRegisterType(const DATA_TYPE& type) const {
    return storedAs(type) <= (hasWideData ? MOFA_TYPE_LONG : MOFA_TYPE_SHORT);
}

// The types in the order in which the operand that has one decides about the result.
MOFA_DATA_TYPES CodeGenerator::decidingType(const Operand& left, const Operand& right, const char* operation) const {
    for (const Operand* operand : {&left, &right})
        if (!isRegisterType(*operand->type))
            RaiseError(1009, "type mismatch - unable to perform %s with '%s'", operation, operand->type->name);
    for (MOFA_DATA_TYPES type :
         {MOFA_TYPE_DWORD, MOFA_TYPE_LONG, MOFA_TYPE_WORD, MOFA_TYPE_SHORT, MOFA_TYPE_BYTE, MOFA_TYPE_CHAR})
        if (storedAs(*left.type) == type || storedAs(*right.type) == type) return type;
    return MOFA_TYPE_BOOLEAN;
}

// An unsigned operand makes the result unsigned, as wide as the registers.
DATA_TYPE* CodeGenerator::resultType(MOFA_DATA_TYPES deciding) {
    const bool isUnsigned = deciding == MOFA_TYPE_DWORD || deciding == MOFA_TYPE_WORD || deciding == MOFA_TYPE_BYTE;
    if (hasWideData) return types.simple(isUnsigned ? MOFA_TYPE_DWORD : MOFA_TYPE_LONG);
    return types.simple(isUnsigned ? MOFA_TYPE_WORD : MOFA_TYPE_SHORT);
}

OperandRef CodeGenerator::UnaryOperation(int operation, const OperandRef& value) {
    requireNumber(*value, "unary numeric operation");
    const bool isMinus = operation == '-';
    const bool isReal = value->type->code == MOFA_TYPE_REAL;
    if (value->isConstant() && isReal) {
        if (isMinus) return RealConstant(-ConstantAsReal(*value));
        RaiseError(1009, "type mismatch - unable to perform unary numeric operation with '%s'", value->type->name);
    }
    if (value->isConstant()) return IntegerConstant(foldPrefix(operatorOf(operation), ConstantAsInteger(*value)));

    const MOFA_DATA_TYPES type = storedAs(*value->type);
    if (isReal || (!hasWideData && isLongInteger(type))) {
        OperandRef result = NewCall(FindSyscall(!isMinus ? "!lnot" : isReal ? "!fneg" : "!lneg"), {value});
        if (type == MOFA_TYPE_LONG) result->type = types.simple(MOFA_TYPE_LONG);
        return result;
    }
    SpillRegister();
    Load(registerA, value);
    emitter.EmitByte(isMinus ? NEG : NOT);
    return RegisterResult(resultType(type));
}

OperandRef CodeGenerator::BinaryOperation(int operation, const OperandRef& left, const OperandRef& right) {
    requireValue(*right);
    requireNumber(*left, "binary numeric operation");
    requireNumber(*right, "binary numeric operation");
    if (left->isConstant() && right->isConstant()) return foldBinary(operation, *left, *right);

    const BinaryOperator& entry = entryOf(binaryOperators, operation);
    const char* signedLongRoutine = entry.signedLongRoutine ? entry.signedLongRoutine : entry.longRoutine;
    const auto call = [&](const char* routine) { return NewCall(FindSyscall(routine), {left, right}); };
    if (oneIs(MOFA_TYPE_REAL, left, right)) return call(entry.realRoutine ? entry.realRoutine : signedLongRoutine);
    if (!hasWideData && oneIs(MOFA_TYPE_DWORD, left, right)) return call(entry.longRoutine);
    if (!hasWideData && oneIs(MOFA_TYPE_LONG, left, right)) {
        OperandRef result = call(signedLongRoutine);
        result->type = types.simple(MOFA_TYPE_LONG);
        return result;
    }

    DATA_TYPE* type = resultType(decidingType(*left, *right, "binary numeric operation"));
    LoadPair(left, right, entry.isCommutative);
    emitter.EmitByte(isSigned(type->code) && entry.signedInstruction ? entry.signedInstruction : entry.instruction);
    return RegisterResult(type);
}

OperandRef CodeGenerator::foldBinary(int operation, const Operand& left, const Operand& right) {
    const auto* real = left.type->code == MOFA_TYPE_REAL    ? &left
                       : right.type->code == MOFA_TYPE_REAL ? &right
                                                            : nullptr;
    if (!real) {
        const auto result = foldIntegers(operatorOf(operation), ConstantAsInteger(left), ConstantAsInteger(right));
        if (!result) RaiseError(1042, "integer division by zero");
        return IntegerConstant(*result);
    }
    if (!entryOf(binaryOperators, operation).realRoutine)
        RaiseError(1009, "type mismatch - unable to perform binary numeric operation with '%s'", real->type->name);
    const auto result = foldReals(operatorOf(operation), ConstantAsReal(left), ConstantAsReal(right));
    if (!result) RaiseError(1042, "floating point division by zero");
    return RealConstant(*result);
}

OperandRef CodeGenerator::Compare(int operation, const OperandRef& left, const OperandRef& right) {
    requireValue(*left);
    requireValue(*right);
    if (left->isConstant() && right->isConstant())
        return TruthConstant(foldComparison(operatorOf(operation), ValueOf(*left), ValueOf(*right)));

    bool comparesSigned = false, isSwapped = false;
    if (oneIs(MOFA_TYPE_STRING, left, right)) {
        CallIntrinsic("!strcmp", {left, right});
    } else if (oneIs(MOFA_TYPE_REAL, left, right)) {
        CallIntrinsic("!fcmp", {left, right});
    } else if (!hasWideData && (oneIs(MOFA_TYPE_DWORD, left, right) || oneIs(MOFA_TYPE_LONG, left, right))) {
        comparesSigned = !oneIs(MOFA_TYPE_DWORD, left, right);
        CallIntrinsic("!lcmp", {left, right});
    } else {
        const DATA_TYPE* type = resultType(decidingType(*left, *right, "comparasion"));
        comparesSigned = isSigned(type->code);
        isSwapped = LoadPair(left, right, true);
        emitter.EmitByte(CMP);
        freeRegister();
    }

    const Comparison& entry = entryOf(comparisons, operation);
    const JumpPair& jumps = comparesSigned ? (isSwapped ? entry.swappedSigned : entry.signedJumps)
                                           : (isSwapped ? entry.swappedUnsigned : entry.unsignedJumps);
    OperandRef condition = makeOperand(OperandKind::condition, types.boolean());
    condition->jumpIfTrue = jumps.ifTrue;
    condition->jumpIfFalse = jumps.ifFalse;
    return condition;
}

// Far more than any text can hold. Thirty constants, each of which is the one before it twice, would fill any memory.
static constexpr size_t maxJoinedText = UINT16_MAX;

// The parts are joined where the text is stored.
OperandRef CodeGenerator::Concatenate(OperandRef left, const OperandRef& right) {
    if (left->isConstant() && right->isConstant()) {
        // A text that nobody else needs grows in place, so that a long sum isn't copied for each part.
        std::string text = left->isShared() ? left->text : std::move(left->text);
        text += right->text;
        if (text.size() > maxJoinedText) RaiseError(1007, "string constant is too big");
        return StringConstant(std::move(text));
    }
    if (!left->is(OperandKind::concatenation)) {
        OperandRef whole = makeOperand(OperandKind::concatenation, types.StringType(STRING_TYPE::maxCapacity));
        whole->items.push_back(std::move(left));
        left = std::move(whole);
    }
    left->items.push_back(right);
    return left;
}
