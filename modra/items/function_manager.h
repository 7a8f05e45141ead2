#pragma once
// All that a module can call: functions, system calls, properties and the objects that they belong to.

#include "modra/items/function.h"
#include "modra/items/objects.h"

namespace modra {

class CKvFunctionType;

// "!round" for EKvStdFunc_ftoi; "?" for what is no standard function.
TextView stdFunctionName(EKvStdFunc function);

class CKvFunctionMgr final : public Part<IKvFunctionMgr> {
public:
    explicit CKvFunctionMgr(Owner& owner) : Part(owner) {}

    List<IKvFunctionList, CKvFunction> list{owner()};
    List<IKvPropertyList, CKvProperty> properties{owner()};
    List<IKvObjectList, CKvObject> objects{owner()};
    NumberIndex<CKvFunction> byAddress; // filled by loading
    NumberIndex<CKvFunction> bySyscall; // filled by loading

    // With its address and the variables for its arguments and its result.
    CKvFunction& create(TextView name, CKvFunctionType& type);
    // Lists a function, and lets it be found by its name.
    void makeRoom(size_t count);
    void enter(CKvFunction& function);
    CKvFunction* find(const Name& name) const { return byName_.find(name); }
    // What the platform declares for the generated code to call, or null.
    CKvFunction* stdFunction(EKvStdFunc function);
    CKvFunction* platformFunction(TextView name);

    CKvProperty& createProperty(TextView name, CKvFunction* getter, CKvFunction* setter);
    CKvObject& createObject(TextView name);

    void exportTo(CKvFunctionMgr& target) const;

    HRESULT Clear() override;
    HRESULT get_FunctionList(IKvFunctionList** result) override;
    HRESULT ImportFunction(IKvFunction* function) override;
    HRESULT CreateFunction(BSTR name, IKvFunctionType* type, IKvFunction** result) override;
    HRESULT FindFunctionByName(BSTR name, IKvFunction** result) override;
    HRESULT FindFunctionByNameNoCase(BSTR name, IKvFunction** result) override;
    HRESULT FindFunctionByAddress(ULONG_PTR address, IKvFunction** result) override;
    HRESULT FindSyscall(LONG syscall, IKvFunction** result) override;
    HRESULT get_StdFunction(EKvStdFunc function, IKvFunction** result) override;
    HRESULT get_StdFunctionName(EKvStdFunc function, BSTR* result) override;
    HRESULT get_PropertyReadWriteAddress(ULONG_PTR* result) override;
    HRESULT get_PropertyList(IKvPropertyList** result) override;
    HRESULT CreateProperty(BSTR name, IKvFunction* getter, IKvFunction* setter, IKvProperty** result) override;
    HRESULT FindProperty(BSTR name, IKvProperty** result) override;
    HRESULT FindPropertyNoCase(BSTR name, IKvProperty** result) override;
    HRESULT get_ObjectList(IKvObjectList** result) override;
    HRESULT ImportObject(IKvObject* object) override;
    HRESULT CreateObject(BSTR name, IKvObject** result) override;
    HRESULT FindObject(BSTR name, IKvObject** result) override;
    HRESULT FindObjectNoCase(BSTR name, IKvObject** result) override;

private:
    CKvVariable& createSlot(CKvFunction& function, EKvVariable kind, uint32_t number, CKvTypeRoot& type);

    NameIndex<CKvFunction> byName_;
    NameIndex<CKvProperty> propertiesByName_;
    NameIndex<CKvObject> objectsByName_;
    CKvFunction* stdFunctions_[EKvStdFunc__Count] = {};
};

}
