#pragma once
// What the make utility needs to know of an object file, read without loading the file.

#include "mofa/faces/elements.h"

class CMofaFileInfo : public mofa::Element<IMofaFileInfo> {
public:
    HRESULT Load(BSTR strName) override;
    HRESULT get_Flags(LONG* pnFlags) override;
    HRESULT get_ProjectName(BSTR* pstrName) override;
    HRESULT get_BuildId(BSTR* pstrBuildId) override;
    HRESULT get_FirmwareVer(BSTR* pstrVersion) override;
    HRESULT get_PlatformAllocSize(LONG* pnSize) override;
    HRESULT get_GlobalAllocSize(LONG* pnSize) override;
    HRESULT get_LocalAllocSize(LONG* pnSize) override;
    HRESULT get_StackSize(LONG* pnSize) override;
    HRESULT get_ResFileList(BSTR* pstrNames) override;
    HRESULT get_IncNameCount(LONG* pnCount) override;
    HRESULT get_IncName(LONG nIdx, BSTR* pstrName) override;
    HRESULT get_SrcFilePath(BSTR* pstrPath) override;
    HRESULT get_ConfigString(BSTR* pstrConfig) override;

private:
    DWORD flags_ = 0;
    MOFA_ALLOC_INFO allocation_{};
    std::string projectName_, buildId_, firmwareVersion_, resourceFiles_, sourcePath_, configuration_;
    std::vector<std::string> includeNames_;
};
