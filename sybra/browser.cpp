// The browser's life, its requests and events, and the table of its files.

#include "sybra/browser.h"

#include "common/model/methods.h"
#include "system/files.h"
#include "system/path.h"

namespace sybra {

std::string knownPath(BSTR path) { return files::resolve(path::full(text::narrow(terminatedText(path)))); }

CKvBrowser::CKvBrowser() : superModule_(com::create<IKvSuperModule>(CLSID_KvSuperModule)) {
    settings.findFactories();
    offerEvents({&sinks_});
}

CKvBrowser::~CKvBrowser() {
    isBeingDestroyed_ = true;
    Reset();
    loop_.forget(this);
}

HRESULT CKvBrowser::Reset() {
    const auto alive = KeepAlive();
    return com::guard([&] {
        for (const Ref<CKvBrowserFile>& file : files_)
            CancelFileJobs(*file);
        CancelAllCodeAssist();
        WaitIdle();

        includeFolders->Clear();
        byPath_.clear();
        for (const Ref<CKvBrowserFile>& file : std::exchange(files_, {}))
            ForgetFile(*file);
        timer_.stop();
        superModule_->Clear();
        owesParseComplete_ = false;
        settings.platformModule = nullptr;
    });
}

void CKvBrowser::PostReq(std::function<void()> request) {
    loop_.post(this, [this, request = std::move(request)] { Serve(request); });
}

// A failure ends this piece of work, and doesn't reach the client's loop.
void CKvBrowser::Serve(const std::function<void()>& request) {
    const auto alive = KeepAlive();
    com::guard(request);
}

void CKvBrowser::Fire(DISPID event, std::initializer_list<Variant> arguments) {
    if (!isBeingDestroyed_) sinks_.fire(event, arguments);
}

HRESULT CKvBrowser::AddFile(EKvLang language, BSTR path, LONG flags, IKvBrowserFile** result) {
    CKvBrowserFile* file = nullptr;
    com::guard([&] { file = &AddFileObject(language, knownPath(path), flags); });
    if (result) returnObject<IKvBrowserFile>(file, result);
    return S_OK;
}

CKvBrowserFile& CKvBrowser::AddFileObject(EKvLang language, const std::string& path, LONG flags) {
    if (const auto known = byPath_.find(path); known != byPath_.end()) return *known->second;

    CKvBrowserFile& file = *files_.emplace_back(com::make<CKvBrowserFile>(*this, language, path, flags));
    byPath_.emplace(file.path, &file);
    InvalidateFile(file, 0);
    return file;
}

HRESULT CKvBrowser::InvalidateAllFiles() {
    return com::guard([&] {
        for (const Ref<CKvBrowserFile>& file : files_)
            if (!(file->flags & EKvBrowserFileFlag_NoInvalidate)) InvalidateFile(*file, 0);
    });
}

// Those who include it follow, directly or not. Each link is used up, so that files which include each other are no
// trap.
void CKvBrowser::InvalidateFile(CKvBrowserFile& changed, LONG startLine) {
    std::vector<CKvBrowserFile*> waiting{&changed};
    for (LONG line = startLine; !waiting.empty(); line = 0) {
        CKvBrowserFile& file = *waiting.back();
        waiting.pop_back();

        CancelFileJobs(file);
        QueueFile(file);
        if (file.module) file.module->ClearReparsePoints(line);
        file.DropIncludes();
        const std::vector<CKvBrowserFile*> includers = file.TakeIncluders();
        waiting.insert(waiting.end(), includers.rbegin(), includers.rend());
    }
}

void CKvBrowser::RemoveFile(CKvBrowserFile& removed) {
    const auto alive = KeepAlive();
    const Ref<CKvBrowserFile> file(&removed);
    CancelFileJobs(*file);
    WaitIdle();
    if (!file->IsKnown()) return; // a handler was quicker

    byPath_.erase(file->path);
    std::erase(files_, file);
    ForgetFile(*file);
    QueueModuleSwap(file->module, nullptr);
    UpdateWhenAllIsParsed();
}

// A handler may have queued the file again while the browser waited for its jobs.
void CKvBrowser::ForgetFile(CKvBrowserFile& file) {
    CancelFileJobs(file);
    file.Leave();
}

}
