#include "modra/codegen/section.h"

#include "interfaces/mofa.h"
#include "modra/codegen/block.h"
#include "modra/items/addresses.h"

namespace modra {

void CKvCodeGenSection::moveToTail(CKvBasicBlock& block) {
    if (block.section) block.section->unlink(block);
    block.section = this;
    block.previous = last_;
    (last_ ? last_->next : first_) = &block;
    last_ = &block;

    LONG& flags = block.ownAddress.flags;
    flags = isInit() ? flags | MOFA_ADDR_INIT : flags & ~MOFA_ADDR_INIT;
}

void CKvCodeGenSection::unlink(CKvBasicBlock& block) {
    (block.previous ? block.previous->next : first_) = block.next;
    (block.next ? block.next->previous : last_) = block.previous;
    block.previous = block.next = nullptr;
    block.section = nullptr;
}

void CKvCodeGenSection::removeBlocks() {
    while (CKvBasicBlock* block = first_) {
        block->deleteTacs();
        unlink(*block);
    }
    current = nullptr;
}

}
