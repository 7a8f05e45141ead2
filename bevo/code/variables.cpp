#include "bevo/code/code_generator.h"

#include <algorithm>

Variable& CodeGenerator::NewVariable(uint8_t flags, std::string_view name, DATA_TYPE* type, const AddressTag& tag) {
    return program.variables.emplace_back(flags, 0, name, type, &emitter.NewDataAddress(tag));
}

// Gives a variable memory for as long as the operand lives.
void CodeGenerator::AllocateVariable(Operand& operand, bool isPublic) {
    Variable& variable = *operand.variable;
    ADDRESS& address = *variable.address;
    StorageArea& area = program.isGlobal() ? program.globals : program.locals;
    const uint32_t size = variable.isByRef() ? emitter.widths.data : variable.type->size;
    address.value = area.take(operand.storage, size, variable.isTemporary());
    address.flags |= isPublic ? MOFA_ADDR_DEFINED | MOFA_ADDR_PUBLIC : MOFA_ADDR_DEFINED;
    variable.owner = &program.scope();
}

void CodeGenerator::InitVariable(const OperandRef& variable) {
    switch (variable->type->code) {
    case MOFA_TYPE_STRING: { // length 0, then the capacity
        SpillRegister();
        Load(registerA, IntegerConstant(static_cast<STRING_TYPE*>(variable->type)->capacity * 256));
        emitter.Emit(pcode::STO16, *variable->variable->address);
        break;
    }
    case MOFA_TYPE_ARRAY:
    case MOFA_TYPE_STRUCT: CallWithAddress("!initobj", variable, variable->type->runTimeRecord); break;
    default: break;
    }
}

// The caller's memory for a function's result holds anything: the function begins with 0, False or an empty text.
void CodeGenerator::ClearResult(Variable& result) {
    const OperandRef place = makeOperand(result);
    switch (result.type->code) {
    case MOFA_TYPE_STRING: // behind its length is the room that the caller has
        Load(registerA, IntegerConstant(0));
        storeRegister(*place, 1);
        break;
    case MOFA_TYPE_STRUCT: Clear(place); break;
    default: clearNumbers(place);
    }
}

void CodeGenerator::Clear(const OperandRef& whole) {
    if (!Program::FindSymbol(names.find("!load"))) {
        clearNumbers(whole);
        return InitVariable(whole);
    }
    const uint32_t size = whole->type->size;
    uint32_t start = 0, piece = size;
    if (!whole->variable->isByRef()) {
        if (size == whole->type->payload + 2) start = 2; // it has no other header, and this one is set up
        piece = std::min(size - start, 512u);            // for constants there is little room
    }
    ReferenceList& zeros = emitter.readOnly.add(std::vector<uint8_t>(piece)).references;
    for (uint32_t at = start; at < size; at += piece)
        CallWithAddress("!load", at ? fixedElement(whole, whole->type, at) : whole, zeros,
                        IntegerConstant(std::min(piece, size - at)));
    if (!start) InitVariable(whole);
}

// One by one, for platforms that can't load many at once.
void CodeGenerator::clearNumbers(const OperandRef& part) {
    if (part->is(OperandKind::element)) return clearNumbers(DerefToTemp(part));
    const uint32_t count = ElementCount(part->type);
    switch (part->type->code) {
    case MOFA_TYPE_STRING: break;
    case MOFA_TYPE_ARRAY: {
        if (!count) break;
        const OperandRef index = NewTemporary(types.simple(MOFA_TYPE_WORD));
        Assign(index, IntegerConstant(0));
        ADDRESS& next = NewCodeAddress("!clear");
        emitter.DefineLabel(next);
        clearNumbers(Index(part, index));
        Assign(index, BinaryOperation('+', index, IntegerConstant(1)));
        JumpIfTrue(Compare('<', index, IntegerConstant(count)), next);
        break;
    }
    case MOFA_TYPE_STRUCT:
        for (uint32_t member = 0; member < count; ++member)
            clearNumbers(Index(part, IntegerConstant(member)));
        break;
    case MOFA_TYPE_REAL: Assign(part, RealConstant(0)); break;
    default: Assign(part, IntegerConstant(0));
    }
}

OperandRef CodeGenerator::newTemporary(uint8_t flags, DATA_TYPE* type) {
    const uint32_t number = nextTemporary++;
    Variable& variable = NewVariable(flags | MOFA_VAR_TEMP, "_tmp_", type,
                                     {.kind = AddressTag::temporary, .number = number, .name = "_tmp_"});
    variable.number = number;
    OperandRef temporary = makeOperand(variable);
    AllocateVariable(*temporary, false);
    return temporary;
}

OperandRef CodeGenerator::NewTemporary(DATA_TYPE* type) {
    OperandRef temporary = newTemporary(0, type);
    InitVariable(temporary);
    return temporary;
}

OperandRef CodeGenerator::CopyToTemporary(const OperandRef& value) {
    if (!value->type) RaiseError(1009, "subroutine cannot be r-value");
    OperandRef temporary = NewTemporary(isString(value->type) ? types.StringType(roomOf(*value)) : value->type);
    Assign(temporary, value);
    return temporary;
}
