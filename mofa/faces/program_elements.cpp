// Views on what a program consists of: addresses, scopes, functions, variables, constants, lines.

#include "mofa/faces/elements.h"

using namespace mofa;

class CMofaReference : public com::Object<IMofaReference> {
public:
    explicit CMofaReference(const MOFA_REFERENCE_ENTRY& reference) : reference_(reference) {}
    HRESULT get_Type(MOFA_REFERENCE_TYPES* pType) override { return returnValue(reference_.m_Type, pType); }
    HRESULT get_Address(LONG* pnAddress) override { return returnValue(reference_.m_dwReferencedFrom, pnAddress); }

private:
    MOFA_REFERENCE_ENTRY reference_;
};

class CMofaAddress : public Entry<IMofaAddress> {
public:
    static constexpr GUID ownId{"{77FE59D4-A595-446D-854D-DB7F141BD802}"};
    using Entry::Entry;

    HRESULT get_Idx(LONG* pnIdx) override { return returnValue(index_, pnIdx); }
    HRESULT get_Tag(BSTR* pstrTag) override { return returnName(address().name, pstrTag); }
    HRESULT get_Flags(LONG* pnFlags) override { return returnValue(address().flags, pnFlags); }
    HRESULT get_IsCode(VARIANT_BOOL* pbCode) override { return returnFlag(address().flags, MOFA_ADDR_CODE, pbCode); }
    HRESULT get_IsPublic(VARIANT_BOOL* pbPublic) override {
        return returnFlag(address().flags, MOFA_ADDR_PUBLIC, pbPublic);
    }
    HRESULT get_IsDefined(VARIANT_BOOL* pbDefined) override {
        return returnFlag(address().flags, MOFA_ADDR_DEFINED, pbDefined);
    }
    HRESULT get_Address(LONG* pnAddress) override { return returnValue(address().value, pnAddress); }
    HRESULT get_BaseAddress(IMofaAddress** ppAddress) override {
        return returnObject(ppAddress, [&] { return makeAddress(tables_, address().base); });
    }
    HRESULT get_ChildAddressCount(LONG* pnCount) override { return returnValue(children().size(), pnCount); }
    HRESULT get_ChildAddress(LONG nIdx, IMofaAddress** ppAddress) override {
        return returnElement(nIdx, children().size(), ppAddress,
                             [&] { return makeAddress(tables_, children()[size_t(nIdx)]); });
    }
    HRESULT get_RefCount(LONG* pnCount) override { return returnValue(address().references.size(), pnCount); }
    HRESULT get_Reference(LONG nIdx, IMofaReference** ppReference) override {
        return returnElement(nIdx, address().references.size(), ppReference,
                             [&] { return makeReference(address().references[size_t(nIdx)]); });
    }
    HRESULT get_LinkedAddress(IMofaAddress** ppAddress) override {
        return returnObject(ppAddress, [&] { return linkedEntry(tables_->addressLinks, makeAddress); });
    }
    HRESULT put_LinkedAddress(IMofaAddress* pAddress) override {
        return linkTo<CMofaAddress>(pAddress, tables_->addressLinks, model().addresses.size());
    }

protected:
    void* findInterface(const GUID& iid) override { return iid == ownId ? this : nullptr; }

private:
    const Address& address() const { return model().addresses[index_]; }
    const std::vector<Index>& children() const { return tables_->lookup().childAddresses[index_]; }
};

class CMofaSrcPos : public com::Object<IMofaSrcPos> {
public:
    CMofaSrcPos(SharedTables tables, const Anchor& anchor) : tables_(std::move(tables)), anchor_(anchor) {}
    HRESULT get_FileName(BSTR* pstrFileName) override {
        return returnName(tables_->model.sourceFiles[anchor_.file], pstrFileName);
    }
    HRESULT get_Line(LONG* pnLine) override { return returnValue(anchor_.line, pnLine); }
    HRESULT get_Col(LONG* pnCol) override { return returnValue(anchor_.column, pnCol); }

private:
    SharedTables tables_;
    Anchor anchor_;
};

class CMofaScope : public Entry<IMofaScope> {
public:
    using Entry::Entry;

