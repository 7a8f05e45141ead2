#pragma once
// How a disassembler shows an operand.

#include "common/pcode/instructions.h"

#include <optional>
#include <string>

namespace pcode {

// What a program's numbers stand for, seen from one instruction.
class OperandNames {
public:
    virtual std::optional<std::string> label(uint32_t codeAddress) const = 0;
    virtual std::optional<std::string> variable(uint32_t dataAddress) const = 0;
    virtual std::optional<std::string> syscall(uint32_t number) const = 0;

protected:
    ~OperandNames() = default;
};

// "@000013 ?F:f", "imm 5 (0x05)"; unknown names are "(?)", no operand gives an empty text.
std::string operandText(const Instruction& instruction, AddressWidths widths, const OperandNames& names);

}
