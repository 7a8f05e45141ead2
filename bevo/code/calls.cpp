#include "bevo/code/code_generator.h"

#include <algorithm>

// A variable called `val` or `str` doesn't hide the conversion from the compiler.
FUNCTION& CodeGenerator::FindSyscall(std::string_view name) {
    const Symbol* symbol = Program::FindSymbol(names.find(name));
    while (symbol && symbol->kind != Symbol::namesProcedure)
        symbol = symbol->hidden;
    if (!symbol) RaiseError(1022, "platform does not export '%s' syscall", name);
    return *symbol->procedure;
}

OperandRef CodeGenerator::NewCall(FUNCTION& procedure, OperandList arguments) {
    if (OperandRef folded = FoldCall(procedure, arguments)) return folded;
    return MakeCall(procedure, std::move(arguments));
}

OperandRef CodeGenerator::MakeCall(FUNCTION& procedure, OperandList arguments) {
    // A long sum of reals is a call in a call in a call: it is emitted piece by piece.
    static constexpr uint16_t maxDepth = 64;
    OperandRef call = makeOperand(OperandKind::call, procedure.resultType());
    call->procedure = &procedure;
    call->items = std::move(arguments);
    for (OperandRef& argument : call->items) {
        if (argument->depth >= maxDepth) argument = CopyToTemporary(argument);
        call->depth = std::max<uint16_t>(call->depth, argument->depth + 1);
    }
    return call;
}

void CodeGenerator::CallIntrinsic(std::string_view name, std::initializer_list<OperandRef> arguments) {
    EmitCall({}, *MakeCall(FindSyscall(name), arguments));
}

// The variable that an element or member belongs to.
static const Variable& wholeOf(const Operand& part) {
    const Operand* whole = &part;
    while (whole->base)
        whole = whole->base.get();
    return *whole->variable;
}

// s = padded(s): the procedure would change its argument while it puts its result together. What it gets by way of a
// reference may be the target, too; only a text is never a number.
static bool isPassedByRef(const Operand& target, const FUNCTION& procedure, const OperandList& arguments) {
    for (size_t i = 0; i < arguments.size(); ++i) {
        if (!procedure.parameters[i]->isByRef()) continue;
        const Variable& passed = wholeOf(*arguments[i]);
        if (passed.address == wholeOf(target).address) return true;
        const bool isText = passed.type && isString(passed.type);
        if (passed.isByRef() && (!isText || target.type->hasHeader())) return true;
    }
    return false;
}

// A function of the program works on its result while it runs. That can be the target itself only if the function
// can't tell: best = higher(4) may read `best`, and a text may be too short for what the function keeps there
// meanwhile.
bool CodeGenerator::wouldNotice(const Operand& call, const Operand& target) const {
    const Variable& whole = wholeOf(target);
    if (whole.isTemporary() && !whole.isByRef()) return isString(target.type) && target.type != call.type;
    if (program.hasGlobalReference || isPassedByRef(target, *call.procedure, call.items)) return true;
    if (isString(target.type)) return true;
    if (program.current && &whole == program.current->result) return false; // whose caller has seen to that
    return whole.isByRef() || !whole.owner || whole.owner->kind == Program::globalScope;
}

void CodeGenerator::EmitCall(const OperandRef& target, Operand& call) {
    FUNCTION& procedure = *call.procedure;
    OperandList& arguments = call.items;
    if (arguments.size() != procedure.parameters.size())
        RaiseError(1030, "argument count mismatch for '%s'", procedure.name);
    for (size_t i = 0; i < arguments.size(); ++i)
        arguments[i] = MatchArgument(procedure, *procedure.parameters[i], arguments[i], call.isStrict);

    OperandRef received; // the result, when the target can't take it itself
    const bool isSystem = procedure.kind == FUNCTION::syscall;
    const bool needsMemory =
        procedure.result && (!target || !areReferenceCompatible(target->type, procedure.result->type));
    // Setting up this memory may be a system call, which must not come between the arguments and theirs.
    if (needsMemory && isSystem) received = NewTemporary(call.type);
    passArguments(procedure, arguments);
    if (procedure.result && !isSystem) {
        if (needsMemory)
            received = NewTemporary(call.type);
        else if (wouldNotice(call, *target))
            received = NewTemporary(call.type);
    }
    if (procedure.result) PassReference(*procedure.result, received ? received : target);

    EmitCallInstruction(procedure);
    if (target && received) Assign(target, received);
}

