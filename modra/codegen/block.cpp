#include "modra/codegen/block.h"

#include "modra/codegen/generator.h"
#include "modra/codegen/listing.h"
#include "modra/codegen/tac.h"
#include "modra/items/addresses.h"
#include "modra/module/module.h"

namespace modra {

CKvBasicBlock& blockOf(CKvModule& module, IKvBasicBlock* argument) {
    CKvBasicBlock& block = required(static_cast<CKvBasicBlock*>(argument));
    if (&block.module() != &module) throw com::ComError(E_INVALIDARG);
    return block;
}

void CKvBasicBlock::becomeProxyOf(CKvBasicBlock& target) {
    for (const CKvBasicBlock* block = &target; block; block = block->proxyTarget_)
        if (block == this) throw com::ComError(E_INVALIDARG);
    proxyTarget_ = &target;
    if (isReachable_) target.markReachable();
}

CKvBasicBlock& CKvBasicBlock::destination() {
    CKvBasicBlock* block = this;
    while (block->proxyTarget_)
        block = block->proxyTarget_;
    return *block;
}

// Mostly a block is reached before it leads anywhere. One `goto` back can bring a whole function to life.
void CKvBasicBlock::markReachable() {
    if (std::exchange(isReachable_, true)) return;
    std::vector<CKvBasicBlock*> waiting;
    const auto reach = [&](CKvBasicBlock* block) {
        if (block && !std::exchange(block->isReachable_, true)) waiting.push_back(block);
    };
    for (CKvBasicBlock* block = this;; block = waiting.back(), waiting.pop_back()) {
        reach(block->proxyTarget_);
        std::ranges::for_each(block->successors_, reach);
        if (waiting.empty()) break;
    }
}

void CKvBasicBlock::link(CKvBasicBlock* successor) {
    successors_.makeRoom(memory(), successors_.empty() ? 2 : 1);
    successors_.add(memory(), successor);
    if (successor && isReachable_) successor->markReachable();
}

CKvTac& CKvBasicBlock::findTac(ULONG_PTR serial) const {
    for (CKvTac* tac = lastTac_; tac; tac = tac->previous)
        if (tac->serial == serial) return *tac;
    throw com::ComError(E_INVALIDARG);
}

void CKvBasicBlock::insertBefore(CKvTac* successor, CKvTac& tac) {
    CKvTac*& predecessor = successor ? successor->previous : lastTac_;
    tac.previous = predecessor;
    tac.next = successor;
    (predecessor ? predecessor->next : firstTac_) = &tac;
    predecessor = &tac;
}

void CKvBasicBlock::remove(CKvTac& tac) {
    tac.ReleaseVariables();
    deleteTac(tac);
}

void CKvBasicBlock::deleteTacs() {
    while (firstTac_)
        deleteTac(*firstTac_);
}

void CKvBasicBlock::deleteTac(CKvTac& tac) {
    if (insertionPoint == &tac) insertionPoint = tac.next;
    (tac.previous ? tac.previous->next : firstTac_) = tac.next;
    (tac.next ? tac.next->previous : lastTac_) = tac.previous;
    module().generator.destroy(tac);
}

void CKvBasicBlock::list(Listing& listing) {
    listing.add("%s\n", listing.of(*this));
    if (!isReachable_)
        listing.add("\t[unreachable]\n");
    else if (proxyTarget_)
        listing.add("\t[proxy]\n");
    for (const CKvTac* tac = firstTac_; tac; tac = tac->next)
        listing.add("\t%s\r\n", tac->ToString(listing));
    for (CKvBasicBlock* successor : successors_)
        listing.add("\t->\t%s\n", successor ? listing.of(*successor) : u"return");
}

HRESULT CKvBasicBlock::get_Address(IKvAddress** result) { return give(&address(), result); }
HRESULT CKvBasicBlock::get_ProxyTargetBlock(IKvBasicBlock** result) { return give(proxyTarget_, result); }

HRESULT CKvBasicBlock::put_ProxyTargetBlock(IKvBasicBlock* target) {
    return com::guard([&] { becomeProxyOf(blockOf(module(), target)); });
}

HRESULT CKvBasicBlock::ToString(IKvLangFormatter* formatter, BSTR* result) {
    return com::guard([&] {
        Listing listing(module(), formatter);
        list(listing);
        return returnText(listing.text(), result);
    });
}

HRESULT CKvBasicBlock::Compile(EKvTacStage stage) {
    return com::guard([&] { module().generator.compile(*this, stage); });
}

HRESULT CKvBasicBlock::get_IsEmpty(VARIANT_BOOL* result) { return returnValue(variantBool(!firstTac_), result); }
HRESULT CKvBasicBlock::get_IsReachable(VARIANT_BOOL* result) { return returnValue(variantBool(isReachable_), result); }

HRESULT CKvBasicBlock::put_IsReachable(VARIANT_BOOL argument) {
    return com::guard([&] {
        if (argument) markReachable();
    });
}

HRESULT CKvBasicBlock::get_HasReturn(VARIANT_BOOL* result) { return returnValue(variantBool(hasReturn), result); }
HRESULT CKvBasicBlock::get_LastTac(ULONG_PTR* result) { return returnValue(lastTac_ ? lastTac_->serial : 0, result); }

HRESULT CKvBasicBlock::Link(IKvBasicBlock* successor) {
    return com::guard([&] { link(successor ? &blockOf(module(), successor) : nullptr); });
}

}
