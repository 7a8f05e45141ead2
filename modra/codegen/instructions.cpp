// Puts new instructions into the current block.

#include "modra/codegen/block.h"
#include "modra/codegen/generator.h"
#include "modra/codegen/moves/move_manager.h"
#include "modra/codegen/operators/operator.h"
#include "modra/codegen/tac.h"
#include "modra/codegen/temporaries.h"
#include "modra/items/function_manager.h"
#include "modra/module/module.h"
#include "modra/types/type_manager.h"

namespace modra {

template <class Tac, class... Arguments>
void CKvCodeGenMgr::insert(CKvBasicBlock& block, CKvTac* successor, Arguments&&... arguments) {
    static_assert(sizeof(Tac) <= TacMemory::largest);
    void* place = tacMemory_.take(sizeof(Tac));
    Tac* tac;
    try {
        tac = new (place) Tac(std::forward<Arguments>(arguments)...);
    } catch (...) {
        tacMemory_.giveBack(place, sizeof(Tac));
        throw;
    }
    tac->size = sizeof(Tac);
    tac->serial = ++tacCount_;
    tac->HoldVariables();
    block.insertBefore(successor, *tac);
}

template <class Tac, class... Arguments> void CKvCodeGenMgr::add(Arguments&&... arguments) {
    CKvBasicBlock& block = currentBlock();
    insert<Tac>(block, block.insertionPoint, std::forward<Arguments>(arguments)...);
}

void CKvCodeGenMgr::destroy(CKvTac& tac) {
    const size_t size = tac.size;
    tac.~CKvTac();
    tacMemory_.giveBack(&tac, size);
}

// A result that is an address may lie in a temporary that the operand lies in: `f().names[i]`, `(char*)(s + t) + 1`.
static void inherit(CKvVariable& result, const Value& operand) {
    if (CKvPointerType::covers(required(result.type).kind)) keepFor(result, temporaryBehind(operand));
}

void CKvCodeGenMgr::createMove(Mover& mover, CKvVariable& target, const Value& source) {
    add<CKvMoveTac>(mover, target, source);
    // What a parameter points to is kept by its call.
    if (target.variableKind == EKvVariable_Arg || target.type->modify(EKvModifyType_Move).kind != EKvType_Pointer)
        return;
    if (isTemporary(target) && !isReference(target))
        inherit(target, source);
    else if (CKvVariable* temporary = temporaryBehind(source))
        keepForGood(*temporary);
}

void CKvCodeGenMgr::createUnOp(UnaryOperator& op, CKvVariable& target, const Value& operand) {
    add<CKvUnOpTac>(op, target, operand);
    if (op.kind == EKvUnOp_Addr && operand.variable())
        keepFor(target, temporaryAround(*operand.variable()));
    else
        inherit(target, operand);
}

void CKvCodeGenMgr::createBinOp(BinaryOperator& op, CKvVariable& target, const Value& left, const Value& right) {
    add<CKvBinOpTac>(op, target, left, right);
    inherit(target, left);
    inherit(target, right);
}

void CKvCodeGenMgr::createRelOp(RelationalOperator& op, const Value& left, const Value& right) {
    add<CKvRelOpTac>(op, left, right);
}

void CKvCodeGenMgr::createStrCat(CKvVariable& target, const Value& left, const Value& right) {
    add<CKvStrCatTac>(target, std::vector{settled(left), settled(right)});
}

void CKvCodeGenMgr::createOffs(CKvVariable& target, const Value& base, const Value& offset) {
    CKvVariable& place = placeOf(base);
    add<CKvOffsTac>(target, place, offset);
    keepFor(target, temporaryAround(place));
}

void CKvCodeGenMgr::createCall(CKvFunction& function, CKvVariable* target, std::vector<Value> arguments) {
    if (arguments.size() < function.arguments.size())
        ThrowError(errors::invalidParameter, "too few arguments for '%s'", function.name.view());
    for (Value& argument : arguments) {
        if (argument.isCondition()) argument = settled(argument);
        if (argument.isConstant() && required(argument.type).kind == EKvType_Reference) argument = placeOf(argument);
        if (target) inherit(*target, argument);
    }
    add<CKvCallTac>(function, target, std::move(arguments));
}

CKvFunction& CKvCodeGenMgr::stdFunction(EKvStdFunc which, uint32_t parameterCount) {
    CKvFunction* function = module().functions.stdFunction(which);
    if (!function) ThrowError(errors::notFound, "std function '%s' not found", stdFunctionName(which));
    if (function->arguments.size() < parameterCount)
        ThrowError(errors::invalidParameter, "std function '%s' has too few parameters", function->name.view());
    return *function;
}

// A result of another size is converted.
void CKvCodeGenMgr::createStdCall(EKvStdFunc which, CKvVariable* target, std::vector<Value> arguments) {
    CKvFunction& function = stdFunction(which);
    CKvTypeRoot& returned = *required(required(function.type).as<CKvFunctionType>()).returnType;
    const EKvCanMoveRef fit = target ? canMoveRef(returned, required(target->type)) : EKvCanMoveRef_Implicit;
    if (fit == EKvCanMoveRef_Implicit || fit == EKvCanMoveRef_Explicit)
        return createCall(function, target, std::move(arguments));
    CKvVariable& result = module().variables.createTemp(&returned);
    createCall(function, &result, std::move(arguments));
    module().moves.move(*target, result);
}

void CKvCodeGenMgr::createLoadRData(EKvStdFunc function, CKvVariable& target, CKvRData& data) {
    add<CKvLoadRDataTac>(function, target, data);
}

void CKvCodeGenMgr::createReturn(CKvFunction* function, const Value* result) {
    if (!result || !result->isCondition()) return add<CKvReturnTac>(function, result);
    const Value truth = settled(*result);
    add<CKvReturnTac>(function, &truth);
}

// Only for a temporary is it a use.
void CKvCodeGenMgr::createAlloc(CKvVariable& variable) {
    add<CKvAllocTac>(variable);
    if (variable.variableKind == EKvVariable_Temp)
        variable.constructedIn = currentBlock().number;
    else
        --variable.tacRefCount;
}

void CKvCodeGenMgr::createBeginScope(CKvScope& scope) { add<CKvBeginScopeTac>(scope); }
void CKvCodeGenMgr::createEndScope(CKvScope& scope) { add<CKvEndScopeTac>(scope); }

// Of two marks without code between them, the later counts.
void CKvCodeGenMgr::createLineInfo(Place place) {
    place.path = owner().path(place.path);
    if (CKvTac* last = currentBlock().lastTac(); last && last->kind == EKvTac_LineInfo)
        static_cast<CKvLineInfoTac*>(last)->place = place;
    else
        add<CKvLineInfoTac>(place);
}

void CKvCodeGenMgr::createHtmlLabelAddress(CKvBasicBlock& block, ULONG_PTR afterTac, CKvLabel& label) {
    if (!block.section) throw com::ComError(E_UNEXPECTED);
    insert<CKvHtmlLabelAddressTac>(block, afterTac ? block.findTac(afterTac).next : block.firstTac(), label);
}

void CKvCodeGenMgr::createSwitch(CKvRData& table, std::span<const LONG> values, IKvBasicBlock* const* blocks,
                                 CKvBasicBlock* firstCase, CKvBasicBlock* defaultCase) {
    std::vector<CKvSwitchTac::Case> cases;
    for (const LONG value : values)
        cases.push_back({value, &blockOf(module(), *blocks++)});
    add<CKvSwitchTac>(table, std::move(cases), firstCase, defaultCase);
}

void CKvCodeGenMgr::createOpcode(BYTE opcode) { add<CKvOpcodeTac>(opcode); }
void CKvCodeGenMgr::createJmp(EKvJmp jump, CKvBasicBlock& target) { add<CKvJmpTac>(jump, target); }
void CKvCodeGenMgr::createInvoke(CKvFunction& function) { add<CKvInvokeTac>(function); }
void CKvCodeGenMgr::createCallShadow(const CKvCallTac& call) { add<CKvCallShadowTac>(call); }
void CKvCodeGenMgr::createRegLoad(const Value& value, EKvReg reg) { add<CKvRegLoadTac>(value, reg); }
void CKvCodeGenMgr::createRegCommLoad(const Value& one, const Value& other) { add<CKvRegCommLoadTac>(one, other); }

void CKvCodeGenMgr::createRegLoadAddrOffs(CKvVariable& variable, const Value& offset) {
    add<CKvRegLoadAddrOffsTac>(variable, offset);
}

void CKvCodeGenMgr::createRegLoadRData(CKvRData& data, EKvReg reg) { add<CKvRegLoadRDataTac>(data, reg); }
void CKvCodeGenMgr::createRegLoadTypeRecord(CKvTypeRoot& type, FixupList& uses) {
    add<RegLoadTypeRecordTac>(type, uses);
}

void CKvCodeGenMgr::createRegLoadVariable(CKvVariable& variable, EKvReg reg, EKvIndir mode) {
    add<CKvRegLoadVariableTac>(variable, reg, mode);
}

void CKvCodeGenMgr::createRegStoreVariable(CKvVariable& variable, EKvIndir mode) {
    add<CKvRegStoreVariableTac>(variable, mode);
}

void CKvCodeGenMgr::createRegSetResult(CKvVariable& variable) { add<CKvRegSetResultTac>(variable); }

// A platform may declare the parameter wider than its addresses are.
void CKvCodeGenMgr::storeAddressIn(CKvVariable& parameter) {
    if (required(parameter.type).size > module().dataAddressSize)
        createRegLoad(module().constants.intValue(0), EKvReg_B);
    createRegStoreVariable(parameter, EKvIndir_Direct);
}

}
