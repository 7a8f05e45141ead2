#include "modra/codegen/tac.h"

#include "modra/codegen/block.h"
#include "modra/codegen/temporaries.h"
#include "modra/module/module.h"

namespace modra {

template <class Action> static void forEachVariable(CKvTac& tac, Action action) {
    if (tac.destination()) action(*tac.destination());
    for (const Value& operand : tac.operands())
        if (CKvVariable* variable = operand.variable()) action(*variable);
}

void CKvTac::HoldVariables() { forEachVariable(*this, addUse); }
void CKvTac::ReleaseVariables() { forEachVariable(*this, removeUse); }

void CKvTac::AllocateVariables(CKvModule& module) {
    forEachVariable(*this, [&](CKvVariable& variable) {
        if (!variable.address) module.variables.allocate(variable);
    });
}

void CKvTac::SetDst(CKvVariable* destination) {
    if (destination) addUse(*destination);
    if (CKvVariable* former = std::exchange(destination_, destination)) removeUse(*former);
}

CKvTac* CKvTac::NextSignificant() const {
    CKvTac* tac = next;
    while (tac && (tac->kind == EKvTac_BeginScope || tac->kind == EKvTac_EndScope || tac->kind == EKvTac_LineInfo))
        tac = tac->next;
    return tac;
}

CKvTac* CKvTac::onlyReader(EKvTac wanted) const {
    constexpr uint32_t writtenAndRead = 2;
    if (!destination_ || !isTemporary(*destination_) || destination_->tacRefCount != writtenAndRead) return nullptr;
    CKvTac* reader = NextSignificant();
    return reader && reader->kind == wanted && reader->operands()[0].variable() == destination_ ? reader : nullptr;
}

void CKvTac::absorb(CKvTac& reader, CKvBasicBlock& block) {
    SetDst(reader.destination_);
    block.remove(reader);
}

static void makeOperand(Value& value) {
    required(value.type);
    value.lastOperand = nullptr;
}

Value operandFrom(const Value& value) {
    Value operand = value;
    makeOperand(operand);
    return operand;
}

TacWithList::TacWithList(EKvTac kind, EKvTacStage stage, CKvVariable* destination, std::vector<Value> values)
    : CKvTac(kind, stage, destination), operands_(std::move(values)) {
    std::ranges::for_each(operands_, makeOperand);
}

void TacWithList::AddOperand(const Value& value) {
    operands_.push_back(operandFrom(value));
    if (CKvVariable* variable = value.variable()) addUse(*variable);
}

}
