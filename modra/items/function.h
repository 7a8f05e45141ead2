#pragma once

#include "modra/items/value.h"
#include "modra/items/variables.h"

namespace modra {

// A function's default arguments: the list keeps copies of what clients add.
class DefaultValueList final : public List<IKvValueList, KeptValue> {
public:
    using List::List;
    HRESULT Add(IKvValue* value) override;
};

class CKvFunction final : public IKvSrcItemImpl<IKvFunction, EKvSrcItem_Function> {
public:
    // Without address, arguments and result, and in no list: CKvFunctionMgr::create makes a whole one.
    CKvFunction(Owner& owner, Text name, CKvTypeRoot* type);

    LONG flags = 0; // EKvFuncFlags
    LONG syscall = -1;
    LONG event = -1;
    uint32_t saveIndex = KV_NONE;
    uint32_t frameBase = 0;
    uint32_t frameSize = 0;
    bool isStatic = false;
    Text tdl;
    CKvAddress* address = nullptr; // a system call has none
    CKvScope* scope = nullptr;
    CKvVariable* result = nullptr; // a reference to where the result goes
    List<IKvVariableList, CKvVariable> arguments;
    DefaultValueList defaultValues;
    List<IKvVariableList, CKvVariable> locals;
    List<IKvFunctionList, CKvFunction> callers;
    List<IKvFunctionList, CKvFunction> callees;

    void setScope(CKvScope* body);
    // The frame grows to hold a local that has its place and is not static.
    void addLocal(CKvVariable& local);
    // Makes a new function the super-module's stand-in for another. It points into the source's module.
    void CopyFrom(const CKvFunction& source);

    HRESULT get_IsStatic(VARIANT_BOOL* value) override;
    HRESULT put_IsStatic(VARIANT_BOOL value) override;
    HRESULT get_Flags(LONG* value) override;
    HRESULT put_Flags(LONG value) override;
    HRESULT get_Syscall(LONG* value) override;
    HRESULT put_Syscall(LONG value) override;
    HRESULT get_Event(LONG* value) override;
    HRESULT put_Event(LONG value) override;
    HRESULT get_Tdl(BSTR* value) override;
    HRESULT put_Tdl(BSTR value) override;
    HRESULT get_Address(IKvAddress** value) override;
    HRESULT get_Scope(IKvScope** value) override;
    HRESULT put_Scope(IKvScope* value) override;
    HRESULT get_StackFrameBase(ULONG_PTR* value) override;
    HRESULT put_StackFrameBase(ULONG_PTR value) override;
    HRESULT get_StackFrameSize(ULONG_PTR* value) override;
    HRESULT put_StackFrameSize(ULONG_PTR value) override;
    HRESULT get_ArgumentList(IKvVariableList** value) override;
    HRESULT get_ArgumentDefaultValueList(IKvValueList** value) override;
    HRESULT get_RetVal(IKvVariable** value) override;
    HRESULT get_LocalList(IKvVariableList** value) override;
    HRESULT get_CallerList(IKvFunctionList** value) override;
    HRESULT get_CalleeList(IKvFunctionList** value) override;
    HRESULT AddLocal(IKvVariable* local) override;
    HRESULT AddCaller(IKvFunction* caller) override;
    HRESULT AddCallee(IKvFunction* callee) override;

private:
    uint32_t localsEnd_ = KV_NONE; // until a local has its place
};
inline CKvFunction* own(IKvFunction* function) { return static_cast<CKvFunction*>(function); }

}
