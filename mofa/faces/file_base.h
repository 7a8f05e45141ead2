#pragma once
// Header values, raw sections and names of an object file: what the compilers write through MofaFileBase, and the part
// that MofaFile shares with it.

#include "common/container/file.h"
#include "mofa/faces/results.h"
#include "mofa/faces/section.h"
#include "mofa/model/storage.h"
#include "system/object.h"
#include "system/text.h"

template <class Face> class FileBase : public com::Object<Face, com::ErrorInfoFor<Face, IMofaFileBase>> {
public:
    HRESULT Clear() override {
        file_->clear();
        return S_OK;
    }

    HRESULT get_Flags(LONG* pnFlags) override { return returnValue(file_->flags, pnFlags); }
    HRESULT put_Flags(LONG nFlags) override { return store(nFlags, file_->flags); }
    HRESULT get_SrcFilePath(BSTR* pstrPath) override { return fetch(file_->sourcePath, pstrPath); }
    HRESULT put_SrcFilePath(BSTR strPath) override { return store(strPath, file_->sourcePath); }
    HRESULT get_ProjectName(BSTR* pstrName) override { return fetch(file_->projectName, pstrName); }
    HRESULT put_ProjectName(BSTR strName) override { return store(strName, file_->projectName); }
    HRESULT get_BuildId(BSTR* pstrBuildId) override { return fetch(file_->buildId, pstrBuildId); }
    HRESULT put_BuildId(BSTR strBuildId) override { return store(strBuildId, file_->buildId); }
    HRESULT get_FirmwareVer(BSTR* pstrVersion) override { return fetch(file_->firmwareVersion, pstrVersion); }
    HRESULT put_FirmwareVer(BSTR strVersion) override { return store(strVersion, file_->firmwareVersion); }
    HRESULT get_ConfigString(BSTR* pstrConfig) override { return fetch(file_->configuration, pstrConfig); }
    HRESULT put_ConfigString(BSTR strConfig) override { return store(strConfig, file_->configuration); }

    HRESULT get_PlatformAllocSize(LONG* pnSize) override { return returnValue(sizes().m_dwPlatformSize, pnSize); }
    HRESULT put_PlatformAllocSize(LONG nSize) override { return store(nSize, sizes().m_dwPlatformSize); }
    HRESULT get_GlobalAllocSize(LONG* pnSize) override { return returnValue(sizes().m_dwGlobalAllocSize, pnSize); }
    HRESULT put_GlobalAllocSize(LONG nSize) override { return store(nSize, sizes().m_dwGlobalAllocSize); }
    HRESULT get_LocalAllocSize(LONG* pnSize) override { return returnValue(sizes().m_dwLocalAllocSize, pnSize); }
    HRESULT put_LocalAllocSize(LONG nSize) override { return store(nSize, sizes().m_dwLocalAllocSize); }
    HRESULT get_StackSize(LONG* pnSize) override { return returnValue(sizes().m_dwStackSize, pnSize); }
    HRESULT put_StackSize(LONG nSize) override { return store(nSize, sizes().m_dwStackSize); }

    HRESULT get_Section(LONG nIdx, IUnknown** ppSection) override {
        return mofa::returnElement(nIdx, file_->sections.size(), ppSection,
                                   [&] { return com::make<CMofaSection>(file_, nIdx); });
    }

    HRESULT get_Symbol(LONG nId, BSTR* pstrSymbol) override {
        if (!pstrSymbol) return com::fail(E_POINTER);
        *pstrSymbol = nullptr;
        if (DWORD(nId) == MOFA_NONE) return S_FALSE;
        auto text = file_->symbol(DWORD(nId));
        return text ? returnText(*text, pstrSymbol) : com::fail(E_INVALIDARG);
    }
    HRESULT AddSymbol(BSTR strSymbol, LONG* pnId) override {
        if (!pnId) return com::fail(E_POINTER);
        return com::guard([&] {
            DWORD offset = file_->addSymbol(bstrUtf8(strSymbol));
            *pnId = LONG(offset);
            return offset == MOFA_NONE ? S_FALSE : S_OK;
        });
    }
    HRESULT DeleteAllSymbols() override {
        file_->clearSymbols();
        return S_OK;
    }

protected:
    std::shared_ptr<container::File> file_ = std::make_shared<container::File>();

private:
    using Text = std::optional<std::string>;

    MOFA_ALLOC_INFO& sizes() { return file_->allocation; }

    static HRESULT fetch(const Text& text, BSTR* result) {
        if (!result) return com::fail(E_POINTER);
        *result = nullptr;
        return text ? returnText(*text, result) : S_OK;
    }
    static HRESULT store(BSTR text, Text& target) {
        return com::guard([&] { target = text ? Text(text::narrow(text)) : std::nullopt; });
    }
    template <class Number> static HRESULT store(LONG number, Number&& target) {
        target = DWORD(number);
        return S_OK;
    }
};

class CMofaFileBase : public FileBase<IMofaFileBase> {
public:
    HRESULT Load(BSTR strName) override {
        return com::guard([&] { mofa::load(*file_, bstrUtf8(strName)); });
    }
    HRESULT Save(BSTR strName, MOFA_SAVE_OPTIONS Options) override {
        return com::guard([&] { mofa::save(*file_, bstrUtf8(strName), Options); });
    }
};
