#include "bevo/code/code_generator.h"
#include "bevo/code/constants.h"

#include <algorithm>
#include <cstring>

using namespace pcode;

void CodeGenerator::Assign(const OperandRef& target, const OperandRef& source) {
    if (target->is(OperandKind::property)) {
        const auto setter = target->property->setter;
        if (!setter) RaiseError(1021, "property '%s' is read-only", target->property->name);
        return EmitCall({}, *MakeCall(*setter, {source}));
    }
    if (target->is(OperandKind::element)) return Assign(DerefToTemp(target), source);

    switch (source->kind) {
    case OperandKind::inRegister: return StoreRegister(target, source);
    case OperandKind::notVariable:
    case OperandKind::condition:
    case OperandKind::andChain:
    case OperandKind::orChain: return MaterializeBoolean(target, source);
    case OperandKind::concatenation: return assignConcatenation(target, source);
    case OperandKind::property: {
        const auto getter = source->property->getter;
        if (!getter) RaiseError(1021, "property '%s' is write-only", source->property->name);
        return EmitCall(target, *MakeCall(*getter, {}));
    }
    case OperandKind::call:
        if (!source->type) RaiseError(1009, "subroutine cannot be r-value");
        return EmitCall(target, *source);
    case OperandKind::element: return Assign(target, DerefToTemp(source));
    default: return convert(target, source);
    }
}

static bool isSmallInteger(MOFA_DATA_TYPES type) { // and not a boolean
    return type >= MOFA_TYPE_BYTE && type <= MOFA_TYPE_SHORT;
}

// The system call that converts one type into another, or null.
static const char* conversionRoutine(MOFA_DATA_TYPES to, MOFA_DATA_TYPES from) {
    if (to == MOFA_TYPE_STRING) {
        if (isSmallInteger(from)) return isSigned(from) ? "stri" : "str";
        if (isLongInteger(from)) return isSigned(from) ? "lstri" : "lstr";
        if (from == MOFA_TYPE_REAL) return "!fstr";
    } else if (to == MOFA_TYPE_REAL) {
        if (isSmallInteger(from) || isLongInteger(from)) return isSigned(from) ? "!ltof" : "!ultof";
        if (from == MOFA_TYPE_STRING) return "strtof";
    } else if (isSmallInteger(to) || isLongInteger(to)) {
        if (from == MOFA_TYPE_REAL) return isSmallInteger(to) ? "!round" : "!lround";
        if (from == MOFA_TYPE_STRING) return isSmallInteger(to) ? "val" : "lval";
    }
    return nullptr;
}

static bool isAggregate(MOFA_DATA_TYPES type) { return type == MOFA_TYPE_ARRAY || type == MOFA_TYPE_STRUCT; }

// Stored in a boolean as it is, a flag above the lowest byte would be lost, and only 1 would equal True. Small
// constants are the author's own choice.
static bool isNoTruth(const Operand& number) {
    if (number.isTruth || !number.type || storedAs(*number.type) >= MOFA_TYPE_REAL) return false;
    return number.type->size > 1 || (storedAs(*number.type) != MOFA_TYPE_BOOLEAN && !number.isConstant());
}

// Variables and constants.
void CodeGenerator::convert(const OperandRef& target, const OperandRef& source) {
    const MOFA_DATA_TYPES to = target->type ? storedAs(*target->type) : MOFA_TYPE_UNKNOWN;
    const MOFA_DATA_TYPES from = source->type ? storedAs(*source->type) : MOFA_TYPE_UNKNOWN;
    const bool fromShort = from == MOFA_TYPE_BOOLEAN || isSmallInteger(from);

    if (to == MOFA_TYPE_BOOLEAN && isNoTruth(*source)) return MaterializeBoolean(target, source);
    if ((to == MOFA_TYPE_BOOLEAN || isSmallInteger(to)) && (fromShort || isLongInteger(from)))
        return CopyThroughRegister(target, source);
    if (isLongInteger(to) && fromShort) return widen(target, source);
    if ((isLongInteger(to) && isLongInteger(from)) || (to == MOFA_TYPE_REAL && from == to))
        return copy32(target, source);
    if (const char* routine = conversionRoutine(to, from)) return CallIntrinsicInto(routine, target, {source});

    const bool isVerdict = source->isVariable() && source->variable->isTemporary(); // of a condition
    if (from == MOFA_TYPE_BOOLEAN && (to == MOFA_TYPE_STRING || (to == MOFA_TYPE_REAL && isVerdict)))
        return MaterializeBoolean(target, source);
    if (to == MOFA_TYPE_STRING && from == MOFA_TYPE_STRING) return copyString(target, source);
    if (to == MOFA_TYPE_STRING && isAggregate(from)) {
        warnWhenCut(source->type->payload);
        return CallIntrinsic("!objtostr", {source, target});
    }
    if (isAggregate(to) && from == MOFA_TYPE_STRING) {
        warnWhenCut(target->type->payload);
        return CallIntrinsic("!strtoobj", {target, source});
    }
    if (isAggregate(to) && haveSameLayout(target->type, source->type))
        return CallIntrinsic("!objcpy", {target, source});

    RaiseError(1009, "type mismatch - unable to copy '%s' into '%s'", nameOf(source->type), nameOf(target->type));
}

void CodeGenerator::CopyThroughRegister(const OperandRef& target, const OperandRef& source) {
    SpillRegister();
    Load(registerA, source);
    storeRegister(*target, target->type->size);
}

// A 32-bit variable takes a shorter value. With 16-bit registers the system extends what register B holds.
void CodeGenerator::widen(const OperandRef& target, const OperandRef& source) {
    if (hasWideData) return CopyThroughRegister(target, source);
    Load(registerB, source);
    CallIntrinsicInto(isSigned(storedAs(*source->type)) ? "!sto32i" : "!sto32", target, {});
}

