#pragma once
// Gives the BASIC parser the files that a BASIC header includes.

#include "common/model/buffer.h"
#include "common/model/file_name_list.h"
#include "interfaces/sybra.h"
#include "system/files.h"

namespace cevo {

class CKvIncludeMgr final : public com::Object<IKvIncludeMgr> {
public:
    explicit CKvIncludeMgr(const std::vector<std::string>& directories) {
        for (const std::string& directory : directories)
            directories_->add(text::widen(directory));
    }

    HRESULT get_IncludeDirList(IKvFileNameList** list) override {
        return returnObject<IKvFileNameList>(directories_.get(), list);
    }

    // Always the text, never a module. The parser has done the searching.
    HRESULT Include(EKvLang, BSTR path, IKvModule** module, IKvBuffer** source) override {
        if (module) *module = nullptr;
        if (source) *source = nullptr;
        return com::guard(
            [&] { return returnObject<IKvBuffer>(com::make<CKvBuffer>(files::read(bstrUtf8(path))).get(), source); });
    }

private:
    const Ref<CKvFileNameList> directories_ = com::make<CKvFileNameList>();
};

}
