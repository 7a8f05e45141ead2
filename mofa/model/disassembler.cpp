#include "mofa/model/disassembler.h"

#include "mofa/model/failure.h"

namespace mofa {

using pcode::Instruction;
using pcode::KvOperandKind;

std::optional<Instruction> instructionAt(const Model& model, const std::vector<uint8_t>& section, DWORD address) {
    if (address >= section.size()) return std::nullopt;
    uint8_t opcode = section[address];
    if (!pcode::mnemonic(opcode)) fail(errors::invalidData, "invalid opcode 0x%02x at address 0x%08x", opcode, address);
    pcode::AddressWidths widths{uint8_t(model.codeWidth()), uint8_t(model.dataWidth())};
    Instruction instruction = pcode::decode(std::span(section).subspan(address), widths);
    if (instruction.size == 0) fail(errors::invalidAddress, "instruction is beyound code section bounds");
    return instruction;
}

std::string operandText(const Model& model, const Lookup& lookup, const Instruction& instruction, LONG address) {
    const DWORD operand = instruction.operand;
    const DWORD codeDigits = 2 * model.codeWidth(), dataDigits = 2 * model.dataWidth();
    const KvOperandKind kind = pcode::operandKind(instruction.opcode);
    const unsigned firstBit = pcode::bitFieldFirst(instruction.field);
    const unsigned lastBit = firstBit + pcode::bitFieldCount(instruction.field) - 1;

    const Index variable = lookup.variableByAddress(address, LONG(operand));
    const Name variableName = variable == none ? "(?)" : model.variables[variable].name;
    auto dataAddress = [&] {
        const char* format = kind == KvOperandKind::IndirectDataAddress ? "[@%0*x] %s" : "@%0*x %s";
        return text::format(format, dataDigits, operand, variableName);
    };

    switch (instruction.opcode & pcode::operationBits) {
    case pcode::SYSCALL:
    case pcode::SYSCALL2: {
        Index syscall = Lookup::find(lookup.syscallNumbers, LONG(operand));
        return text::format("%d %s", operand, syscall == none ? "(?)" : model.syscalls[syscall].name);
    }
    case pcode::LEA: return text::format("@%0*x %s", dataDigits, operand, variableName);
    case pcode::LOABF:
    case pcode::LOABFI:
    case pcode::LOBBF:
    case pcode::LOBBFI: return text::format("%02d:%02d ", firstBit, lastBit) + dataAddress();
    case pcode::MRGBF: return text::format("%02d:%02d", firstBit, lastBit + 1);
    }

    switch (kind) {
    case KvOperandKind::None: return {};
    case KvOperandKind::CodeAddress: {
        Index target = Lookup::find(lookup.codeAddresses, LONG(operand));
        return text::format("@%0*x %s", codeDigits, operand, target == none ? "(?)" : model.addresses[target].name);
    }
    case KvOperandKind::DataAddress:
    case KvOperandKind::IndirectDataAddress: return dataAddress();
    case KvOperandKind::Imm8: return text::format("imm %d (0x%02x)", operand, operand);
    case KvOperandKind::Imm16:
    case KvOperandKind::Imm32: {
        int digits = kind == KvOperandKind::Imm16 ? 4 : 8;
        if (variable != none) return text::format("imm %0*x %s", digits, operand, variableName);
        return text::format("imm %d (%0*x) ", operand, digits, operand);
    }
    }
    return {};
}

}
