#pragma once
// Gives the BASIC parser the files that a BASIC header includes, and learns from it what is wrong in any of them.

#include "cevo/errors.h"
#include "common/model/buffer.h"
#include "common/model/file_name_list.h"
#include "common/tools/included_text.h"
#include "interfaces/sybra.h"
#include "system/files.h"

namespace cevo {

class CKvIncludeMgr final : public com::Object<IKvIncludeMgr, IKvErrorSink> {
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
        return com::guard([&] {
            const auto text = com::make<CKvBuffer>(files::read(bstrUtf8(path)));
            included_.add(text->bytes().size());
            if (included_.isEndless()) throw com::ComError(E_FAIL, text::widen(IncludedText::complaint));
            return returnObject<IKvBuffer>(text.get(), source);
        });
    }

    HRESULT OnError(BSTR path, IKvError* error) override {
        return com::guard([&] {
            if (!firstError) firstError = {bstrUtf8(path), error};
        });
    }

    HRESULT OnMissingEndif(BSTR path, LONG line) override {
        return com::guard([&] { WarnOfMissingEndif({bstrUtf8(path), line}); });
    }

    struct TErrorInFile {
        std::string path;
        Ref<IKvError> error;
    };
    std::optional<TErrorInFile> firstError;

private:
    IncludedText included_;
    const Ref<CKvFileNameList> directories_ = com::make<CKvFileNameList>();
};

}