// A text keeps its characters. A procedure of the program may also let it grow, as if it were a variable.
DATA_TYPE* CodeGenerator::typeOfCopy(const FUNCTION& procedure, const Variable& parameter, const Operand& argument) {
    if (!parameter.type) return argument.type;
    if (!argument.type || !isString(parameter.type) || !isString(argument.type)) return parameter.type;
    if (parameter.isByRef() && procedure.kind != FUNCTION::syscall)
        return types.StringType(std::max(ElementCount(parameter.type), roomOf(argument)));
    return argument.isConstant() ? argument.type : parameter.type;
}

static bool isOwnTemporary(const Operand& operand) { return operand.isVariable() && operand.variable->isTemporary(); }

// What can be stored, or whose address can be passed, without disturbing other arguments.
OperandRef CodeGenerator::MatchArgument(const FUNCTION& procedure, const Variable& parameter,
                                        const OperandRef& argument, bool isStrict) {
    const bool isByRef = parameter.isByRef();
    if (!isByRef && argument->type &&
        (argument->isVariable() || (argument->isConstant() && isRegisterType(*argument->type))))
        return argument;
    if (isByRef && (argument->isVariable() || argument->is(OperandKind::element))) {
        const bool fits = !parameter.type || areReferenceCompatible(parameter.type, argument->type);
        if (fits) return argument->isVariable() ? argument : DerefToTemp(argument);
        if (isStrict && !isOwnTemporary(*argument))
            RaiseError(1036, "function '%s' byref argument type mismatch: required:'%s', passed: '%s'", procedure.name,
                       nameOf(parameter.type), nameOf(argument->type));
    }
    if (!argument->type && !argument->isVariable()) RaiseError(1009, "subroutine cannot be r-value");
    const OperandRef temporary = NewTemporary(typeOfCopy(procedure, parameter, *argument));
    Assign(temporary, argument);
    return temporary;
}

// There may be fewer arguments than parameters.
void CodeGenerator::passArguments(const FUNCTION& procedure, OperandList& arguments) {
    if (procedure.kind == FUNCTION::syscall) return passSystemArguments(procedure, arguments);
    for (size_t i = 0; i < arguments.size(); ++i)
        passArgument(*procedure.parameters[i], arguments[i]);
}

// All system calls share one place for their arguments, so whatever needs another system call comes first: conversions,
// then copies, the last one first because each may write over what lies before it.
void CodeGenerator::passSystemArguments(const FUNCTION& procedure, OperandList& arguments) {
    const auto isDirect = [&](size_t i) {
        return procedure.parameters[i]->isByRef() || isRegisterType(*procedure.parameters[i]->type);
    };
    // A text, array or structure that begins where the copying call has its own arguments is moved piece by piece.
    const auto isMoved = [&](size_t i) {
        const Variable& parameter = *procedure.parameters[i];
        return !parameter.isByRef() && parameter.type->hasHeader() &&
               parameter.address->value < 2u * emitter.widths.data;
    };
    for (size_t i = 0; i < arguments.size(); ++i) {
        const Variable& parameter = *procedure.parameters[i];
        if (parameter.isByRef() || (!isMoved(i) && isPlainCopy(*parameter.type, *arguments[i]->type))) continue;
        const OperandRef converted = NewTemporary(parameter.type);
        Assign(converted, arguments[i]);
        arguments[i] = converted;
    }
    for (size_t i = arguments.size(); i-- > 0;)
        if (!isDirect(i) && !isMoved(i)) passArgument(*procedure.parameters[i], arguments[i]);
    for (size_t i = 0; i < arguments.size(); ++i) {
        if (isMoved(i))
            moveBytes(*procedure.parameters[i], *arguments[i]);
        else if (isDirect(i))
            passArgument(*procedure.parameters[i], arguments[i]);
    }
}

