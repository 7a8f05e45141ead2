// What a loaded or linked file can be asked: its entries by position, name and address, and its instructions.

#include "mofa/faces/file.h"
#include "mofa/model/disassembler.h"

using namespace mofa;

namespace {

template <class Face, class Made>
HRESULT returnEntry(const SharedTables& tables, LONG index, size_t count, Face** result,
                    Ref<Made> (*make)(const SharedTables&, Index)) {
    return returnElement(index, count, result, [&] { return make(tables, Index(index)); });
}

// The entry whose position `find` returns.
template <class Face, class Find>
HRESULT returnFound(const SharedTables& tables, Face** result, Ref<Face> (*make)(const SharedTables&, Index),
                    Find&& find) {
    return returnObject(result, [&] { return make(tables, find()); });
}

HRESULT returnFile(const SharedTables& tables, const std::vector<LinkedFile>& files, LONG index, IUnknown** result) {
    return returnElement(index, files.size(), result,
                         [&] { return makeLinkedFile(tables, files[size_t(index)], Index(index)); });
}

}

HRESULT CMofaFile::get_AddressCount(LONG* pnCount) { return returnValue(model().addresses.size(), pnCount); }
HRESULT CMofaFile::get_Address(LONG nIdx, IMofaAddress** ppAddress) {
    return returnEntry(tables_, nIdx, model().addresses.size(), ppAddress, makeAddress);
}
HRESULT CMofaFile::FindCodeAddress(LONG nCodeAddress, IMofaAddress** ppAddress) {
    return returnFound(tables_, ppAddress, makeAddress,
                       [&] { return Lookup::find(lookup().codeAddresses, nCodeAddress); });
}

HRESULT CMofaFile::get_ScopeCount(LONG* pnCount) { return returnValue(model().scopes.size(), pnCount); }
HRESULT CMofaFile::get_Scope(LONG nIdx, IMofaScope** ppScope) {
    return returnEntry(tables_, nIdx, model().scopes.size(), ppScope, makeScope);
}
HRESULT CMofaFile::FindScopeByCodeAddress(LONG lCodeAddress, IMofaScope** ppScope) {
    return returnFound(tables_, ppScope, makeScope, [&] { return lookup().scopeAt(lCodeAddress); });
}

HRESULT CMofaFile::get_FunctionCount(LONG* pnCount) { return returnValue(model().functions.size(), pnCount); }
HRESULT CMofaFile::get_Function(LONG nIdx, IMofaFunction** ppFunction) {
    return returnEntry(tables_, nIdx, model().functions.size(), ppFunction, makeFunction);
}
HRESULT CMofaFile::FindFunctionByName(BSTR strName, IMofaFunction** ppFunction) {
    return returnFound(tables_, ppFunction, makeFunction, [&] { return find(lookup().functions, bstrUtf8(strName)); });
}
HRESULT CMofaFile::FindFunctionByCodeAddress(LONG lCodeAddress, IMofaFunction** ppFunction) {
    return returnFound(tables_, ppFunction, makeFunction,
                       [&] { return Lookup::find(lookup().functionEntries, lCodeAddress); });
}

HRESULT CMofaFile::get_ObjectCount(LONG* pnCount) { return returnValue(model().objects.size(), pnCount); }
HRESULT CMofaFile::get_Object(LONG nIdx, IMofaObject** ppObject) {
    return returnEntry(tables_, nIdx, model().objects.size(), ppObject, makeObject);
}
HRESULT CMofaFile::FindObjectByName(BSTR strName, IMofaObject** ppObject) {
    return returnFound(tables_, ppObject, makeObject, [&] { return find(lookup().objects, bstrUtf8(strName)); });
}

HRESULT CMofaFile::get_SyscallCount(LONG* pnCount) { return returnValue(model().syscalls.size(), pnCount); }
HRESULT CMofaFile::get_Syscall(LONG nIdx, IMofaSyscall** ppSyscall) {
    return returnEntry(tables_, nIdx, model().syscalls.size(), ppSyscall, makeSyscall);
}
HRESULT CMofaFile::FindSyscallByNumber(LONG nSyscallIdx, IMofaSyscall** ppSyscall) {
    return returnFound(tables_, ppSyscall, makeSyscall,
                       [&] { return Lookup::find(lookup().syscallNumbers, nSyscallIdx); });
}
HRESULT CMofaFile::FindSyscallByName(BSTR strName, IMofaSyscall** ppSyscall) {
    return returnFound(tables_, ppSyscall, makeSyscall, [&] { return find(lookup().syscalls, bstrUtf8(strName)); });
}

HRESULT CMofaFile::get_VariableCount(LONG* pnCount) { return returnValue(model().variables.size(), pnCount); }
HRESULT CMofaFile::get_Variable(LONG nIdx, IMofaVariable** ppVariable) {
    return returnEntry(tables_, nIdx, model().variables.size(), ppVariable, makeVariable);
}
HRESULT CMofaFile::FindVariableByName(LONG lCodeAddress, BSTR strName, IMofaVariable** ppVariable) {
    return returnFound(tables_, ppVariable, makeVariable,
                       [&] { return lookup().variableByName(lCodeAddress, bstrUtf8(strName)); });
}
HRESULT CMofaFile::FindVariableByAddress(LONG lCodeAddress, LONG nAddress, IMofaVariable** ppVariable) {
    return returnFound(tables_, ppVariable, makeVariable,
                       [&] { return lookup().variableByAddress(lCodeAddress, nAddress); });
}

