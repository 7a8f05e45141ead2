#include "common/pcode/operand_text.h"

#include "system/text.h"

namespace pcode {

std::string operandText(const Instruction& instruction, AddressWidths widths, const OperandNames& names) {
    constexpr const char* unknown = "(?)";
    const uint32_t operand = instruction.operand;
    const KvOperandKind kind = operandKind(instruction.opcode);
    const unsigned firstBit = bitFieldFirst(instruction.field);
    const unsigned lastBit = firstBit + bitFieldCount(instruction.field) - 1;
    auto dataAddress = [&] {
        const char* format = kind == KvOperandKind::IndirectDataAddress ? "[@%0*x] %s" : "@%0*x %s";
        return text::format(format, 2 * widths.data, operand, names.variable(operand).value_or(unknown));
    };

    switch (instruction.opcode & operationBits) {
    case SYSCALL:
    case SYSCALL2: return text::format("%d %s", operand, names.syscall(operand).value_or(unknown));
    case LEA: return dataAddress();
    case LOABF:
    case LOABFI:
    case LOBBF:
    case LOBBFI: return text::format("%02d:%02d ", firstBit, lastBit) + dataAddress();
    case MRGBF: return text::format("%02d:%02d", firstBit, lastBit + 1);
    }

    switch (kind) {
    case KvOperandKind::None: return {};
    case KvOperandKind::CodeAddress:
        return text::format("@%0*x %s", 2 * widths.code, operand, names.label(operand).value_or(unknown));
    case KvOperandKind::DataAddress:
    case KvOperandKind::IndirectDataAddress: return dataAddress();
    case KvOperandKind::Imm8: return text::format("imm %d (0x%02x)", operand, operand);
    case KvOperandKind::Imm16:
    case KvOperandKind::Imm32: {
        const int digits = kind == KvOperandKind::Imm16 ? 4 : 8;
        if (auto variable = names.variable(operand)) return text::format("imm %0*x %s", digits, operand, *variable);
        return text::format("imm %d (%0*x) ", operand, digits, operand);
    }
    }
    return {};
}

}
