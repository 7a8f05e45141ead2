#pragma once
// Shows P-code, with the names that a loaded module has for its labels, variables and system calls.

#include "common/pcode/instructions.h"
#include "interfaces/modra.h"
#include "system/object.h"

namespace modra {

class CKvDasm final : public com::Object<IKvDasm, com::ErrorInfoFor<IKvDasm>> {
public:
    HRESULT get_CodeAddressSize(ULONG_PTR* size) override { return returnValue(widths_.code, size); }
    HRESULT put_CodeAddressSize(ULONG_PTR size) override;
    HRESULT get_DataAddressSize(ULONG_PTR* size) override { return returnValue(widths_.data, size); }
    HRESULT put_DataAddressSize(ULONG_PTR size) override;
    HRESULT get_Code(IKvBuffer** code) override { return returnObject(code_.get(), code); }
    HRESULT put_Code(IKvBuffer* code) override { return code_ = code, S_OK; }
    HRESULT get_Module(IKvModule** module) override { return returnObject(module_.get(), module); }
    HRESULT put_Module(IKvModule* module) override { return module_ = module, S_OK; }
    HRESULT GetInstructionSize(BYTE opcode, ULONG_PTR* size) override;
    HRESULT Disassemble(ULONG_PTR address, BSTR* opcodeText, BSTR* operandText, ULONG_PTR* size) override;

private:
    pcode::Instruction instructionAt(std::span<const BYTE> code, uint32_t address) const;

    pcode::AddressWidths widths_;
    Ref<IKvBuffer> code_;
    Ref<IKvModule> module_;
};

}
