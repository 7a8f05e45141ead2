// One stage of compilation for one block.

#include "interfaces/mofa.h"
#include "modra/codegen/block.h"
#include "modra/codegen/generator.h"
#include "modra/codegen/registers.h"
#include "modra/codegen/tac.h"
#include "modra/items/addresses.h"
#include "modra/module/module.h"
#include "modra/scopes/scope_manager.h"

namespace modra {

// Even dead code has scopes, declares variables that a later label can see, and lies between a page's texts.
static bool outlivesItsBlock(const CKvTac& tac) {
    return tac.kind == EKvTac_Alloc || tac.kind == EKvTac_BeginScope || tac.kind == EKvTac_EndScope ||
           tac.kind == EKvTac_HtmlLabelAddress;
}

void CKvCodeGenMgr::compile(CKvBasicBlock& block, EKvTacStage stage) {
    const Changed compiling(isCompiling_, true);
    const Changed inserting(block.insertionPoint, nullptr);
    const bool isReachable = block.isReachable();
    if (!block.isProxy()) {
        CKvAddress& address = block.ownAddress;
        address.flags = isReachable ? address.flags | MOFA_ADDR_DEFINED : address.flags & ~MOFA_ADDR_DEFINED;
        // Also of a dead block: a jump table may list it.
        if (stage >= EKvTacStage_Lo && !(address.flags & EKvAddressFlag_IsSet)) address.value = section().offset();
    }
    if (isReachable) section().current = &block;
    module().registers.forgetAll();

    for (CKvTac* tac = block.firstTac(); tac;) {
        const bool isDropped = !isReachable && !outlivesItsBlock(*tac);
        if (!isDropped) follow(*tac);
        if (!isDropped && tac->stage > stage) {
            tac = tac->next;
            continue;
        }
        if (!isDropped) {
            if (tac->stage == EKvTacStage_Lo) tac->AllocateVariables(module());
            block.insertionPoint = tac->next;
            tac->Compile(module(), block);
        }
        block.remove(*std::exchange(tac, tac->next));
    }
    module().registers.storeResult();
}

// New temporaries belong to the scope of their instruction, and errors to its line.
void CKvCodeGenMgr::follow(CKvTac& tac) {
    switch (tac.kind) {
    case EKvTac_BeginScope: return module().scopes.push(static_cast<CKvBeginScopeTac&>(tac).scope);
    case EKvTac_EndScope: return module().scopes.pop();
    case EKvTac_LineInfo: errorPlace_ = static_cast<CKvLineInfoTac&>(tac).place; return;
    default: return;
    }
}

void CKvCodeGenMgr::EmitAddress(CKvAddress& address) {
    CKvCodeGenSection& code = section();
    address.fixups.add(memory(), {code.fixupKind, code.offset()});
    code.emit(address.value, address.kind == EKvAddress_Code ? module().codeAddressSize : module().dataAddressSize);
}

}
