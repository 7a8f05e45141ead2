#include "modra/disassembler/disassembler.h"

#include "common/model/buffer.h"
#include "common/model/methods.h"
#include "common/pcode/operand_text.h"
#include "modra/items/addresses.h"
#include "modra/items/function_manager.h"
#include "modra/module/module.h"
#include "modra/scopes/scope_manager.h"

namespace modra {

namespace {

// Variables are those that the instruction's scope sees. Without a module nothing has a name.
class NamesAt final : public pcode::OperandNames {
public:
    NamesAt(const CKvModule* module, uint32_t address) : module_(module), address_(address) {}

    std::optional<std::string> label(uint32_t codeAddress) const override {
        const CKvAddress* target = module_ ? module_->addresses.codeByValue.find(codeAddress) : nullptr;
        return target ? std::optional(text::narrow(target->tag)) : std::nullopt;
    }
    std::optional<std::string> variable(uint32_t dataAddress) const override {
        const CKvScope* scope = module_ ? module_->scopes.findByAddress(address_) : nullptr;
        return nameOf(scope ? scope->findVariable(dataAddress, true) : nullptr);
    }
    std::optional<std::string> syscall(uint32_t number) const override {
        return nameOf(module_ ? module_->functions.bySyscall.find(number) : nullptr);
    }

private:
    static std::optional<std::string> nameOf(const SrcItem* item) {
        return item ? std::optional(text::narrow(item->name)) : std::nullopt;
    }

    const CKvModule* module_;
    uint32_t address_;
};

}

HRESULT CKvDasm::put_CodeAddressSize(ULONG_PTR size) {
    if (size != 2 && size != 3) return com::fail(E_INVALIDARG);
    widths_.code = uint8_t(size);
    return S_OK;
}

HRESULT CKvDasm::put_DataAddressSize(ULONG_PTR size) {
    if (size != 2 && size != 4) return com::fail(E_INVALIDARG);
    widths_.data = uint8_t(size);
    return S_OK;
}

HRESULT CKvDasm::GetInstructionSize(BYTE opcode, ULONG_PTR* size) {
    if (!pcode::mnemonic(opcode)) return ReportError(errors::invalidData, "invalid Opcode 0x%02x", opcode);
    return returnValue(pcode::instructionSize(opcode, widths_), size);
}

HRESULT CKvDasm::Disassemble(ULONG_PTR address, BSTR* opcodeText, BSTR* operandText, ULONG_PTR* size) {
    if (opcodeText) *opcodeText = nullptr;
    if (operandText) *operandText = nullptr;
    if (size) *size = 0;
    if (!code_) return com::fail(HRESULT_FROM_WIN32(errors::invalidState));
    return com::guard([&] {
        const std::span<const BYTE> code = bytesOf(*code_);
        if (uint32_t(address) >= code.size()) return S_FALSE;
        const pcode::Instruction instruction = instructionAt(code, uint32_t(address));
        Bstr mnemonic = pcode::mnemonic(instruction.opcode);
        if (operandText) {
            const NamesAt names(own(module_.get()), uint32_t(address));
            *operandText = Bstr(pcode::operandText(instruction, widths_, names)).detach();
        }
        if (opcodeText) *opcodeText = mnemonic.detach();
        if (size) *size = instruction.size;
        return S_OK;
    });
}

pcode::Instruction CKvDasm::instructionAt(std::span<const BYTE> code, uint32_t address) const {
    if (!pcode::mnemonic(code[address]))
        ThrowError(errors::invalidData, "invalid Opcode 0x%02x at address 0x%08x", code[address], address);
    const pcode::Instruction instruction = pcode::decode(code.subspan(address), widths_);
    if (instruction.size == 0) ThrowError(errors::invalidAddress, "instruction is beyound code section bounds");
    return instruction;
}

}
