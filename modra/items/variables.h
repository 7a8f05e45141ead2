#pragma once
// Variables, and the room that they get among the globals or in their function's frame.

#include "modra/items/item.h"
#include "modra/items/variable_space.h"

namespace modra {

class CKvAddress;

class CKvVariable final : public IKvSrcItemImpl<IKvVariable, EKvSrcItem_Variable> {
public:
    // Enters no list: that is for CKvVariableMgr::create, or for the loader.
    CKvVariable(Owner& owner, EKvVariable kind, Text name, CKvTypeRoot* type, CKvScope* scope)
        : IKvSrcItemImpl(owner, name, type), scope(scope), variableKind(kind) {}

    CKvScope* scope;
    CKvAddress* address = nullptr; // a temporary has none before it is allocated
    const EKvVariable variableKind;
    uint32_t saveIndex = KV_NONE;
    bool isStatic = false;

    // The code generator's: see codegen/temporaries.h.
    bool isPart = false;                  // a member or element of another variable
    uint32_t tacRefCount = 0;             // the instructions that name it and are not compiled yet
    CKvVariable* keptTemporary = nullptr; // which it lies in or points into
    uint32_t constructedIn = 0;           // of a temporary: the number of the last block that did so
    bool isPassedElement = false;         // of an array that was passed by reference: see isPassedArray
    bool hasUpperHalf = false;            // of a calculated one: a wider register may hold anything above its 16 bits

    bool hasPlace() const;
    // Whether an object file has to hold it; asked after the addresses are numbered.
    bool isNeeded() const;

    HRESULT get_VariableKind(EKvVariable* result) override;
    HRESULT get_IsStatic(VARIANT_BOOL* result) override;
    HRESULT put_IsStatic(VARIANT_BOOL argument) override;
    HRESULT get_Scope(IKvScope** result) override;
    HRESULT put_Scope(IKvScope* argument) override;
    HRESULT get_Address(IKvAddress** result) override;
    HRESULT put_Address(IKvAddress* argument) override;
    HRESULT get_TacRefCount(ULONG_PTR* result) override;
    HRESULT put_TacRefCount(ULONG_PTR argument) override;

private:
    friend class CKvVariableMgr;
    // What it holds of the local space, so that it can't give back what has since become another's.
    struct Room {
        uint32_t frame = 0;
        uint32_t offset = 0;
        uint32_t size = 0;
    } room_;
};
inline CKvVariable* own(IKvVariable* variable) { return static_cast<CKvVariable*>(variable); }

class CKvVariableMgr final : public Part<IKvVariableMgr> {
public:
    explicit CKvVariableMgr(Owner& owner) : Part(owner) {}

    List<IKvVariableList, CKvVariable> list{owner()}; // temporaries enter it with the next clearLocals

    CKvVariable& create(EKvVariable kind, Text name, CKvTypeRoot* type, CKvScope* scope);
    // "_tmp_var_1", in the current scope.
    CKvVariable& createTemp(CKvTypeRoot* type);
    void allocate(CKvVariable& variable);
    // Only room in a frame is ever used again.
    void free(CKvVariable& variable);
    void clearLocals();
    void exportTo(CKvVariableMgr& target) const;

    HRESULT Clear() override;
    HRESULT get_VariableList(IKvVariableList** result) override;
    HRESULT ImportVariable(IKvVariable* variable) override;
    HRESULT CreateVariable(EKvVariable kind, BSTR name, IKvType* type, IKvScope* scope, IKvVariable** result) override;
    HRESULT CreateTempVariable(IKvType* type, IKvVariable** result) override;
    HRESULT ClearLocals() override;
    HRESULT AllocateVariable(IKvVariable* variable) override;
    HRESULT FreeVariable(IKvVariable* variable) override;
    HRESULT get_GlobalSize(ULONG_PTR* result) override;
    HRESULT get_LocalSize(ULONG_PTR* result) override;

private:
    Text tagOf(const CKvVariable& variable);
    Text tagOfTemp(const CKvVariable& temp);

    CKvVariableSpace localSpace_;
    CKvVariableSpace globalSpace_;
    uint32_t frame_ = 0; // counts the functions
    uint32_t argumentCount_ = 0;
    uint32_t tempCount_ = 0;
    Sequence<Text> tempNames_; // every function uses the same
    Sequence<CKvVariable*> pendingTemps_;
};

}
