// Calls and returns. There is no stack of arguments: the caller writes them into the callee's own variables, and with
// them the address to which the callee writes its result.

#include "common/pcode/instructions.h"
#include "interfaces/mofa.h"
#include "modra/codegen/generator.h"
#include "modra/codegen/moves/move_manager.h"
#include "modra/codegen/registers.h"
#include "modra/codegen/tac.h"
#include "modra/codegen/temporaries.h"
#include "modra/items/function_manager.h"
#include "modra/module/files.h"
#include "modra/module/module.h"
#include "modra/types/type_manager.h"

namespace modra {

namespace {

EKvCallConv conventionOf(const CKvFunction& function) {
    return required(required(function.type).as<CKvFunctionType>()).convention;
}

bool isSystemCall(const CKvFunction& function) { return conventionOf(function) == EKvCallConv_Syscall; }

CKvTypeRoot& returnTypeOf(const CKvFunction& function) { return *function.type->as<CKvFunctionType>()->returnType; }

CKvTypeRoot& movedType(CKvTypeRoot* type) { return required(type).modify(EKvModifyType_Move); }

bool isWholeNumber(const CKvTypeRoot& type) { return type.isInteger() || type.kind == EKvType_Pointer; }

bool fitsRegister(const CKvTypeRoot& type) { return isWholeNumber(type) || type.kind == EKvType_Float; }

// What this file has defined already is C, and writes its result at its very end. A function of BASIC works on it while
// it runs.
bool isWrittenInC(const CKvFunction& function) { return required(function.address).flags & MOFA_ADDR_DEFINED; }

// How many characters it may give; 0 for what is no text.
uint32_t lengthOf(const Value& value) {
    CKvTypeRoot& type = movedType(value.type);
    if (auto* string = type.as<CKvStringType>()) return string->maxLength;
    if (!type.isCharArray()) return 0;
    return value.isConstant() ? std::max(type.size, 1u) - 1 : type.size; // a literal ends with a zero
}

// The move needs no system call but the one that copies values of this very kind, if that.
bool isPlainCopy(CKvTypeRoot& target, const Value& source) {
    CKvTypeRoot& type = movedType(source.type);
    if (source.isProperty()) return false;
    if (target.kind == EKvType_Pointer || (fitsRegister(target) && source.isConstant())) return true;
    if (target.isInteger()) return isWholeNumber(type);
    if (target.kind == EKvType_String)
        return type.kind == EKvType_String || (source.isConstant() && type.isCharArray());
    return target.compare(type) == 0;
}

// Whether a parameter of a system call begins where the system call that would fill it has its own arguments.
bool liesUnderItsCopier(CKvModule& module, const CKvVariable& parameter) {
    const auto reachesIt = [&](EKvStdFunc copier) {
        const CKvFunction* function = module.functions.stdFunction(copier);
        return function && parameter.address->value < function->frameSize;
    };
    if (parameter.type->kind == EKvType_String) return reachesIt(EKvStdFunc_strcpy) || reachesIt(EKvStdFunc_strload);
    return reachesIt(EKvStdFunc_memcpy) || reachesIt(EKvStdFunc_load);
}

void copyThroughRegister(CKvModule& module, CKvVariable& target, CKvVariable& source) {
    CKvCodeGenMgr& generator = module.generator;
    CKvTypeRoot& widest = module.types.simple(module.dataAddressSize == 4 ? EKvType_UInt32 : EKvType_UInt16);
    const uint32_t size = target.type->size;
    for (uint32_t at = 0; at < size;) {
        CKvTypeRoot& piece = size - at >= widest.size ? widest : module.types.simple(EKvType_UInt8);
        generator.createRegLoadVariable(generator.partOf(source, at, piece), EKvReg_A, EKvIndir_Direct);
        generator.createRegStoreVariable(generator.partOf(target, at, piece), EKvIndir_Direct);
        at += piece.size;
    }
}

}

void CKvCallTac::Compile(CKvModule& module, CKvBasicBlock& block) {
    CKvCodeGenMgr& generator = module.generator;
    const bool isSystem = isSystemCall(function);
    MergeFollowingMove(block);

    // The callee writes whole bytes, and it writes them even if nobody wants them.
    CKvVariable* const wanted = destination_;
    const bool needsTemporary = function.result && (!wanted || isBitField(*wanted));
    if (needsTemporary && wanted) addUse(*wanted);
    const auto prepareResult = [&] {
        if (needsTemporary) SetDst(&module.variables.createTemp(&returnTypeOf(function)));
        if (function.result) generator.prepareForWriting(*destination_);
    };
    if (isSystem) {
        prepareResult();
        passSystemArguments(module);
    } else {
        passArguments(module);
        prepareResult();
    }
    if (function.result) module.moves.moveRef(*function.result, *destination_);
    generator.createInvoke(function);
    generator.createCallShadow(*this);

    if (needsTemporary && wanted) {
        module.moves.move(*wanted, *destination_);
        removeUse(*wanted);
    }
}

// `x = f()` lets f write to x.
void CKvCallTac::MergeFollowingMove(CKvBasicBlock& block) {
    CKvTac* move = onlyReader(EKvTac_Move);
    if (!move) return;
    CKvVariable& target = *move->destination();
    if (target.variableKind == EKvVariable_Arg || isBitField(target)) return;
    const EKvCanMoveRef fit = canMoveRef(*destination_->type, *target.type);
    if (fit != EKvCanMoveRef_Implicit && fit != EKvCanMoveRef_Explicit) return;
    if (isSystemCall(function) || (canWriteEarly(target) && hasRoomOfResult(target))) absorb(*move, block);
}

// A text is cut to the room of the place that it is written to, whatever the function has declared. There it must find
// no more, and if it is still being put together there, no less, and no other text.
bool CKvCallTac::hasRoomOfResult(const CKvVariable& target) const {
    const uint32_t room = movedType(target.type).size, declared = movedType(destination_->type).size;
    if (movedType(target.type).kind != EKvType_String || isWrittenInC(function)) return room <= declared;
    return room == declared && isTemporary(target);
}

// A BASIC function writes its result while it still runs, and so must have no other way to the target.
bool CKvCallTac::canWriteEarly(const CKvVariable& target) const {
    const bool isLocal = isTemporary(target) || (target.variableKind == EKvVariable_Local && !target.isStatic);
    if (!isLocal || isReference(target)) return false;
    for (size_t i = 0; i < function.arguments.size(); ++i) {
        const CKvVariable* argument = operands_[i].variable();
        if (argument && isReference(*function.arguments[i]) && (isReference(*argument) || overlap(*argument, target)))
            return false;
    }
    return true;
}

// The argument is moved into a temporary, which stands for it from now on.
void CKvCallTac::convert(CKvModule& module, size_t index, CKvTypeRoot& type) {
    CKvVariable& temporary = module.variables.createTemp(&type);
    module.moves.move(temporary, operands_[index]);
    addUse(temporary);
    if (CKvVariable* former = std::exchange(operands_[index], temporary).variable()) removeUse(*former);
}

// Only a variable of the right type is passed itself.
void CKvCallTac::prepareReference(CKvModule& module, size_t index) {
    const Value& argument = operands_[index];
    CKvTypeRoot& reference = *function.arguments[index]->type;
    CKvTypeRoot& copied = typeOfCopy(module, reference.as<CKvPointerType>()->base, argument);
    CKvVariable* variable = argument.variable();
    const bool lacksRoom = variable && temporaryAround(*variable) && copied.kind == EKvType_String &&
                           !isSystemCall(function) && copied.size > movedType(argument.type).size;
    if (variable && !lacksRoom && !isBitField(*variable) &&
        canMoveRef(reference, *argument.type) == EKvCanMoveRef_Implicit) {
        if (!variable->constructedIn) module.generator.prepareForWriting(*variable);
        return;
    }
    convert(module, index, copied);
}

// The program's own functions may add to a text, `pad("42")`: one that is no variable gets the parameter's room, or its
// own where that is more.
CKvTypeRoot& CKvCallTac::typeOfCopy(CKvModule& module, CKvTypeRoot& wanted, const Value& argument) const {
    if (wanted.kind == EKvType_Void) return movedType(argument.type);
    auto* string = wanted.as<CKvStringType>();
    if (!string) return wanted;
    if (!isSystemCall(function)) return module.types.stringType(std::max(string->maxLength, lengthOf(argument)));
    const bool isLiteral = argument.isConstant() && argument.type->isCharArray();
    return isLiteral ? module.types.stringType(lengthOf(argument)) : wanted;
}

void CKvCallTac::pass(CKvModule& module, size_t index) {
    CKvVariable& parameter = *function.arguments[index];
    if (isReference(parameter))
        module.moves.moveRef(parameter, *operands_[index].variable());
    else
        module.moves.move(parameter, operands_[index]);
}

// Properties are read before any parameter is touched: a getter's variables may lie where the callee's do.
void CKvCallTac::passArguments(CKvModule& module) {
    const auto& parameters = function.arguments;
    std::vector<bool> isRead(parameters.size());
    for (size_t i = 0; i < parameters.size(); ++i) {
        if (!operands_[i].isProperty()) continue;
        isRead[i] = true;
        if (isReference(*parameters[i]))
            prepareReference(module, i);
        else
            convert(module, i, operands_[i].type->modify(EKvModifyType_GetProperty));
    }
    for (size_t i = 0; i < parameters.size(); ++i) {
        if (!isReference(*parameters[i]))
            module.generator.construct(*parameters[i], *parameters[i]->type);
        else if (!isRead[i])
            prepareReference(module, i);
    }
    for (size_t i = 0; i < parameters.size(); ++i)
        pass(module, i);
}

// All system calls share one place for their arguments, so whatever needs another system call comes first: conversions,
// then copies, the last one first because each may write over what lies before it.
void CKvCallTac::passSystemArguments(CKvModule& module) {
    const auto& parameters = function.arguments;
    const auto isDirect = [&](size_t i) {
        return isReference(*parameters[i]) || fitsRegister(movedType(parameters[i]->type));
    };
    const auto goesInPieces = [&](size_t i) { return !isDirect(i) && liesUnderItsCopier(module, *parameters[i]); };

    for (size_t i = 0; i < parameters.size(); ++i) {
        CKvTypeRoot& type = *parameters[i]->type;
        if (isReference(*parameters[i]))
            prepareReference(module, i);
        else if (goesInPieces(i) || !isPlainCopy(movedType(&type), operands_[i]))
            convert(module, i, type);
    }
    for (size_t i = parameters.size(); i-- > 0;) {
        if (isDirect(i) || goesInPieces(i)) continue;
        // Anything else is copied with its headers, but for an array that may have been another one.
        const CKvVariable* source = operands_[i].variable();
        if (parameters[i]->type->kind == EKvType_String || (source && isPassedArray(*source)))
            module.generator.construct(*parameters[i], *parameters[i]->type);
        pass(module, i);
    }
    for (size_t i = 0; i < parameters.size(); ++i) {
        if (isDirect(i))
            pass(module, i);
        else if (goesInPieces(i))
            copyThroughRegister(module, *parameters[i], *operands_[i].variable());
    }
}

void CKvCallShadowTac::Compile(CKvModule&, CKvBasicBlock&) {}

// In `f(a + b)` the sum has gone from A into the parameter. The shadow still names it, but will not read it.
static uint32_t usesByShadow(CKvTac* tac, const CKvVariable* variable) {
    if (!variable || !tac || tac->kind != EKvTac_CallShadow) return 0;
    return uint32_t(std::ranges::count(tac->operands(), variable, &Value::variable));
}

void CKvInvokeTac::Compile(CKvModule& module, CKvBasicBlock&) {
    CKvRegisterMgr& registers = module.registers;
    registers.storeResult(usesByShadow(next, registers.pendingResult()));

    CKvCodeGenSection& section = module.generator.section();
    if (conventionOf(function_) == EKvCallConv_Pcall) {
        section.emit(pcode::CALL);
        module.generator.EmitAddress(required(function_.address));
    } else if (isSystemCall(function_)) {
        const bool isWide = function_.syscall > 255;
        section.emit(isWide ? pcode::SYSCALL2 : pcode::SYSCALL);
        section.emit(uint32_t(function_.syscall), isWide ? 2 : 1);
        if (!function_.tdl.empty()) module.files.libraryNames.add(function_.tdl);
    }
    registers.forgetAll();
}

void CKvReturnTac::Compile(CKvModule& module, CKvBasicBlock&) {
    if (function_ && function_->result && hasResult()) module.moves.move(*function_->result, result_);
    module.generator.createOpcode(pcode::RET);
}

// !strload(target, data), or !load(target, data, count).
void CKvLoadRDataTac::Compile(CKvModule& module, CKvBasicBlock&) {
    CKvCodeGenMgr& generator = module.generator;
    CKvFunction& loader = generator.stdFunction(function_, 2);
    generator.prepareForWriting(*destination_);
    module.moves.moveRef(*loader.arguments[0], *destination_);
    generator.createRegLoadRData(data_, EKvReg_A);
    generator.storeAddressIn(*loader.arguments[1]);
    if (loader.arguments.size() > 2) {
        const uint32_t count = std::min(movedType(destination_->type).size, required(data_.value.type()).size);
        module.moves.move(*loader.arguments[2], module.constants.uintValue(count));
    }
    generator.createInvoke(loader);
}

}