void CodeGenerator::moveBytes(const Variable& parameter, const Operand& source) {
    SpillRegister();
    const uint32_t size = source.type->size, width = emitter.widths.data;
    const auto move = [&](uint32_t at, uint8_t load, uint8_t store) {
        emitter.Emit(load, emitter.SubAddress(*source.variable->address, at));
        emitter.EmitByte(store);
        emitter.Emit(parameter.address->value + at, int(width));
    };
    uint32_t at = 0;
    for (; at + width <= size; at += width)
        move(at, fullLoad, fullStore);
    for (; at < size; ++at)
        move(at, pcode::LOA8, pcode::STO8);
}

// No system call is needed but the one that copies values of this very kind.
bool CodeGenerator::isPlainCopy(const DATA_TYPE& to, const DATA_TYPE& from) const {
    if (storedAs(to) == MOFA_TYPE_BOOLEAN) return isRegisterType(from);
    if (isRegisterType(to)) return storedAs(from) <= MOFA_TYPE_LONG;
    if (isLongInteger(storedAs(to))) return isLongInteger(storedAs(from));
    return to.code == from.code;
}

void CodeGenerator::passArgument(Variable& parameter, const OperandRef& argument) {
    if (parameter.isByRef()) return PassReference(parameter, argument);
    const OperandRef target = makeOperand(parameter);
    InitVariable(target);
    Assign(target, argument);
}

void CodeGenerator::PassReference(const Variable& pointer, const OperandRef& value) {
    if (value->is(OperandKind::element)) {
        ResolveReference(pointer, *value);
        return;
    }
    if (!value->isVariable()) RaiseError(1037, "you can only get reference of variable");
    SpillRegister();
    const Variable& variable = *value->variable;
    emitter.Emit(variable.isByRef() ? fullLoad : pcode::LEA, *variable.address);
    storeAddress(pointer);
}

void CodeGenerator::storeAddress(const Variable& pointer) { emitter.Emit(fullStore, *pointer.address); }

// Calls an intrinsic that takes a variable and the place of a read-only item, which the linker fills in; some also want
// the item's size.
void CodeGenerator::CallWithAddress(std::string_view name, const OperandRef& target, ReferenceList& readOnlyPlace,
                                    const OperandRef& size) {
    FUNCTION& procedure = FindSyscall(name);
    if (procedure.parameters.size() != (size ? 3 : 2))
        RaiseError(1030, "argument count mismatch for '%s'", procedure.name);
    if (size) Assign(makeOperand(*procedure.parameters[2]), size);
    PassReference(*procedure.parameters[0], target);
    emitter.EmitByte(pcode::Immediate | fullLoad);
    emitter.AddReference(readOnlyPlace);
    emitter.Emit(0, emitter.widths.data);
    storeAddress(*procedure.parameters[1]);
    EmitCallInstruction(procedure);
}

void CodeGenerator::EmitCallInstruction(FUNCTION& procedure) {
    if (emitter.isSuppressed()) return;
    if (procedure.kind == FUNCTION::syscall) {
        const auto& syscall = static_cast<const struct SYSCALL&>(procedure);
        const bool isShort = syscall.number < 256;
        emitter.EmitByte(isShort ? pcode::SYSCALL : pcode::SYSCALL2);
        emitter.Emit(syscall.number, isShort ? 1 : 2);
        if (!syscall.library.empty()) program.libraries.emplace(syscall.library);
        return;
    }
    auto& callee = static_cast<NORMAL_FUNCTION&>(procedure);
    emitter.Emit(pcode::CALL, *callee.address);
    if (program.current && std::exchange(callee.lastCaller, program.current) != program.current)
        program.current->callees.push_back(&callee);
}
