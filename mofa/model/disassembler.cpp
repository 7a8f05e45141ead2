#include "mofa/model/disassembler.h"

#include "common/pcode/operand_text.h"
#include "mofa/model/failure.h"

namespace mofa {

using pcode::Instruction;

namespace {

class NamesAt final : public pcode::OperandNames {
public:
    NamesAt(const Model& model, const Lookup& lookup, LONG address)
        : model_(model), lookup_(lookup), address_(address) {}

    std::optional<std::string> label(uint32_t codeAddress) const override {
        return nameOf(model_.addresses, Lookup::find(lookup_.codeAddresses, LONG(codeAddress)));
    }
    std::optional<std::string> variable(uint32_t dataAddress) const override {
        return nameOf(model_.variables, lookup_.variableByAddress(address_, LONG(dataAddress)));
    }
    std::optional<std::string> syscall(uint32_t number) const override {
        return nameOf(model_.syscalls, Lookup::find(lookup_.syscallNumbers, LONG(number)));
    }

private:
    template <class Table> static std::optional<std::string> nameOf(const Table& table, Index index) {
        return index == none ? std::nullopt : std::optional<std::string>(table[index].name);
    }

    const Model& model_;
    const Lookup& lookup_;
    LONG address_;
};

pcode::AddressWidths widthsOf(const Model& model) { return {uint8_t(model.codeWidth()), uint8_t(model.dataWidth())}; }

}

std::optional<Instruction> instructionAt(const Model& model, const std::vector<uint8_t>& section, DWORD address) {
    if (address >= section.size()) return std::nullopt;
    uint8_t opcode = section[address];
    if (!pcode::mnemonic(opcode)) fail(errors::invalidData, "invalid opcode 0x%02x at address 0x%08x", opcode, address);
    Instruction instruction = pcode::decode(std::span(section).subspan(address), widthsOf(model));
    if (instruction.size == 0) fail(errors::invalidAddress, "instruction is beyound code section bounds");
    return instruction;
}

std::string operandText(const Model& model, const Lookup& lookup, const Instruction& instruction, LONG address) {
    return pcode::operandText(instruction, widthsOf(model), NamesAt(model, lookup, address));
}

}
