// Instructions of the last stage: they become bytes, or note where in the code something lies.

#include "modra/codegen/block.h"
#include "modra/codegen/generator.h"
#include "modra/codegen/opcodes.h"
#include "modra/codegen/registers.h"
#include "modra/codegen/tac.h"
#include "modra/codegen/temporaries.h"
#include "modra/items/addresses.h"
#include "modra/items/constants.h"
#include "modra/module/lines.h"
#include "modra/module/module.h"
#include "modra/scopes/scope.h"
#include "system/text.h"

namespace modra {

void CKvAllocTac::Compile(CKvModule& module, CKvBasicBlock& block) {
    CKvVariable& variable = *destination_;
    if (variable.variableKind != EKvVariable_Temp || !variable.address) module.variables.allocate(variable);
    if (block.isReachable()) module.generator.construct(variable, required(variable.type));
}

template <> void CKvBeginScopeTac::Compile(CKvModule& module, CKvBasicBlock&) {
    scope.begin.address = module.generator.section().offset();
}

template <> void CKvEndScopeTac::Compile(CKvModule& module, CKvBasicBlock&) {
    scope.end.address = module.generator.section().offset();
    for (CKvDecl* decl : scope.decls)
        if (auto* variable = decl->item.as<CKvVariable>()) module.variables.free(*variable);
}

// Line records hold addresses of the code section, so the initialisation has none. Where a line begins, a debugger may
// have changed any variable, or have come from anywhere.
void CKvLineInfoTac::Compile(CKvModule& module, CKvBasicBlock& block) {
    while (next && next->kind == EKvTac_LineInfo)
        block.remove(*next);
    const CKvCodeGenSection& section = module.generator.section();
    if (section.isInit()) return;

    CKvLineInfo* last = module.lines.list().last();
    if (last && last->address() == section.offset()) return last->position.moveTo(place);
    if (last && last->position.line() == place.line && Name(place.path, Case::ignored).matches(last->position.path()))
        return;
    if (module.generator.isDebug()) {
        module.registers.storeResult();
        module.registers.forgetAll();
    }
    module.lines.create(place, section.offset());
}

void CKvOpcodeTac::Compile(CKvModule& module, CKvBasicBlock&) {
    module.registers.prepareFor(opcode_);
    module.generator.section().emit(opcode_);
}

// A store leaves the flags alone, so it may stand between a comparison and its jump.
void CKvJmpTac::Compile(CKvModule& module, CKvBasicBlock&) {
    module.registers.storeResult();
    module.generator.section().emit(JumpOpcode(jump_));
    module.generator.EmitAddress(target_.address());
}

void CKvRegLoadTac::Compile(CKvModule& module, CKvBasicBlock&) { module.registers.load(operands_[0], register_); }

void CKvRegCommLoadTac::Compile(CKvModule& module, CKvBasicBlock&) {
    CKvRegisterMgr& registers = module.registers;
    const auto& [one, other] = operands_;
    if (registers.holds(EKvReg_A, other)) return registers.load(one, EKvReg_B);
    if (registers.holds(EKvReg_B, one)) return registers.load(other, EKvReg_A);
    registers.load(one, EKvReg_A);
    registers.load(other, EKvReg_B);
}

void CKvRegLoadAddrOffsTac::Compile(CKvModule& module, CKvBasicBlock&) {
    CKvRegisterMgr& registers = module.registers;
    const EKvIndir mode = addressMode(*destination_);
    if (registers.holds(EKvReg_A, operands_[0])) return registers.load(*destination_, EKvReg_B, mode);
    registers.load(*destination_, EKvReg_A, mode);
    registers.load(operands_[0], EKvReg_B);
}

void CKvRegLoadRDataTac::Compile(CKvModule& module, CKvBasicBlock&) {
    module.registers.LoadAddress(data_.address, register_);
}

void RegLoadTypeRecordTac::Compile(CKvModule& module, CKvBasicBlock&) { module.registers.loadLinkedPlace(uses_); }

void CKvRegLoadVariableTac::Compile(CKvModule& module, CKvBasicBlock&) {
    module.registers.load(*destination_, register_, mode_);
}

void CKvRegStoreVariableTac::Compile(CKvModule& module, CKvBasicBlock&) {
    module.registers.store(*destination_, mode_);
}

void CKvRegSetResultTac::Compile(CKvModule& module, CKvBasicBlock&) { module.registers.setResult(*destination_); }

static uint32_t placeOf(CKvBasicBlock& block) {
    const uint32_t place = block.address().value;
    if (place == KV_NONE) ThrowError(errors::invalidData, "jump table refers to a block without an address");
    return place;
}

// Words of 16 bits: the default's distance, the number of cases, and each case's value and distance. Distances count
// from the first of all these blocks, which follows the system call that reads the table.
void CKvSwitchTac::Compile(CKvModule&, CKvBasicBlock& block) {
    std::span<BYTE> table = table_.value.bytes();
    if (table.size() / 4 < 1 + cases_.size()) ThrowError(errors::invalidData, "jump table is too short");
    const auto put = [&](uint32_t word) {
        table[0] = BYTE(word);
        table[1] = BYTE(word >> 8);
        table = table.subspan(2);
    };
    if (!firstCase_ && !defaultCase_) return put(0), put(0);

    const uint32_t base =
        std::min(firstCase_ ? placeOf(*firstCase_) : KV_NONE, defaultCase_ ? placeOf(*defaultCase_) : KV_NONE);
    const auto putDistanceOf = [&](CKvBasicBlock& target) {
        const uint32_t distance = placeOf(target) - base;
        if (distance > UINT16_MAX) ThrowError(errors::invalidData, "switch is too large for its jump table");
        put(distance);
    };
    putDistanceOf(defaultCase_ ? *defaultCase_ : block);
    put(uint32_t(cases_.size()));
    for (const Case& each : cases_) {
        put(uint32_t(each.value));
        putDistanceOf(*each.block);
    }
}

void CKvHtmlLabelAddressTac::Compile(CKvModule& module, CKvBasicBlock&) {
    module.registers.storeResult();
    module.registers.forgetAll();
    label_.block.address().value = module.generator.sectionOf(0).offset();
}

}
