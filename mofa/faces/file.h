#pragma once
// An object file, program database or binary image with all its tables: what the linker driver and the listings use.

#include "mofa/faces/elements.h"
#include "mofa/faces/file_base.h"
#include "mofa/linking/linker.h"

class CMofaFile : public FileBase<IMofaFile> {
public:
    static constexpr GUID ownId{"{77BF836F-099E-4D19-801D-D12CDCFE8A2B}"};

    HRESULT Load(BSTR strName) override;
    HRESULT Save(BSTR strName, MOFA_SAVE_OPTIONS Options) override;
    HRESULT Clear() override; // the tables stay

    HRESULT LinkObjFile(IMofaFile* pFile) override;
    HRESULT LinkResourceFile(BSTR strName) override;
    HRESULT LinkLibFile(BSTR strName) override;
    HRESULT RelocateAndFixup() override;

    HRESULT get_AddressCount(LONG* pnCount) override;
    HRESULT get_Address(LONG nIdx, IMofaAddress** ppAddress) override;
    HRESULT FindCodeAddress(LONG nCodeAddress, IMofaAddress** ppAddress) override;
    HRESULT get_ScopeCount(LONG* pnCount) override;
    HRESULT get_Scope(LONG nIdx, IMofaScope** ppScope) override;
    HRESULT FindScopeByCodeAddress(LONG lCodeAddress, IMofaScope** ppScope) override;
    HRESULT get_FunctionCount(LONG* pnCount) override;
    HRESULT get_Function(LONG nIdx, IMofaFunction** ppFunction) override;
    HRESULT FindFunctionByName(BSTR strName, IMofaFunction** ppFunction) override;
    HRESULT FindFunctionByCodeAddress(LONG lCodeAddress, IMofaFunction** ppFunction) override;
    HRESULT get_ObjectCount(LONG* pnCount) override;
    HRESULT get_Object(LONG nIdx, IMofaObject** ppObject) override;
    HRESULT FindObjectByName(BSTR strName, IMofaObject** ppObject) override;
    HRESULT get_SyscallCount(LONG* pnCount) override;
    HRESULT get_Syscall(LONG nIdx, IMofaSyscall** ppSyscall) override;
    HRESULT FindSyscallByNumber(LONG nSyscallIdx, IMofaSyscall** ppSyscall) override;
    HRESULT FindSyscallByName(BSTR strName, IMofaSyscall** ppSyscall) override;
    HRESULT get_VariableCount(LONG* pnCount) override;
    HRESULT get_Variable(LONG nIdx, IMofaVariable** ppVariable) override;
    HRESULT FindVariableByName(LONG lCodeAddress, BSTR strName, IMofaVariable** ppVariable) override;
    HRESULT FindVariableByAddress(LONG lCodeAddress, LONG nAddress, IMofaVariable** ppVariable) override;
    HRESULT get_TypeCount(LONG* pnCount) override;
    HRESULT get_Type(LONG nIdx, IMofaTypeDesc** ppTypeDesc) override;
    HRESULT FindTypeByName(BSTR strName, IMofaTypeDesc** ppTypeDesc) override;
    HRESULT get_RDataCount(LONG* pnCount) override;
    HRESULT get_RData(LONG nIdx, IUnknown** ppRData) override;
    HRESULT get_LineInfoCount(LONG* pnCount) override;
    HRESULT get_LineInfo(LONG nIdx, IMofaLineInfo** ppLineInfo) override;
    HRESULT FindLineInfoByAddress(LONG nAddress, IMofaLineInfo** ppLineInfo) override;
    HRESULT FindLineInfoByLine(BSTR strFileName, LONG nLine, IMofaLineInfo** ppLineInfo) override;
    HRESULT get_ResourceFileCount(LONG* pnCount) override;
    HRESULT get_ResourceFile(LONG nIdx, IUnknown** ppFile) override;
    HRESULT get_IncNameCount(LONG* pnCount) override;
    HRESULT get_IncName(LONG nIdx, BSTR* pstrName) override;
    HRESULT get_LibNameCount(LONG* pnCount) override;
    HRESULT get_LibName(LONG nIdx, BSTR* pstrName) override;
    HRESULT get_LibFileCount(LONG* pnCount) override;
    HRESULT get_LibFile(LONG nIdx, IUnknown** ppFile) override;

    HRESULT Disassemble(LONG nCodeAddress, LONG* pnInstructionSize, LONG* pnOpCode, LONG* pnOperand, BSTR* pstrOpCode,
                        BSTR* pstrOperand, BSTR* pstrCodeBytes) override;
    HRESULT get_DasmSection(LONG* pnSection) override;
    HRESULT put_DasmSection(LONG nSection) override;

protected:
    void* findInterface(const GUID& iid) override { return iid == ownId ? this : nullptr; }

private:
    const mofa::Model& model() const { return tables_->model; }
    const mofa::Lookup& lookup() const { return tables_->lookup(); }
    void relocate();
    void link(CMofaFile& object);
    void linkFile(const std::string& path, std::vector<mofa::LinkedFile>& list);

    mofa::SharedTables tables_ = std::make_shared<mofa::Tables>(mofa::Model(file_));
    std::unique_ptr<mofa::Linker> linker_; // while objects are being linked into this file
    LONG dasmSection_ = MOFA_SECTION_CODE;
};
