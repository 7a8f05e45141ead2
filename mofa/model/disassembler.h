#pragma once
// Shows P-code with the names of what it refers to.

#include "common/pcode/instructions.h"
#include "mofa/model/lookup.h"

namespace mofa {

// The instruction at an address of a section, or none behind its end. Refuses bytes that are no instruction.
std::optional<pcode::Instruction> instructionAt(const Model& model, const std::vector<uint8_t>& section, DWORD address);
// The operand of the instruction at that address.
std::string operandText(const Model& model, const Lookup& lookup, const pcode::Instruction& instruction, LONG address);

}
