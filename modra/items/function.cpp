#include "modra/items/function.h"

#include "modra/items/addresses.h"
#include "modra/parts/links.h"
#include "modra/scopes/scope.h"
#include "modra/types/type.h"

namespace modra {

HRESULT DefaultValueList::Add(IKvValue* value) {
    return com::guard([&] {
        required(owner().module());
        add(keep(owner(), value));
    });
}

CKvFunction::CKvFunction(Owner& owner, Text name, CKvTypeRoot* type)
    : IKvSrcItemImpl(owner, name, type), arguments(owner), defaultValues(owner), locals(owner), callers(owner),
      callees(owner) {}

// An imported function doesn't learn of the body that an importer gives it.
void CKvFunction::setScope(CKvScope* body) {
    if (body && body->owner().hold(owner())) body->function = this;
    relink(owner(), scope, body);
}

void CKvFunction::addLocal(CKvVariable& local) {
    const uint32_t size = required(local.type).size;
    if (!owner().hold(local.owner())) return;
    locals.add(&local);
    if (!local.hasPlace() || local.isStatic) return;
    const uint32_t start = local.address->value;
    const bool isFirst = localsEnd_ == KV_NONE;
    frameBase = isFirst && frameBase == 0 ? start : std::min(frameBase, start);
    localsEnd_ = isFirst ? start + size : std::max(localsEnd_, start + size);
    frameSize = std::max(frameSize, localsEnd_ - frameBase);
}

void CKvFunction::CopyFrom(const CKvFunction& source) {
    name = source.name;
    type = source.type;
    declaringModule = source.declaringModule;
    parent = source.parent;
    setUsage(source.usage());
    definition = source.definition;
    if (CKvDecl* first = source.decls.first()) decls.add(first);

    tdl = source.tdl;
    frameBase = source.frameBase;
    frameSize = source.frameSize;
    event = source.event;
    syscall = source.syscall;
    flags = source.flags;
    isStatic = source.isStatic;
    arguments.addAll(source.arguments);
    defaultValues.addAll(source.defaultValues);
    locals.addAll(source.locals);
    callees.addAll(source.callees);
    callers.addAll(source.callers);
}

HRESULT CKvFunction::get_IsStatic(VARIANT_BOOL* value) { return returnValue(variantBool(isStatic), value); }
HRESULT CKvFunction::put_IsStatic(VARIANT_BOOL value) { return isStatic = value, S_OK; }
HRESULT CKvFunction::get_Flags(LONG* value) { return returnValue(flags, value); }
HRESULT CKvFunction::put_Flags(LONG value) { return flags = value, S_OK; }
HRESULT CKvFunction::get_Syscall(LONG* value) { return returnValue(syscall, value); }
HRESULT CKvFunction::put_Syscall(LONG value) { return syscall = value, S_OK; }
HRESULT CKvFunction::get_Event(LONG* value) { return returnValue(event, value); }
HRESULT CKvFunction::put_Event(LONG value) { return event = value, S_OK; }
HRESULT CKvFunction::get_Tdl(BSTR* value) { return returnText(tdl.view(), value); }
HRESULT CKvFunction::put_Tdl(BSTR value) {
    return com::guard([&] { tdl = owner().text(terminatedText(value)); });
}
HRESULT CKvFunction::get_Address(IKvAddress** value) { return give(address, value); }
HRESULT CKvFunction::get_Scope(IKvScope** value) { return give(scope, value); }
HRESULT CKvFunction::put_Scope(IKvScope* value) {
    return com::guard([&] { setScope(own(value)); });
}
HRESULT CKvFunction::get_StackFrameBase(ULONG_PTR* value) { return returnValue(frameBase, value); }
HRESULT CKvFunction::put_StackFrameBase(ULONG_PTR value) { return frameBase = uint32_t(value), S_OK; }
HRESULT CKvFunction::get_StackFrameSize(ULONG_PTR* value) { return returnValue(frameSize, value); }
HRESULT CKvFunction::put_StackFrameSize(ULONG_PTR value) { return frameSize = uint32_t(value), S_OK; }
HRESULT CKvFunction::get_ArgumentList(IKvVariableList** value) { return give(&arguments, value); }
HRESULT CKvFunction::get_ArgumentDefaultValueList(IKvValueList** value) { return give(&defaultValues, value); }
HRESULT CKvFunction::get_RetVal(IKvVariable** value) { return give(result, value); }
HRESULT CKvFunction::get_LocalList(IKvVariableList** value) { return give(&locals, value); }
HRESULT CKvFunction::get_CallerList(IKvFunctionList** value) { return give(&callers, value); }
HRESULT CKvFunction::get_CalleeList(IKvFunctionList** value) { return give(&callees, value); }

HRESULT CKvFunction::AddLocal(IKvVariable* local) {
    return com::guard([&] { addLocal(required(own(local))); });
}

// An imported function learns of no caller or callee in an importer: it may outlive them.
HRESULT CKvFunction::AddCaller(IKvFunction* caller) {
    return com::guard([&] {
        if (owner().hold(required(own(caller)).owner())) callers.add(own(caller));
    });
}

HRESULT CKvFunction::AddCallee(IKvFunction* callee) {
    return com::guard([&] {
        if (owner().hold(required(own(callee)).owner())) callees.add(own(callee));
    });
}

}
