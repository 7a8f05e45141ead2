#include "bevo/code/code_generator.h"

using namespace pcode;

struct CodeGenerator::Register {
    uint8_t load8, load8Signed, load16, load16Signed, load32;
};
constinit const CodeGenerator::Register CodeGenerator::registerA{LOA8, LOA8I, LOA16, LOA16I, LOA32};
constinit const CodeGenerator::Register CodeGenerator::registerB{LOB8, LOB8I, LOB16, LOB16I, LOB32};

static bool isLoadable(const Operand& operand) { return operand.isVariable() || operand.isConstant(); }

void CodeGenerator::Load(const Register& target, const OperandRef& value) {
    if (value->is(OperandKind::element)) return Load(target, DerefToTemp(value));
    if (!isLoadable(*value)) return Load(target, CopyToTemporary(value));

    uint8_t opcode = 0;
    int size = 0;
    switch (storedAs(*value->type)) {
    case MOFA_TYPE_BYTE: opcode = target.load8, size = 1; break;
    case MOFA_TYPE_BOOLEAN:
    case MOFA_TYPE_CHAR: opcode = target.load8Signed, size = 1; break;
    case MOFA_TYPE_WORD: opcode = target.load16, size = 2; break;
    case MOFA_TYPE_SHORT: opcode = hasWideData ? target.load16Signed : target.load16, size = 2; break;
    case MOFA_TYPE_REAL: opcode = target.load32, size = 4; break;
    default: opcode = hasWideData ? target.load32 : target.load16, size = hasWideData ? 4 : 2; break;
    }
    if (value->isConstant()) {
        emitter.EmitByte(opcode | Immediate);
        emitter.Emit(value->value, size);
    } else {
        emitter.Emit(value->variable->isByRef() ? opcode | Indirect : opcode, *value->variable->address);
    }
}

// What register A holds becomes a variable in place, wherever the operand is used.
void CodeGenerator::SpillRegister() {
    if (!inRegisterA) return;
    Operand& operand = *inRegisterA;
    freeRegister();
    static constexpr std::string_view name = "_tmp_numeric_result";
    operand.kind = OperandKind::variable;
    operand.variable = &NewVariable(MOFA_VAR_TEMP, name, operand.type, {.kind = AddressTag::temporary, .name = name});
    AllocateVariable(operand, false);
    emitter.Emit(fullStore, *operand.variable->address);
}

void CodeGenerator::freeRegister() {
    if (!inRegisterA) return;
    inRegisterA->kind = OperandKind::spent;
    inRegisterA->holder = nullptr;
    inRegisterA = nullptr;
}

// The left value goes into A and the right one into B.
bool CodeGenerator::LoadPair(const OperandRef& left, const OperandRef& right, bool isCommutative) {
    if (left.get() == inRegisterA && isLoadable(*right)) {
        Load(registerB, right);
        return false;
    }
    if (isCommutative && right.get() == inRegisterA && isLoadable(*left)) {
        Load(registerB, left);
        return true;
    }
    SpillRegister();
    if (isLoadable(*right)) {
        Load(registerA, left);
        Load(registerB, right);
    } else if (isLoadable(*left)) {
        Load(registerB, right);
        Load(registerA, left);
    } else {
        const OperandRef temporary = CopyToTemporary(right);
        Load(registerA, left);
        Load(registerB, temporary);
    }
    return false;
}

// The operand for what an instruction has left in register A.
OperandRef CodeGenerator::RegisterResult(DATA_TYPE* type) {
    if (inRegisterA) {
        inRegisterA->type = type;
        return OperandRef(inRegisterA);
    }
    OperandRef result = makeOperand(OperandKind::inRegister, type);
    inRegisterA = result.get();
    result->holder = &inRegisterA;
    return result;
}

void CodeGenerator::storeRegister(const Operand& target, uint32_t size) {
    const uint8_t opcode = size == 1 ? STO8 : size == 2 ? STO16 : STO32;
    emitter.Emit(target.variable->isByRef() ? opcode | Indirect : opcode, *target.variable->address);
}