    HRESULT get_Idx(LONG* pnIdx) override { return returnValue(index_, pnIdx); }
    HRESULT get_StartAddress(LONG* pnAddress) override { return returnValue(scope().begin.address, pnAddress); }
    HRESULT get_EndAddress(LONG* pnAddress) override { return returnValue(scope().end.address, pnAddress); }
    // An outermost scope has no parent, which is no missing answer.
    HRESULT get_ParentScope(IMofaScope** ppScope) override {
        HRESULT result = returnObject(ppScope, [&] { return makeScope(tables_, scope().parent); });
        return result == S_FALSE ? S_OK : result;
    }
    HRESULT get_OwnerFunction(IMofaFunction** ppFunction) override {
        HRESULT result = returnObject(ppFunction, [&] { return makeFunction(tables_, scope().function); });
        return result == S_FALSE ? S_OK : result;
    }
    HRESULT get_VariableCount(LONG* pnCount) override { return returnValue(variables().size(), pnCount); }
    HRESULT get_Variable(LONG nIdx, IMofaVariable** ppVariable) override {
        return returnElement(nIdx, variables().size(), ppVariable,
                             [&] { return makeVariable(tables_, variables()[size_t(nIdx)]); });
    }
    HRESULT FindVariableByName(BSTR strName, IMofaVariable** ppVariable) override {
        return returnObject(ppVariable, [&] {
            return makeVariable(tables_, tables_->lookup().variableInScope(index_, Name(bstrUtf8(strName))));
        });
    }
    HRESULT FindVariableByAddress(LONG nAddress, IMofaVariable** ppVariable) override {
        return returnObject(ppVariable,
                            [&] { return makeVariable(tables_, tables_->lookup().variableInScope(index_, nAddress)); });
    }
    HRESULT get_BeginSrcPos(IMofaSrcPos** ppSrcPos) override {
        return returnObject(ppSrcPos, [&] { return com::make<CMofaSrcPos>(tables_, scope().begin); });
    }
    HRESULT get_EndSrcPos(IMofaSrcPos** ppSrcPos) override {
        return returnObject(ppSrcPos, [&] { return com::make<CMofaSrcPos>(tables_, scope().end); });
    }

private:
    const Scope& scope() const { return model().scopes[index_]; }
    const std::vector<Index>& variables() const { return tables_->lookup().scopeVariables[index_]; }
};

class CMofaFunction : public Entry<IMofaFunction> {
public:
    static constexpr GUID ownId{"{6D1B7A4E-BBDF-445C-8B7C-F5F47DF1D5FE}"};
    using Entry::Entry;

    HRESULT get_Idx(LONG* pnIdx) override { return returnValue(index_, pnIdx); }
    HRESULT get_Name(BSTR* pstrName) override { return returnName(function().name, pstrName); }
    HRESULT get_Address(IMofaAddress** ppAddress) override {
        return returnObject(ppAddress, [&] { return makeAddress(tables_, function().address); });
    }
    HRESULT get_Flags(LONG* pnFlags) override { return returnValue(function().flags, pnFlags); }
    HRESULT get_IsEvent(VARIANT_BOOL* pbEvent) override {
        return returnFlag(function().flags, MOFA_FUN_EVENT, pbEvent);
    }
    HRESULT get_HasDoEvents(VARIANT_BOOL* pbDoEvents) override {
        return returnFlag(function().flags, MOFA_FUN_DOEVENTS, pbDoEvents);
    }
    HRESULT get_IsHtml(VARIANT_BOOL* pbHtml) override { return returnFlag(function().flags, MOFA_FUN_HTML, pbHtml); }
    HRESULT get_EventIdx(LONG* pnEventIdx) override { return returnValue(function().event, pnEventIdx); }
    HRESULT get_StackFrameBase(LONG* pnBase) override { return returnValue(function().frameBase, pnBase); }
    HRESULT get_StackFrameSize(LONG* pnSize) override { return returnValue(function().frameSize, pnSize); }
    HRESULT get_LocalCount(LONG* pnCount) override { return returnValue(locals().size(), pnCount); }
    HRESULT get_LocalVariable(LONG nIdx, IMofaVariable** ppVariable) override {
        return returnElement(nIdx, locals().size(), ppVariable,
                             [&] { return makeVariable(tables_, locals()[size_t(nIdx)]); });
    }
    HRESULT get_RetVal(IMofaVariable** ppVariable) override {
        return returnObject(ppVariable, [] { return nullptr; });
    }
    HRESULT get_CalleeCount(LONG* pnCount) override { return returnValue(function().callees.size(), pnCount); }
    HRESULT get_Callee(LONG nIdx, IMofaFunction** ppFunction) override {
        return returnElement(nIdx, function().callees.size(), ppFunction,
                             [&] { return makeFunction(tables_, function().callees[size_t(nIdx)]); });
    }
    HRESULT get_CallerCount(LONG* pnCount) override { return returnValue(callers().size(), pnCount); }
    HRESULT get_Caller(LONG nIdx, IMofaFunction** ppFunction) override {
        return returnElement(nIdx, callers().size(), ppFunction,
                             [&] { return makeFunction(tables_, callers()[size_t(nIdx)]); });
    }
    HRESULT get_LinkedFunction(IMofaFunction** ppFunction) override {
        return returnObject(ppFunction, [&] { return linkedEntry(tables_->functionLinks, makeFunction); });
    }
    HRESULT put_LinkedFunction(IMofaFunction* pFunction) override {
        return linkTo<CMofaFunction>(pFunction, tables_->functionLinks, model().functions.size());
    }

protected:
    void* findInterface(const GUID& iid) override { return iid == ownId ? this : nullptr; }

private:
    const Function& function() const { return model().functions[index_]; }
    const std::vector<Index>& locals() const { return tables_->lookup().locals[index_]; }
    const std::vector<Index>& callers() const { return tables_->lookup().callers[index_]; }
};

