#include "modra/items/variables.h"

#include "modra/items/addresses.h"
#include "modra/items/function.h"
#include "modra/module/module.h"
#include "modra/parts/links.h"
#include "modra/scopes/scope_manager.h"
#include "modra/types/type.h"

namespace modra {

bool CKvVariable::hasPlace() const { return address && address->value != KV_NONE; }

bool CKvVariable::isNeeded() const {
    if (!address || address->saveIndex == KV_NONE || !address->isDefined() || parent) return false;
    return variableKind != EKvVariable_Temp || !address->fixups.empty();
}

HRESULT CKvVariable::get_VariableKind(EKvVariable* result) { return returnValue(variableKind, result); }
HRESULT CKvVariable::get_IsStatic(VARIANT_BOOL* result) { return returnValue(variantBool(isStatic), result); }
HRESULT CKvVariable::put_IsStatic(VARIANT_BOOL argument) { return isStatic = argument, S_OK; }
HRESULT CKvVariable::get_Scope(IKvScope** result) { return give(scope, result); }
HRESULT CKvVariable::put_Scope(IKvScope* argument) {
    return com::guard([&] { relink(owner(), scope, own(argument)); });
}
HRESULT CKvVariable::get_Address(IKvAddress** result) { return give(address, result); }
HRESULT CKvVariable::put_Address(IKvAddress* argument) {
    return com::guard([&] { relink(owner(), address, own(argument)); });
}
HRESULT CKvVariable::get_TacRefCount(ULONG_PTR* result) { return returnValue(tacRefCount, result); }
HRESULT CKvVariable::put_TacRefCount(ULONG_PTR argument) { return tacRefCount = uint32_t(argument), S_OK; }

CKvVariable& CKvVariableMgr::create(EKvVariable kind, Text name, CKvTypeRoot* type, CKvScope* scope) {
    auto& variable = owner().make<CKvVariable>(kind, name, type, scope);
    if (kind == EKvVariable_Temp) {
        pendingTemps_.add(memory(), &variable);
    } else {
        variable.address = &module().addresses.create(EKvAddress_Data, tagOf(variable));
        list.add(&variable);
    }
    if (scope && scope->owner().hold(owner())) scope->variables.add(&variable);
    return variable;
}

// "?V:count", "!V:i", "?A:f:0", and for an argument as its function's body knows it "?A:a:local(f:0)".
Text CKvVariableMgr::tagOf(const CKvVariable& variable) {
    const CKvFunction* function = variable.scope ? variable.scope->function : nullptr;
    switch (variable.variableKind) {
    case EKvVariable_Arg:
        if (function)
            return owner().text(
                {u"?A:", variable.name, u":local(", function->name, u":", Decimal(argumentCount_++), u")"});
        [[fallthrough]];
    case EKvVariable_RetVal: return owner().text({u"?A:", variable.name});
    case EKvVariable_Local: return owner().text({u"!V:", variable.name});
    default: return owner().text({u"?V:", variable.name});
    }
}

// "!T:_tmp_var_1:temp(main)": private, for two files may each have a static function of that name.
Text CKvVariableMgr::tagOfTemp(const CKvVariable& temp) {
    const CKvFunction* function = required(temp.scope).function;
    return owner().text({u"!T:", temp.name, u":temp(", function ? function->name : temp.module().fileName(), u")"});
}

CKvVariable& CKvVariableMgr::createTemp(CKvTypeRoot* type) {
    if (tempCount_ == tempNames_.size())
        tempNames_.add(memory(), owner().text({u"_tmp_var_", Decimal(tempCount_ + 1)}));
    return create(EKvVariable_Temp, tempNames_[tempCount_++], type, module().scopes.current());
}

// The linker takes whatever lies in no function for a global, the temporaries of initialisers too.
static bool liesInFrame(const CKvVariable& variable) {
    if (variable.variableKind == EKvVariable_Global || variable.isStatic) return false;
    return variable.variableKind != EKvVariable_Temp || !variable.scope || variable.scope->function;
}

void CKvVariableMgr::allocate(CKvVariable& variable) {
    if (!variable.address) variable.address = &module().addresses.create(EKvAddress_Data, tagOfTemp(variable));
    const uint32_t size = required(variable.type).size;
    const bool isLocal = liesInFrame(variable);
    const std::optional<uint32_t> offset = (isLocal ? localSpace_ : globalSpace_).Allocate(size);
    if (!offset) throw com::ComError(E_OUTOFMEMORY);
    variable.address->define(*offset);
    variable.room_ = {frame_, *offset, isLocal ? size : 0};
}

void CKvVariableMgr::free(CKvVariable& variable) {
    if (!variable.hasPlace() || variable.address->parent || variable.room_.frame != frame_) return;
    localSpace_.Free(variable.room_.offset, std::exchange(variable.room_.size, 0));
}

void CKvVariableMgr::clearLocals() {
    ++frame_;
    argumentCount_ = tempCount_ = 0;
    localSpace_.Reset();
    for (CKvVariable* temp : pendingTemps_)
        list.add(temp);
    pendingTemps_.clear();
    memory().freeRetired(); // between two functions nothing loops over the module's lists
}

void CKvVariableMgr::exportTo(CKvVariableMgr& target) const {
    for (CKvVariable* variable : list)
        if (variable->isNeeded()) target.list.import(*variable);
}

HRESULT CKvVariableMgr::Clear() {
    list.clear();
    return S_OK;
}

HRESULT CKvVariableMgr::get_VariableList(IKvVariableList** result) { return give(&list, result); }

HRESULT CKvVariableMgr::ImportVariable(IKvVariable* variable) {
    return com::guard([&] { list.import(required(own(variable))); });
}

HRESULT CKvVariableMgr::CreateVariable(EKvVariable kind, BSTR name, IKvType* type, IKvScope* scope,
                                       IKvVariable** result) {
    return com::guard([&] {
        const Text text = owner().text(terminatedText(name));
        return giveIfWanted(&create(kind, text, module().keep(type), held(owner(), own(scope))), result);
    });
}

HRESULT CKvVariableMgr::CreateTempVariable(IKvType* type, IKvVariable** result) {
    return com::guard([&] { return giveIfWanted(&createTemp(module().keep(type)), result); });
}

HRESULT CKvVariableMgr::ClearLocals() {
    return com::guard([&] { clearLocals(); });
}

HRESULT CKvVariableMgr::AllocateVariable(IKvVariable* variable) {
    return com::guard([&] { allocate(required(own(variable))); });
}

HRESULT CKvVariableMgr::FreeVariable(IKvVariable* variable) {
    return com::guard([&] { free(required(own(variable))); });
}

HRESULT CKvVariableMgr::get_GlobalSize(ULONG_PTR* result) { return returnValue(globalSpace_.highWater(), result); }
HRESULT CKvVariableMgr::get_LocalSize(ULONG_PTR* result) { return returnValue(localSpace_.highWater(), result); }

}