HRESULT CMofaFile::get_TypeCount(LONG* pnCount) { return returnValue(model().types.size(), pnCount); }
HRESULT CMofaFile::get_Type(LONG nIdx, IMofaTypeDesc** ppTypeDesc) {
    return returnEntry(tables_, nIdx, model().types.size(), ppTypeDesc, makeTypeDesc);
}
HRESULT CMofaFile::FindTypeByName(BSTR strName, IMofaTypeDesc** ppTypeDesc) {
    return returnFound(tables_, ppTypeDesc, makeTypeDesc, [&] { return find(lookup().types, bstrUtf8(strName)); });
}

HRESULT CMofaFile::get_RDataCount(LONG* pnCount) { return returnValue(model().readOnlyItems.size(), pnCount); }
HRESULT CMofaFile::get_RData(LONG nIdx, IUnknown** ppRData) {
    return returnEntry(tables_, nIdx, model().readOnlyItems.size(), ppRData, makeRData);
}

HRESULT CMofaFile::get_LineInfoCount(LONG* pnCount) { return returnValue(model().lines.size(), pnCount); }
HRESULT CMofaFile::get_LineInfo(LONG nIdx, IMofaLineInfo** ppLineInfo) {
    return returnEntry(tables_, nIdx, model().lines.size(), ppLineInfo, makeLineInfo);
}
HRESULT CMofaFile::FindLineInfoByAddress(LONG nAddress, IMofaLineInfo** ppLineInfo) {
    return returnFound(tables_, ppLineInfo, makeLineInfo, [&] { return lookup().lineAt(nAddress); });
}
HRESULT CMofaFile::FindLineInfoByLine(BSTR strFileName, LONG nLine, IMofaLineInfo** ppLineInfo) {
    return returnFound(tables_, ppLineInfo, makeLineInfo,
                       [&] { return lookup().lineFrom(bstrUtf8(strFileName), nLine); });
}

HRESULT CMofaFile::get_ResourceFileCount(LONG* pnCount) { return returnValue(model().resourceFiles.size(), pnCount); }
HRESULT CMofaFile::get_ResourceFile(LONG nIdx, IUnknown** ppFile) {
    return returnFile(tables_, model().resourceFiles, nIdx, ppFile);
}
HRESULT CMofaFile::get_LibFileCount(LONG* pnCount) { return returnValue(model().libraryFiles.size(), pnCount); }
HRESULT CMofaFile::get_LibFile(LONG nIdx, IUnknown** ppFile) {
    return returnFile(tables_, model().libraryFiles, nIdx, ppFile);
}
HRESULT CMofaFile::get_IncNameCount(LONG* pnCount) { return returnValue(model().includeNames.size(), pnCount); }
HRESULT CMofaFile::get_IncName(LONG nIdx, BSTR* pstrName) { return returnNameAt(model().includeNames, nIdx, pstrName); }
HRESULT CMofaFile::get_LibNameCount(LONG* pnCount) { return returnValue(model().libraryNames.size(), pnCount); }
HRESULT CMofaFile::get_LibName(LONG nIdx, BSTR* pstrName) { return returnNameAt(model().libraryNames, nIdx, pstrName); }

HRESULT CMofaFile::Disassemble(LONG nCodeAddress, LONG* pnInstructionSize, LONG* pnOpCode, LONG* pnOperand,
                               BSTR* pstrOpCode, BSTR* pstrOperand, BSTR* pstrCodeBytes) {
    return com::guard([&] {
        const std::vector<uint8_t>& section = file_->sections[size_t(dasmSection_)].bytes;
        auto instruction = instructionAt(model(), section, DWORD(nCodeAddress));
        if (!instruction) return S_FALSE;
        Bstr opcode(pcode::mnemonic(instruction->opcode)), operand, codeBytes;
        if (pstrOperand) {
            std::string text = operandText(model(), lookup(), *instruction, nCodeAddress);
            if (!text.empty()) operand = text;
        }
        if (pstrCodeBytes) {
            std::string text;
            for (unsigned i = 0; i < instruction->size; ++i)
                text += text::format("%02x ", section[size_t(nCodeAddress) + i]);
            codeBytes = text;
        }

        if (pnInstructionSize) *pnInstructionSize = instruction->size;
        if (pnOpCode) *pnOpCode = instruction->opcode;
        if (pnOperand) *pnOperand = LONG(instruction->operand);
        if (pstrOpCode) *pstrOpCode = opcode.detach();
        if (pstrOperand) *pstrOperand = operand.detach();
        if (pstrCodeBytes) *pstrCodeBytes = codeBytes.detach();
        return S_OK;
    });
}

HRESULT CMofaFile::get_DasmSection(LONG* pnSection) { return returnValue(dasmSection_, pnSection); }
HRESULT CMofaFile::put_DasmSection(LONG nSection) {
    if (nSection < 0 || nSection >= MOFA_SECTION_COUNT_OBJ) return com::fail(E_INVALIDARG);
    dasmSection_ = nSection;
    return S_OK;
}
