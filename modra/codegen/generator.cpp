// The generator as its clients see it.

#include "modra/codegen/generator.h"

#include "common/model/lists.h"
#include "common/model/source_position.h"
#include "modra/codegen/block.h"
#include "modra/codegen/listing.h"
#include "modra/codegen/moves/mover.h"
#include "modra/codegen/opcodes.h"
#include "modra/codegen/operators/operator.h"
#include "modra/codegen/tac.h"
#include "modra/items/addresses.h"
#include "modra/items/constants.h"
#include "modra/items/function.h"
#include "modra/module/module.h"
#include "modra/scopes/scope.h"

namespace modra {

namespace {

// A client's argument, whose module is held from now on.
template <class Face> auto* takeIfAny(Owner& owner, Face* argument) { return owner.link(own(argument)); }
template <class Face> auto& take(Owner& owner, Face* argument) { return required(takeIfAny(owner, argument)); }

const Value& valueOf(IKvCodeGenValue* argument) { return required(own(argument)); }

std::vector<Value> valuesOf(std::initializer_list<IKvCodeGenValue*> arguments) {
    std::vector<Value> values;
    for (IKvCodeGenValue* argument : arguments)
        if (argument) values.push_back(*own(argument));
    return values;
}

std::vector<Value> valuesOf(IKvCodeGenValueList* list) {
    std::vector<Value> values;
    const ULONG_PTR count = list ? com::get(*list, &IKvCodeGenValueList::get_Count) : 0;
    values.reserve(count);
    for (ULONG_PTR i = 0; i < count; ++i)
        if (const auto item = com::get(*list, &IKvCodeGenValueList::get_Item, i)) values.push_back(*own(item.get()));
    return values;
}

}

CKvCodeGenMgr::~CKvCodeGenMgr() { Clear(); }

uint32_t CKvCodeGenMgr::listedNumberOf(const CKvScope& scope) {
    return listedScopes_.try_emplace(&scope, uint32_t(listedScopes_.size() + 1)).first->second;
}

HRESULT CKvCodeGenMgr::Clear() {
    code_.removeBlocks();
    init_.removeBlocks();
    sectionNumber_ = 0;
    lock_ = {};
    return S_OK;
}

HRESULT CKvCodeGenMgr::Compile(EKvTacStage stage) {
    return com::guard([&] {
        for (CKvBasicBlock* block = section().first(); block; block = block->next)
            compile(*block, stage);
    });
}

HRESULT CKvCodeGenMgr::get_ErrorSrcPos(IKvSrcPos** result) {
    return giveNew<CKvSrcPos>(result, errorPlace_.path, errorPlace_.line, errorPlace_.col);
}

HRESULT CKvCodeGenMgr::ToString(IKvLangFormatter* formatter, BSTR* result) {
    return com::guard([&] {
        Listing listing(module(), formatter);
        for (CKvBasicBlock* block = section().first(); block; block = block->next) {
            if (block->previous) listing.add(". . . . . . . . . . . . . .\n");
            block->list(listing);
        }
        return returnText(listing.text(), result);
    });
}

HRESULT CKvCodeGenMgr::get_CodeAddressSize(ULONG_PTR* result) { return returnValue(module().codeAddressSize, result); }
HRESULT CKvCodeGenMgr::put_CodeAddressSize(ULONG_PTR size) { return module().codeAddressSize = uint32_t(size), S_OK; }
HRESULT CKvCodeGenMgr::get_DataAddressSize(ULONG_PTR* result) { return returnValue(module().dataAddressSize, result); }
HRESULT CKvCodeGenMgr::put_DataAddressSize(ULONG_PTR size) { return module().dataAddressSize = uint32_t(size), S_OK; }
HRESULT CKvCodeGenMgr::get_Section(ULONG_PTR* result) { return returnValue(sectionNumber_, result); }
HRESULT CKvCodeGenMgr::put_Section(ULONG_PTR number) { return sectionNumber_ = number, S_OK; }

HRESULT CKvCodeGenMgr::get_IsSectionEmpty(ULONG_PTR number, VARIANT_BOOL* result) {
    return returnValue(variantBool(!sectionOf(number).first()), result);
}

HRESULT CKvCodeGenMgr::ClearSection(ULONG_PTR number) { return sectionOf(number).removeBlocks(), S_OK; }

HRESULT CKvCodeGenMgr::ReadSection(ULONG_PTR number, IKvBuffer* buffer) {
    std::vector<BYTE>& code = sectionOf(number).code;
    return buffer ? buffer->Write(code.data(), code.size()) : com::fail(E_POINTER);
}

HRESULT CKvCodeGenMgr::get_CurrentBlock(IKvBasicBlock** result) { return give(section().current, result); }

HRESULT CKvCodeGenMgr::SetCurrentBlock(IKvBasicBlock* block, LONG flags, IKvBasicBlock** previous) {
    return com::guard([&] {
        CKvBasicBlock* const former = section().current;
        setCurrentBlock(blockOf(module(), block), flags);
        giveIfWanted(former, previous);
    });
}

HRESULT CKvCodeGenMgr::LinkBlockRangeToTail(IKvBasicBlock* first, IKvBasicBlock* end) {
    return com::guard([&] { moveRangeToTail(blockOf(module(), first), blockOf(module(), end)); });
}

HRESULT CKvCodeGenMgr::CreateBasicBlock(BSTR name, IKvBasicBlock** result) {
    return com::guard([&] { return giveIfWanted(&createBlock(terminatedText(name)), result); });
}

HRESULT CKvCodeGenMgr::CreateFunctionBlock(IKvFunction* function, IKvBasicBlock** result) {
    return com::guard([&] {
        CKvBasicBlock& block = createBlock(required(take(owner(), function).address));
        block.markReachable();
        return giveIfWanted(&block, result);
    });
}

HRESULT CKvCodeGenMgr::CreateLabel(BSTR name, IKvLabel** result) {
    return com::guard([&] {
        CKvBasicBlock& block = createBlock(terminatedText(name));
        return giveIfWanted(&owner().make<CKvLabel>(block.ownAddress.tag, block), result);
    });
}

HRESULT CKvCodeGenMgr::CreateValue(IKvCodeGenValue** result) { return giveNew<CKvCodeGenValue>(result, module()); }

HRESULT CKvCodeGenMgr::CreateVariableValue(IKvVariable* variable, IKvCodeGenValue** result) {
    return com::guard([&] { return giveNew<CKvCodeGenValue>(result, module(), take(owner(), variable)); });
}

HRESULT CKvCodeGenMgr::CreateValueList(IKvCodeGenValueList** result) {
    return giveNew<CKvListRefT<IKvCodeGenValueList, IKvCodeGenValue>>(result);
}

HRESULT CKvCodeGenMgr::Return(IKvFunction* function, IKvCodeGenValue* value) {
    return com::guard([&] { leave(takeIfAny(owner(), function), own(value)); });
}

HRESULT CKvCodeGenMgr::get_HasReturn(VARIANT_BOOL* result) { return returnValue(variantBool(hasReturn_), result); }
HRESULT CKvCodeGenMgr::ClearHasReturn() { return hasReturn_ = false, S_OK; }

HRESULT CKvCodeGenMgr::Jump(IKvBasicBlock* block) {
    return com::guard([&] { jump(blockOf(module(), block)); });
}

HRESULT CKvCodeGenMgr::TrueJump(IKvCodeGenValue* condition, IKvBasicBlock* block) {
    return com::guard([&] { jumpIf(true, valueOf(condition), blockOf(module(), block)); });
}

HRESULT CKvCodeGenMgr::FalseJump(IKvCodeGenValue* condition, IKvBasicBlock* block) {
    return com::guard([&] { jumpIf(false, valueOf(condition), blockOf(module(), block)); });
}

HRESULT CKvCodeGenMgr::CreateMoveTac(IKvMove* mover, IKvVariable* target, IKvCodeGenValue* source) {
    return com::guard([&] { createMove(take(owner(), mover), take(owner(), target), valueOf(source)); });
}

HRESULT CKvCodeGenMgr::CreateUnOpTac(IKvUnaryOperator* op, IKvVariable* target, IKvCodeGenValue* operand) {
    return com::guard([&] { createUnOp(take(owner(), op), take(owner(), target), valueOf(operand)); });
}

HRESULT CKvCodeGenMgr::CreateBinOpTac(IKvBinaryOperator* op, IKvVariable* target, IKvCodeGenValue* left,
                                      IKvCodeGenValue* right) {
    return com::guard([&] { createBinOp(take(owner(), op), take(owner(), target), valueOf(left), valueOf(right)); });
}

HRESULT CKvCodeGenMgr::CreateRelOpTac(IKvRelationalOperator* op, IKvCodeGenValue* left, IKvCodeGenValue* right) {
    return com::guard([&] { createRelOp(take(owner(), op), valueOf(left), valueOf(right)); });
}

HRESULT CKvCodeGenMgr::CreateStrCatTac(IKvVariable* target, IKvCodeGenValue* left, IKvCodeGenValue* right) {
    return com::guard([&] { createStrCat(take(owner(), target), valueOf(left), valueOf(right)); });
}

HRESULT CKvCodeGenMgr::CreateOffsTac(IKvVariable* target, IKvCodeGenValue* base, ULONG_PTR offset) {
    return com::guard(
        [&] { createOffs(take(owner(), target), valueOf(base), module().constants.uintValue(uint32_t(offset))); });
}

HRESULT CKvCodeGenMgr::CreateOffsTacEx(IKvVariable* target, IKvCodeGenValue* base, IKvCodeGenValue* offset) {
    return com::guard([&] { createOffs(take(owner(), target), valueOf(base), valueOf(offset)); });
}

HRESULT CKvCodeGenMgr::CreateCallTac(IKvFunction* function, IKvVariable* target, IKvCodeGenValue* first,
                                     IKvCodeGenValue* second, IKvCodeGenValue* third, IKvCodeGenValue* fourth) {
    return com::guard([&] {
        createCall(take(owner(), function), takeIfAny(owner(), target), valuesOf({first, second, third, fourth}));
    });
}

HRESULT CKvCodeGenMgr::CreateCallTacEx(IKvFunction* function, IKvVariable* target, IKvCodeGenValueList* arguments) {
    return com::guard([&] { createCall(take(owner(), function), takeIfAny(owner(), target), valuesOf(arguments)); });
}

HRESULT CKvCodeGenMgr::CreateStdCallTac(EKvStdFunc function, IKvVariable* target, IKvCodeGenValue* first,
                                        IKvCodeGenValue* second, IKvCodeGenValue* third, IKvCodeGenValue* fourth) {
    return com::guard(
        [&] { createStdCall(function, takeIfAny(owner(), target), valuesOf({first, second, third, fourth})); });
}

HRESULT CKvCodeGenMgr::CreateLoadRDataTac(EKvStdFunc function, IKvVariable* target, IKvRData* data) {
    return com::guard([&] { createLoadRData(function, take(owner(), target), take(owner(), data)); });
}

HRESULT CKvCodeGenMgr::CreateReturnTac(IKvFunction* function, IKvCodeGenValue* value) {
    return com::guard([&] { createReturn(takeIfAny(owner(), function), own(value)); });
}

HRESULT CKvCodeGenMgr::CreateAllocTac(IKvVariable* variable) {
    return com::guard([&] { createAlloc(take(owner(), variable)); });
}

HRESULT CKvCodeGenMgr::CreateBeginScopeTac(IKvScope* scope) {
    return com::guard([&] { createBeginScope(take(owner(), scope)); });
}

HRESULT CKvCodeGenMgr::CreateEndScopeTac(IKvScope* scope) {
    return com::guard([&] { createEndScope(take(owner(), scope)); });
}

HRESULT CKvCodeGenMgr::CreateLineInfoTac(BSTR path, LONG line, LONG column) {
    return com::guard([&] { createLineInfo({terminatedText(path), line, column}); });
}

HRESULT CKvCodeGenMgr::CreateOpcodeTac(BYTE opcode) {
    return com::guard([&] { createOpcode(opcode); });
}

HRESULT CKvCodeGenMgr::CreateJmpTac(EKvJmp jump, IKvBasicBlock* block) {
    return com::guard([&] { createJmp(checked(jump), blockOf(module(), block)); });
}

HRESULT CKvCodeGenMgr::CreateHtmlLabelAddressTac(IKvBasicBlock* block, ULONG_PTR afterTac, IKvLabel* label) {
    return com::guard([&] { createHtmlLabelAddress(blockOf(module(), block), afterTac, take(owner(), label)); });
}

HRESULT CKvCodeGenMgr::CreateInvokeTac(IKvFunction* function) {
    return com::guard([&] { createInvoke(take(owner(), function)); });
}

HRESULT CKvCodeGenMgr::CreateRegLoadTac(IKvCodeGenValue* value, EKvReg reg) {
    return com::guard([&] { createRegLoad(valueOf(value), checked(reg)); });
}

HRESULT CKvCodeGenMgr::CreateRegCommLoadTac(IKvCodeGenValue* first, IKvCodeGenValue* second) {
    return com::guard([&] { createRegCommLoad(valueOf(first), valueOf(second)); });
}

HRESULT CKvCodeGenMgr::CreateRegLoadAddrOffsTac(IKvVariable* variable, IKvCodeGenValue* offset) {
    return com::guard([&] { createRegLoadAddrOffs(take(owner(), variable), valueOf(offset)); });
}

HRESULT CKvCodeGenMgr::CreateRegLoadRDataTac(IKvRData* data, EKvReg reg) {
    return com::guard([&] { createRegLoadRData(take(owner(), data), checked(reg)); });
}

HRESULT CKvCodeGenMgr::CreateRegLoadVariableTac(IKvVariable* variable, EKvReg reg, EKvIndir mode) {
    return com::guard([&] { createRegLoadVariable(take(owner(), variable), checked(reg), checked(mode)); });
}

HRESULT CKvCodeGenMgr::CreateRegStoreVariableTac(IKvVariable* variable, EKvIndir mode) {
    return com::guard([&] { createRegStoreVariable(take(owner(), variable), checked(mode)); });
}

HRESULT CKvCodeGenMgr::CreateRegSetResultTac(IKvVariable* variable) {
    return com::guard([&] { createRegSetResult(take(owner(), variable)); });
}

HRESULT CKvCodeGenMgr::CreateSwitchTac(IKvRData* table, ULONG_PTR caseCount, const LONG* caseValues,
                                       IKvBasicBlock* const* caseBlocks, IKvBasicBlock* firstCaseBlock,
                                       IKvBasicBlock* defaultBlock) {
    if (caseCount && (!caseValues || !caseBlocks)) return com::fail(E_POINTER);
    const auto ifAny = [&](IKvBasicBlock* block) { return block ? &blockOf(module(), block) : nullptr; };
    return com::guard([&] {
        createSwitch(take(owner(), table), {caseValues, caseCount}, caseBlocks, ifAny(firstCaseBlock),
                     ifAny(defaultBlock));
    });
}

// All that a client can know of an instruction is what LastTac gave.
HRESULT CKvCodeGenMgr::CreateCallShadowTac(void* callTac) {
    return com::guard([&] {
        CKvTac& call = currentBlock().findTac(reinterpret_cast<ULONG_PTR>(callTac));
        if (call.kind != EKvTac_Call) throw com::ComError(E_INVALIDARG);
        createCallShadow(static_cast<CKvCallTac&>(call));
    });
}

HRESULT CKvCodeGenMgr::Emit(const void* bytes, ULONG_PTR size) {
    if (size && !bytes) return com::fail(E_POINTER);
    const BYTE* start = static_cast<const BYTE*>(bytes);
    return com::guard([&] { section().code.insert(section().code.end(), start, start + size); });
}

HRESULT CKvCodeGenMgr::get_IsEmissionLocked(VARIANT_BOOL* result) {
    return returnValue(variantBool(lock_.count != 0), result);
}

// What is made meanwhile, such as the operand of `sizeof`, goes into a block that nothing leads to.
HRESULT CKvCodeGenMgr::LockEmission() {
    return com::guard([&] {
        if (lock_.count == 0) {
            CKvBasicBlock& nowhere = createBlock(u"!_locked_emission");
            nowhere.isScratch = true;
            lock_.sectionNumber = sectionNumber_;
            lock_.block = std::exchange(section().current, &nowhere);
        }
        ++lock_.count;
    });
}

HRESULT CKvCodeGenMgr::UnlockEmission() {
    if (lock_.count == 0) return com::fail(E_UNEXPECTED);
    if (--lock_.count == 0) {
        sectionNumber_ = lock_.sectionNumber;
        section().current = lock_.block;
    }
    return S_OK;
}

}
