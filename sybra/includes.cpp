// A parser's include goes to the client's thread, which alone knows the files, and comes back as a module or a text.

#include "sybra/browser.h"
#include "sybra/file_reader.h"

#include <future>

namespace sybra {

HRESULT CKvBrowser::get_IncludeDirList(IKvFileNameList** result) {
    return returnObject<IKvFileNameList>(includeFolders.get(), result);
}

HRESULT CKvBrowser::Include(EKvLang, BSTR path, IKvModule** module, IKvBuffer** source) {
    return RequestInclude({}, path, module, source);
}

// A file that the browser doesn't know is read here, which spares the client's thread the disk. One that can't be read
// is empty. Without a place for a module the text is wanted.
HRESULT CKvBrowser::RequestInclude(TIncludeReq request, BSTR included, IKvModule** module, IKvBuffer** source) {
    if (!source) return com::fail(E_POINTER);
    return com::guard([&] {
        const std::string path = knownPath(included);
        request.wantsText = !module;
        TIncluded answer = ServeIncludeOnClientThread(request, path);
        if (answer.module) return returnObject(answer.module.get(), module);
        if (!answer.source) {
            answer.source = com::make<CKvBuffer>();
            com::make<CKvFileReader>(path)->Read(answer.source.get());
        }
        return returnObject(answer.source.get(), source);
    });
}

CKvBrowser::TIncluded CKvBrowser::ServeIncludeOnClientThread(TIncludeReq request, const std::string& path) {
    if (std::this_thread::get_id() == clientThread_) return ServeInclude(request, path);

    // Shared, because this thread goes on while the other one is still leaving the request.
    const auto answer = std::make_shared<std::promise<TIncluded>>();
    std::future<TIncluded> served = answer->get_future();
    PostReq([this, answer, request, &path] {
        TIncluded included;
        com::guard([&] { included = ServeInclude(request, path); });
        answer->set_value(std::move(included));
    });
    return served.get();
}

// No parse waits for another: a file whose module isn't up to date is given as text. So is one that doesn't stand
// alone, for with what its includer has before it, it may mean something else.
CKvBrowser::TIncluded CKvBrowser::ServeInclude(TIncludeReq request, const std::string& path) {
    if (request.job && request.job->isCancelled) return {.source = com::make<CKvBuffer>()};
    const auto known = byPath_.find(path);
    if (known == byPath_.end()) return {};

    const Ref<CKvBrowserFile> file = known->second;
    if (request.includer && request.includer->IsKnown()) request.includer->LinkTo(*file);
    if (!request.wantsText && file->module && file->standsAlone && !file->parses[EKvParse_Module].isDue())
        return {.module = file->module};
    if (file->parses[EKvParse_Module].placeInQueue) BeginParse(*file, EKvParse_Module);
    parseThreads_.hurry(file->parses[EKvParse_Module].job); // the next ones that include it then get its module
    return {.source = file->ReadIncluded()};
}

}
