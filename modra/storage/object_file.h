#pragma once
// An object file, program database or binary image in memory: the interfaces' view of a container::File.

#include "common/container/file.h"
#include "modra/module/alloc_info.h"
#include "system/object.h"

namespace modra {

class CKvObjFileHdr final : public Part<IKvObjFileHdr> {
public:
    CKvObjFileHdr(Owner& owner, container::File& file) : Part(owner), allocInfo(owner), file_(file) {}

    CKvAllocInfo allocInfo;

    HRESULT get_Flags(LONG* flags) override { return returnValue(file_.flags, flags); }
    HRESULT put_Flags(LONG flags) override { return file_.flags = DWORD(flags), S_OK; }
    HRESULT get_AllocInfo(IKvAllocInfo** info) override { return give(&allocInfo, info); }
    HRESULT get_ProjectName(BSTR* name) override;
    HRESULT put_ProjectName(BSTR name) override;
    HRESULT get_BuildId(BSTR* id) override;
    HRESULT put_BuildId(BSTR id) override;
    HRESULT get_FirmwareVersion(BSTR* version) override;
    HRESULT put_FirmwareVersion(BSTR version) override;

private:
    container::File& file_;
};

// Its texts are the client's own: neither Load nor Clear touches them.
class CKvObjFileExtra final : public Part<IKvObjFileExtra> {
public:
    explicit CKvObjFileExtra(Owner& owner) : Part(owner) {}

    std::optional<std::string> timestamp, sourcePath, configuration;

    HRESULT get_Timestamp(BSTR* time) override;
    HRESULT put_Timestamp(BSTR time) override;
    HRESULT get_SrcFilePath(BSTR* path) override;
    HRESULT put_SrcFilePath(BSTR path) override;
    HRESULT get_ConfigString(BSTR* text) override;
    HRESULT put_ConfigString(BSTR text) override;
};

class CKvObjFile final : public com::Object<IKvObjFile, com::ErrorInfoFor<IKvObjFile>>, private Owner {
public:
    CKvObjFile();

    container::File content;
    CKvObjFileHdr header{*this, content};

    HRESULT Clear() override;
    HRESULT Load(BSTR path) override;
    HRESULT Save(BSTR path, EKvObjFileSave kind) override;
    HRESULT get_Header(IKvObjFileHdr** result) override { return give(&header, result); }
    HRESULT get_Extra(IKvObjFileExtra** result) override { return give(&extra_, result); }
    HRESULT get_Section(ULONG_PTR index, IKvBuffer** result) override;
    HRESULT FindSymbol(ULONG_PTR symbol, BSTR* text) override;
    HRESULT GetSymbol(BSTR text, ULONG_PTR* symbol) override;

private:
    void clear();
    void load(const std::string& path);

    CKvObjFileExtra extra_{*this};
    IKvBuffer* sections_[MOFA_SECTION_COUNT_OBJ];
};
inline CKvObjFile* own(IKvObjFile* file) { return static_cast<CKvObjFile*>(file); }

}
