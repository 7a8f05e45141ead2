#pragma once
// The files that travel with a module, and the names of those that it includes and links.

#include "common/model/buffer.h"
#include "common/model/file_name_list.h"
#include "modra/parts/list.h"

namespace modra {

class KeptBuffer final : public Part<IKvBufferImpl> {
public:
    explicit KeptBuffer(Owner& owner) : Part(owner) {}
    std::vector<BYTE>& bytes() override { return bytes_; }

private:
    std::vector<BYTE> bytes_;
};

class KeptFileNames final : public Part<IKvFileNameListImpl> {
public:
    explicit KeptFileNames(Owner& owner) : Part(owner) {}
};

class CKvResFile final : public Part<IKvResFile> {
public:
    CKvResFile(Owner& owner, EKvResFile kind, Text name) : Part(owner), kind(kind), name(name), data(owner) {}

    const EKvResFile kind;
    const Text name;
    KeptBuffer data;

    HRESULT get_Kind(EKvResFile* result) override { return returnValue(kind, result); }
    HRESULT get_Name(BSTR* result) override { return returnText(name.view(), result); }
    HRESULT get_Data(IKvBuffer** result) override { return give(&data, result); }
};

class CKvFileMgr final : public Part<IKvFileMgr> {
public:
    explicit CKvFileMgr(Owner& owner) : Part(owner) {}

    List<IKvResFileList, CKvResFile> resources{owner()};
    List<IKvResFileList, CKvResFile> libraries{owner()};
    KeptFileNames includeNames{owner()};
    KeptFileNames libraryNames{owner()};

    CKvResFile& create(EKvResFile kind, TextView name);
    // The names only.
    void exportTo(CKvFileMgr& target) const;

    HRESULT Clear() override;
    HRESULT get_ResFileList(IKvResFileList** result) override;
    HRESULT get_LibFileList(IKvResFileList** result) override;
    HRESULT get_IncFileNameList(IKvFileNameList** result) override;
    HRESULT get_LibFileNameList(IKvFileNameList** result) override;
    HRESULT CreateResFile(EKvResFile kind, BSTR name, IKvResFile** result) override;
};

}
