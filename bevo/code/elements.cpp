#include "bevo/code/code_generator.h"
#include "bevo/code/constants.h"

#include <algorithm>

using namespace pcode;

// a(index) or, for a structure, the member with that number.
OperandRef CodeGenerator::Index(const OperandRef& base, const OperandRef& index) {
    if (base->is(OperandKind::call)) return Index(CopyToTemporary(base), index);

    const bool isFixed = index->isConstant();
    const int64_t number = isFixed ? ConstantAsInteger(*index) : 0;
    if (base->type->code == MOFA_TYPE_ARRAY) {
        const auto& array = static_cast<const ARRAY_TYPE&>(*base->type);
        if (isFixed && (number < 0 || number >= array.count))
            RaiseError(1029, "array index '%d' is out of bounds ('%d' elements in array)", number, array.count);
    } else {
        const auto& structure = static_cast<const STRUCT_TYPE&>(*base->type);
        if (number < 0 || number >= int64_t(structure.members.size()))
            RaiseError(1029, "struct member index '%d' is out of bounds ('%d' members in struct '%s')", number,
                       structure.members.size(), structure.name);
    }
    const Part part = partOf(*base->type, uint32_t(number));
    if (isFixed && base->isVariable() && !base->variable->isByRef()) return fixedElement(base, part.type, part.offset);

    OperandRef element = makeOperand(OperandKind::element, part.type);
    element->base = base;
    if (base->is(OperandKind::element)) {
        element->base = base->base;
        element->items = base->items;
    }
    element->items.push_back(index);
    return element;
}

OperandRef CodeGenerator::fixedElement(const OperandRef& base, DATA_TYPE* type, uint32_t offset) {
    const Variable& whole = *base->variable;
    OperandRef element = makeOperand(OperandKind::variable, type);
    element->variable = &program.variables.emplace_back(whole.flags, 0, whole.name, type,
                                                        &emitter.SubAddress(*whole.address, offset), whole.owner);
    element->base = base;
    return element;
}

OperandRef CodeGenerator::Member(const OperandRef& base, const Name& name, std::string_view text) {
    const auto& structure = static_cast<const STRUCT_TYPE&>(*base->type);
    const auto member = structure.indices.find(&name);
    if (member == structure.indices.end()) RaiseError(1028, "'%s' is not member of '%s'", text, structure.name);
    return Index(base, IntegerConstant(int64_t(member->second)));
}

// Before an element is used more than once, as in For a(next()) = 1 To 3: what its indices compute is computed once.
void CodeGenerator::SettleIndices(Operand& target) {
    if (!target.is(OperandKind::element)) return;
    for (OperandRef& index : target.items)
        if (!index->isVariable() && !index->isConstant()) index = CopyToTemporary(index);
}

// A by-reference variable that points to the element.
OperandRef CodeGenerator::DerefToTemp(const OperandRef& element) {
    OperandRef pointer = newTemporary(MOFA_VAR_BYREF, element->type);
    pointer->base = ResolveReference(*pointer->variable, *element);
    return pointer;
}

// Has the system store an element's address in a by-reference variable. What the result holds must live as long as the
// address is used.
OperandRef CodeGenerator::ResolveReference(const Variable& pointer, const Operand& element) {
    FUNCTION& procedure = FindSyscall("!gotoidx");
    OperandList arguments{element.base, IntegerConstant(int64_t(element.items.size()))};
    arguments.insert(arguments.end(), element.items.begin(), element.items.end());
    if (arguments.size() > procedure.parameters.size())
        RaiseError(1030, "too many indices (!gotoidx accepts %d indices)", procedure.parameters.size());
    if (!procedure.result) RaiseError(1030, "argument count mismatch for '%s'", procedure.name);

    for (size_t i = 0; i < arguments.size(); ++i)
        arguments[i] = MatchArgument(procedure, *procedure.parameters[i], arguments[i], false);
    passArguments(procedure, arguments);
    emitter.Emit(LEA, *pointer.address);
    storeAddress(*procedure.result);
    EmitCallInstruction(procedure);
    return arguments[0];
}
