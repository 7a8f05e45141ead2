#pragma once
// The browser as one job's parser sees it: the settings as they were when the job began, and the way to ask for an
// include. It doesn't hold the real one, whose end is the client's to decide, and refuses what only the client may do.

#include "common/tools/included_text.h"
#include "sybra/settings.h"

#include <functional>

namespace sybra {

class JobBrowser final : public com::Object<IKvBrowserSettingsImpl, IKvIncludeMgr, IKvErrorSink> {
public:
    using IncludeFunction = std::function<HRESULT(BSTR path, IKvModule** module, IKvBuffer** source)>;

    JobBrowser(const IKvBrowserSettingsImpl& original, IncludeFunction include) : include_(std::move(include)) {
        settings = original.settings;
        for (const std::u16string_view folder : original.includeFolders->names())
            includeFolders->add(folder);
    }

    HRESULT get_IncludeDirList(IKvFileNameList** result) override {
        return returnObject<IKvFileNameList>(includeFolders.get(), result);
    }
    HRESULT Include(EKvLang, BSTR path, IKvModule** module, IKvBuffer** source) override {
        if (included_.isEndless()) return returnObject<IKvBuffer>(com::make<CKvBuffer>().get(), source);
        const HRESULT result = include_(path, module, source);
        ULONG_PTR size = 0;
        if (source && *source) (*source)->get_Size(&size);
        included_.add(size);
        return result;
    }

    // In the included texts too.
    HRESULT OnError(BSTR, IKvError*) override { return standsAlone = false, S_OK; }
    HRESULT OnMissingEndif(BSTR, LONG) override { return standsAlone = false, S_OK; }

    HRESULT Wait(LONG, VARIANT_BOOL*) override { return refuse(); }
    HRESULT get_WorkerWindow(ULONG_PTR*) override { return refuse(); }
    HRESULT Reset() override { return refuse(); }
    HRESULT get_SuperModule(IKvSuperModule**) override { return refuse(); }
    HRESULT AddFile(EKvLang, BSTR, LONG, IKvBrowserFile**) override { return refuse(); }
    HRESULT InvalidateAllFiles() override { return refuse(); }
    HRESULT AsyncCodeAssist(EKvLang, EKvCodeAssist, BSTR, LONG, LONG, VARIANT) override { return refuse(); }
    HRESULT CancelCodeAssist(EKvCodeAssist) override { return refuse(); }
    HRESULT CancelAllCodeAssist() override { return refuse(); }
    HRESULT GetQuickInfo(EKvLang, BSTR, LONG, LONG, IKvQuickInfo**) override { return refuse(); }
    HRESULT GetArgumentTip(EKvLang, BSTR, LONG, LONG, IKvArgumentTip**) override { return refuse(); }
    HRESULT GetAutoComplete(EKvLang, BSTR, LONG, LONG, IKvAutoComplete**) override { return refuse(); }
    HRESULT GetSnippet(EKvLang, BSTR, LONG, LONG, IKvSnippet**) override { return refuse(); }

    bool standsAlone = true; // for the client's thread once the parse is complete

private:
    static HRESULT refuse() { return com::fail(E_UNEXPECTED); }

    const IncludeFunction include_;
    IncludedText included_; // behind its end all files are empty
};

}