void CodeGenerator::copy32(const OperandRef& target, const OperandRef& source) {
    if (hasWideData) return CopyThroughRegister(target, source);
    if (!source->isConstant()) return CallIntrinsic("!cpy32", {target, source});
    uint8_t bytes[4];
    std::memcpy(bytes, &source->value, sizeof bytes);
    CallWithAddress("!loa32", target, emitter.readOnly.add(bytes).references);
}

// A constant's bytes are laid out like a string variable: length, capacity, characters.
void CodeGenerator::copyString(const OperandRef& target, const OperandRef& source) {
    if (!source->isConstant()) return CallIntrinsic("!strcpy", {target, source});
    std::string characters;
    if (!basic::UnescapeString(source->text, characters)) RaiseError(1006, "invalid escape sequence");
    warnWhenCut(characters.size());
    characters.resize(std::min<size_t>(characters.size(), STRING_TYPE::maxCapacity));
    characters.insert(0, 2, char(characters.size()));
    CallWithAddress("!strload", target, emitter.readOnly.add(bytesOf(characters)).references);
}

void CodeGenerator::warnWhenCut(size_t bytes) const {
    if (warnings && bytes > STRING_TYPE::maxCapacity && !emitter.isSuppressed())
        printWarning(position, 1007,
                     text::format("a string holds only %d of these %d bytes", STRING_TYPE::maxCapacity, bytes));
}

void CodeGenerator::StoreRegister(const OperandRef& target, const OperandRef& source) {
    const MOFA_DATA_TYPES to = target->type ? storedAs(*target->type) : MOFA_TYPE_UNKNOWN;
    if (isSmallInteger(to) || (isLongInteger(to) && hasWideData)) {
        storeRegister(*target, target->type->size);
        freeRegister();
    } else if (isLongInteger(to)) {
        emitter.EmitByte(XCG);
        freeRegister();
        CallIntrinsicInto(isSigned(source->type->code) ? "!sto32i" : "!sto32", target, {});
    } else if (to == MOFA_TYPE_BOOLEAN && isNoTruth(*source)) {
        MaterializeBoolean(target, source);
    } else {
        SpillRegister();
        convert(target, source);
    }
}

void CodeGenerator::CallIntrinsicInto(std::string_view name, const OperandRef& target,
                                      std::initializer_list<OperandRef> arguments) {
    Assign(target, NewCall(FindSyscall(name), arguments));
}

void CodeGenerator::MaterializeBoolean(const OperandRef& target, const OperandRef& condition) {
    const auto truth = [&](bool value) {
        return target->type && isString(target->type) ? StringConstant(value ? "True" : "False") : TruthConstant(value);
    };
    if (condition->isConstant()) return Assign(target, truth(ConstantAsInteger(*condition) != 0));
    ADDRESS& isFalse = FalseLabel(condition);
    Assign(target, truth(true));
    ADDRESS& end = NewCodeAddress("!end_mov_bool");
    Jump(end);
    emitter.DefineLabel(isFalse);
    Assign(target, truth(false));
    emitter.DefineLabel(end);
}

OperandRef CodeGenerator::SettleCondition(const OperandRef& value) {
    if (!value->isCondition()) return value;
    OperandRef settled = NewTemporary(types.boolean());
    MaterializeBoolean(settled, value);
    return settled;
}

// Whether an assignment to the target may change the part.
static bool mayOverlap(const Operand& part, const Operand& target) {
    switch (part.kind) {
    case OperandKind::variable: return part.variable->isByRef() || part.variable->address == target.variable->address;
    case OperandKind::concatenation:
        return std::any_of(part.items.begin(), part.items.end(),
                           [&](const OperandRef& inner) { return mayOverlap(*inner, target); });
    default: return part.is(OperandKind::call) || part.is(OperandKind::element);
    }
}

// How many characters the text may have, at most. Behind a reference there can be more than its type says, for any text
// fits there. The function's own result always has its type.
uint32_t CodeGenerator::roomOf(const Operand& text) const {
    if (text.is(OperandKind::concatenation)) {
        uint32_t sum = 0;
        for (const OperandRef& part : text.items)
            sum += roomOf(*part);
        return sum;
    }
    const Operand& whole = text.is(OperandKind::element) ? *text.base : text;
    if (whole.isVariable() && whole.variable->isByRef() &&
        !(program.current && whole.variable == program.current->result)) {
        const DATA_TYPE* type = whole.type;
        while (type->code == MOFA_TYPE_ARRAY)
            type = static_cast<const ARRAY_TYPE*>(type)->element;
        if (isString(type)) return STRING_TYPE::maxCapacity;
    }
    return ElementCount(text.type);
}

// s = s + t appends in place. When a later part may change with the target, the text is built elsewhere first.
void CodeGenerator::assignConcatenation(const OperandRef& target, const OperandRef& source) {
    const OperandList& parts = source->items;
    const auto changes = [&](const OperandRef& part) { return mayOverlap(*part, *target); };
    const bool isOwnString = target->type && isString(target->type) && !target->variable->isByRef();
    if (!isOwnString || (!target->variable->isTemporary() && std::any_of(parts.begin() + 1, parts.end(), changes))) {
        const OperandRef text = NewTemporary(types.StringType(roomOf(*source)));
        assignConcatenation(text, source);
        return Assign(target, text);
    }
    const bool isAppended = parts[0]->isVariable() && parts[0]->variable->address == target->variable->address;
    if (!isAppended) Assign(target, parts[0]);
    for (size_t i = 1; i < parts.size(); ++i)
        CallIntrinsic("!strcat", {target, parts[i]});
}