class CMofaVariable : public Entry<IMofaVariable> {
public:
    using Entry::Entry;

    HRESULT get_Idx(LONG* pnIdx) override { return returnValue(index_, pnIdx); }
    HRESULT get_Name(BSTR* pstrName) override { return returnName(variable().name, pstrName); }
    HRESULT get_Address(IMofaAddress** ppAddress) override {
        return returnObject(ppAddress, [&] { return makeAddress(tables_, variable().address); });
    }
    HRESULT get_DataType(IMofaDataType** ppDataType) override {
        return returnObject(ppDataType, [&] { return makeDataType(tables_, variable().type); });
    }
    HRESULT get_Flags(LONG* pnFlags) override { return returnValue(variable().flags, pnFlags); }
    HRESULT get_IsLocal(VARIANT_BOOL* pbLocal) override {
        return returnValue(variantBool(variable().scope != none && !variable().isStatic()), pbLocal);
    }
    HRESULT get_IsArgument(VARIANT_BOOL* pbArgument) override {
        return returnFlag(variable().flags, MOFA_VAR_ARGUMENT, pbArgument);
    }
    HRESULT get_IsByRef(VARIANT_BOOL* pbByRef) override {
        return returnFlag(variable().flags, MOFA_VAR_BYREF, pbByRef);
    }
    HRESULT get_OwnerFunction(IMofaFunction** ppFunction) override {
        return returnObject(ppFunction, [&] {
            Index scope = variable().scope;
            return makeFunction(tables_, scope == none ? none : model().scopes[scope].function);
        });
    }
    HRESULT get_OwnerScope(IMofaScope** ppScope) override {
        return returnObject(ppScope, [&] { return makeScope(tables_, variable().scope); });
    }

private:
    const Variable& variable() const { return model().variables[index_]; }
};

class CMofaRData : public Entry<IMofaRData> {
public:
    using Entry::Entry;

    HRESULT GetIdx(LONG* pnIdx) override { return returnValue(index_, pnIdx); }
    HRESULT GetSize(LONG* pnSize) override { return returnValue(item().size, pnSize); }
    HRESULT GetData(void* pvData, LONG nSize) override {
        return com::guard([&] {
            return returnBytes(model().bytesAt(MOFA_SECTION_RDATA, item().offset, item().size), pvData, nSize);
        });
    }
    HRESULT GetRefCount(LONG* pnCount) override { return returnValue(item().references.size(), pnCount); }
    HRESULT GetReference(LONG nIdx, IMofaReference** ppReference) override {
        return returnElement(nIdx, item().references.size(), ppReference,
                             [&] { return makeReference(item().references[size_t(nIdx)]); });
    }

private:
    const ReadOnlyItem& item() const { return model().readOnlyItems[index_]; }
};

class CMofaLineInfo : public Entry<IMofaLineInfo> {
public:
    using Entry::Entry;

    HRESULT get_Idx(LONG* pnIdx) override { return returnValue(index_, pnIdx); }
    HRESULT get_Address(LONG* pnAddress) override { return returnValue(line().address, pnAddress); }
    HRESULT get_FileName(BSTR* pstrFileName) override {
        return returnName(model().sourceFiles[line().file], pstrFileName);
    }
    HRESULT get_Line(LONG* pnLine) override { return returnValue(line().line, pnLine); }

private:
    const Line& line() const { return model().lines[index_]; }
};

namespace mofa {

Ref<IMofaReference> makeReference(const MOFA_REFERENCE_ENTRY& reference) {
    return com::make<CMofaReference>(reference);
}
Ref<IMofaAddress> makeAddress(const SharedTables& tables, Index index) {
    return makeEntry<CMofaAddress, IMofaAddress>(tables, index);
}
Ref<IMofaScope> makeScope(const SharedTables& tables, Index index) {
    return makeEntry<CMofaScope, IMofaScope>(tables, index);
}
Ref<IMofaFunction> makeFunction(const SharedTables& tables, Index index) {
    return makeEntry<CMofaFunction, IMofaFunction>(tables, index);
}
Ref<IMofaVariable> makeVariable(const SharedTables& tables, Index index) {
    return makeEntry<CMofaVariable, IMofaVariable>(tables, index);
}
Ref<IMofaRData> makeRData(const SharedTables& tables, Index index) {
    return makeEntry<CMofaRData, IMofaRData>(tables, index);
}
Ref<IMofaLineInfo> makeLineInfo(const SharedTables& tables, Index index) {
    return makeEntry<CMofaLineInfo, IMofaLineInfo>(tables, index);
}

}
