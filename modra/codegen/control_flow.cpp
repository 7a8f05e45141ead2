// Blocks and the ways between them: jumps, conditions and returns.

#include "interfaces/mofa.h"
#include "modra/codegen/block.h"
#include "modra/codegen/generator.h"
#include "modra/codegen/moves/move_manager.h"
#include "modra/codegen/opcodes.h"
#include "modra/codegen/operators/operator_manager.h"
#include "modra/module/module.h"
#include "modra/types/type_manager.h"

namespace modra {

// Most blocks have one of a few names.
Text CKvCodeGenMgr::blockName(TextView name) {
    if (const Text* known = blockNames_.find(name)) return *known;
    const Text& stored = memory().make<Text>(memory(), name);
    blockNames_.add(memory(), stored, &stored);
    return stored;
}

CKvBasicBlock& CKvCodeGenMgr::createBlock(TextView name) {
    return createBlock(module().addresses.create(EKvAddress_Code, blockName(name)));
}

CKvBasicBlock& CKvCodeGenMgr::createBlock(CKvAddress& address) {
    if (isCompiling_) throw com::ComError(E_UNEXPECTED);
    auto& block = owner().make<CKvBasicBlock>(address, ++blockCount_);
    block.isScratch = lock_.count != 0;
    section().moveToTail(block);
    return block;
}

CKvBasicBlock& CKvCodeGenMgr::currentBlock() {
    CKvBasicBlock* block = section().current;
    if (!block || !block->section) throw com::ComError(E_UNEXPECTED);
    return *block;
}

void CKvCodeGenMgr::setCurrentBlock(CKvBasicBlock& block, LONG flags) {
    CKvCodeGenSection& blocks = section();
    if (flags & EKvSetCurrentBlock_Link && blocks.current) blocks.current->link(&block);
    block.address().flags |= MOFA_ADDR_DEFINED;
    blocks.current = &block;
    if (flags & EKvSetCurrentBlock_MoveToTail || !block.section) blocks.moveToTail(block);
    if (flags & EKvSetCurrentBlock_MarkReachable) block.markReachable();
}

// The third part of a `for` is read before the body and runs behind it.
void CKvCodeGenMgr::moveRangeToTail(CKvBasicBlock& first, CKvBasicBlock& end) {
    CKvBasicBlock* last = &first;
    while (last && last->next != &end)
        last = last->next;
    if (!last || first.section != &section()) throw com::ComError(E_INVALIDARG);

    setCurrentBlock(first, EKvSetCurrentBlock_Link);
    for (CKvBasicBlock* block = &first; block != last;) {
        CKvBasicBlock* following = block->next;
        section().moveToTail(*block);
        if (block->isReachable() && !following->isScratch) following->markReachable();
        block = following;
    }
    section().moveToTail(*last);
    section().current = last;
}

// What follows a jump or a return is dropped, unless something jumps to it.
void CKvCodeGenMgr::endBlock(CKvBasicBlock* successor) {
    CKvBasicBlock& ended = currentBlock();
    setCurrentBlock(createBlock(u"!_unreachable"), 0);
    ended.link(successor);
}

void CKvCodeGenMgr::jump(CKvBasicBlock& target) {
    createJmp(EKvJmp_Jmp, target);
    endBlock(&target);
}

void CKvCodeGenMgr::leave(CKvFunction* function, const Value* result) {
    createReturn(function, result);
    currentBlock().hasReturn = hasReturn_ = true;
    endBlock(nullptr);
}

// A text is true, as in `if (isBad && "why")`.
static bool isTrue(const Constant& constant) {
    switch (required(constant.type).kind) {
    case EKvType_Array:
    case EKvType_String: return true;
    case EKvType_Float: return toFloat(constant) != 0;
    default: return toLong(constant) != 0;
    }
}

void CKvCodeGenMgr::jumpIf(bool truth, const Value& condition, CKvBasicBlock& target) {
    switch (condition.kind) {
    case EKvCodeGenValue_Const:
        if (isTrue(condition.constant) == truth) jump(target);
        return;
    case EKvCodeGenValue_Cmp: return jumpOn(truth ? condition.jump : inverse(condition.jump), target);
    case EKvCodeGenValue_BoolNot:
    case EKvCodeGenValue_BoolNotNot: {
        Value beneath = condition;
        beneath.removeNegations();
        return jumpIf(truth == (condition.kind == EKvCodeGenValue_BoolNotNot), beneath, target);
    }
    case EKvCodeGenValue_BoolAnd:
    case EKvCodeGenValue_BoolOr: return jumpOnChain(truth, condition, target);
    default:
        const Constant zero = module().constants.intValue(0);
        return jumpIf(true, module().operators.apply(truth ? EKvRelOp_Ne : EKvRelOp_Eq, condition, zero), target);
    }
}

void CKvCodeGenMgr::jumpOn(EKvJmp condition, CKvBasicBlock& target) {
    createJmp(condition, target);
    CKvBasicBlock& ended = currentBlock();
    setCurrentBlock(createBlock(u"!_jmp_follow"), EKvSetCurrentBlock_Link);
    ended.link(&target);
}

// All operands but the last have jumped to the chain's block if they decided it. That is either the target, or what
// follows the jump.
void CKvCodeGenMgr::jumpOnChain(bool truth, const Value& chain, CKvBasicBlock& target) {
    constexpr uint32_t deepestChain = 4096;
    if (chainDepth_ == deepestChain) ThrowError(errors::invalidData, "condition is nested too deeply");
    const Changed depth(chainDepth_, chainDepth_ + 1);

    const Value& last = required(own(chain.lastOperand.get()));
    const bool decidedMeansJump = truth == (chain.kind == EKvCodeGenValue_BoolOr);
    if (decidedMeansJump) chain.block->becomeProxyOf(target);
    jumpIf(truth, last, target);
    if (!decidedMeansJump) setCurrentBlock(*chain.block, EKvSetCurrentBlock_Link | EKvSetCurrentBlock_MoveToTail);
}

Value CKvCodeGenMgr::settled(const Value& value) {
    if (!value.isCondition()) return value;
    CKvVariable& truth = module().variables.createTemp(&module().types.simple(EKvType_Bool));
    module().moves.move(truth, value);
    return truth;
}

}
