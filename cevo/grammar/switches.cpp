// A switch is one call of the platform's "!jmptbl". That looks the value up in a table of the read-only data, which
// gives the distance from behind the call to the section. Call and table are made once the body has been read.

#include "cevo/compiler.h"

namespace cevo {

// switch (a) { case 1: ... default: ... }
void CCompiler::ParseSwitch() {
    NextToken();
    const Block end = CreateBlock("!_switch_end");
    const Block lead = CreateBlock("!_unreachable"); // for what stands before the first section
    const Value value = ParseSwitchValue();
    TSwitch record;
    record.dispatch = CurrentBlock();

    PlaceBlock(lead);
    TOpenScope& scope = OpenScope();
    scope.breakTarget = end;
    scope.switchRecord = &record;
    ParseCompound();
    CloseScope();
    check(CurrentBlock()->Link(end.get()));
    if (!record.defaultBlock) check(record.dispatch->Link(end.get()));

    EmitJumpTable(record, *EmitDispatch(record, value), lead, end);
    PlaceBlock(end);
    EmitLineInfo(GetCurrentToken().pos);
}

Value CCompiler::ParseSwitchValue() {
    Take('(');
    const Value value = ParseExpression();
    const Type type = operandType(*TypeOf(value));
    if (!isInteger(*type)) Raise(errorSwitchNotInteger);
    if (kindOf(*type) < EKvType_Int8 || kindOf(*type) > EKvType_UInt16) Raise(errorSwitchTooWide);
    Take(')');
    return value;
}

// Gives the table, which is still empty: a head of four bytes, and four for each case.
Ref<IKvRData> CCompiler::EmitDispatch(const TSwitch& record, const Value& value) {
    const Ref<IKvRData> table = com::get(*constants_, &IKvConstMgr::CreateRData, nullptr);
    const Type bytes = ArrayType(EKvType_Array, *SimpleType(EKvType_UInt8), uint32_t(4 + 4 * record.cases.size()));
    check(com::get(*table, &IKvRData::get_Value)->Setup(bytes.get(), nullptr));

    SetCurrentBlock(record.dispatch);
    const Function jumpByTable = StdFunction(EKvStdFunc_jmptbl);
    const Ref<IKvVariableList> arguments = com::get(*jumpByTable, &IKvFunction::get_ArgumentList);
    Move(ValueOf(com::get(*arguments, &IKvVariableList::get_Item, 0)), value);
    check(generator_->CreateRegLoadRDataTac(table.get(), EKvReg_A));
    check(generator_->CreateRegStoreVariableTac(com::get(*arguments, &IKvVariableList::get_Item, 1).get(),
                                                EKvIndir_Direct));
    check(generator_->CreateInvokeTac(jumpByTable.get()));
    return table;
}

// The instruction that fills the table stands behind the start of every section, where their addresses are known.
// Without a default, its own block is where the other values go.
void CCompiler::EmitJumpTable(const TSwitch& record, IKvRData& table, const Block& lead, const Block& end) {
    const Block& home = !record.defaultBlock || isReachable(*end) ? end : record.lastSection;
    std::vector<LONG> values;
    std::vector<IKvBasicBlock*> blocks;
    for (const auto& [key, entry] : record.cases) {
        values.push_back(entry.value);
        blocks.push_back(entry.block.get());
    }

    // A goto into a switch that is otherwise dead keeps the table alive, and the table names every section.
    if (!isReachable(*record.dispatch)) check(home->Link(record.dispatch.get()));
    // The distances count from the first code behind the call.
    if (record.isEnteredBeforeSections) check(record.dispatch->Link(lead.get()));
    const Block& first = record.isEnteredBeforeSections ? lead : record.firstCase;

    SetCurrentBlock(home);
    check(generator_->CreateSwitchTac(&table, values.size(), values.data(), blocks.data(), first.get(),
                                      record.defaultBlock.get()));
}

// Null unless the statement stands directly between the braces of a switch.
TSwitch* CCompiler::SwitchOfCurrentScope() { return IsGlobalScope() ? nullptr : scopes_.end()[-2].switchRecord; }

// Control may arrive at the current place from anywhere.
void CCompiler::NoteEntryPoint() {
    for (const TOpenScope& scope : scopes_)
        if (scope.switchRecord && !scope.switchRecord->lastSection) scope.switchRecord->isEnteredBeforeSections = true;
}

void CCompiler::ParseCase() {
    NextToken();
    TSwitch* record = SwitchOfCurrentScope();
    if (!record) Raise(errorIllegalCase);
    const auto value = LONG(ParseIntConstExpression());
    Expect(':');
    if (record->cases.contains(uint16_t(value))) Raise(errorCaseTwice, value);
    NextToken();

    const Block block = BeginSection(*record, text::format("!_case %d", value));
    record->cases[uint16_t(value)] = {value, block};
    if (!record->firstCase) record->firstCase = block;
}

void CCompiler::ParseDefault() {
    NextToken();
    Take(':');
    TSwitch* record = SwitchOfCurrentScope();
    if (!record) Raise(errorIllegalDefault);
    if (record->defaultBlock) Raise(errorDefaultTwice);
    record->defaultBlock = BeginSection(*record, "!_default");
}

// Each section has a scope of its own, so that no jump passes the start of a variable.
Block CCompiler::BeginSection(TSwitch& record, std::string_view name) {
    record.lastSection = CreateBlock(name);
    SetCurrentBlock(record.lastSection, EKvSetCurrentBlock_Link);
    check(record.dispatch->Link(record.lastSection.get()));
    CloseScope();
    OpenScope();
    return record.lastSection;
}

}
