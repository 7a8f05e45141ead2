// New modules reach the super-module one by one, in their order. It is updated once, behind the last of a round.

#include "common/model/lists.h"
#include "sybra/browser.h"

#include <algorithm>

namespace sybra {

HRESULT CKvBrowser::get_SuperModule(IKvSuperModule** result) {
    const auto alive = KeepAlive();
    const HRESULT waited = Wait(-1, nullptr);
    return FAILED(waited) ? waited : returnObject(superModule_.get(), result);
}

HRESULT CKvBrowser::put_ExcludedFileList(IKvFileNameList* paths) {
    return com::guard([&] {
        const auto known = com::make<CKvFileNameList>();
        for (const std::string& path : itemsOf(paths))
            known->add(text::widen(knownPath(Bstr(path))));
        return superModule_.as<IKvExcludedFiles>()->put_ExcludedFileList(known.get());
    });
}

void CKvBrowser::QueueModuleSwap(Ref<IKvModule> old, Ref<IKvModule> fresh) {
    if (!old && !fresh) return;
    auto swap = [this, old = std::move(old), fresh = std::move(fresh)] {
        if (old) superModule_->RemoveModule(old.get());
        if (fresh) superModule_->AddModule(fresh.get());
    };
    QueueLinkReq(std::move(swap), false);
    owesParseComplete_ = true;
}

void CKvBrowser::QueueUpdateRequest() {
    QueueLinkReq([this] { superModule_->Update(); }, true);
}

void CKvBrowser::QueueLinkReq(std::function<void()> change, bool isUpdate) {
    linkThread_.run([this, change = std::move(change), isUpdate] {
        change();
        PostReq([this, isUpdate] { OnLinked(isUpdate); });
    });
    ++pendingLinks_;
}

void CKvBrowser::OnLinked(bool wasUpdate) {
    --pendingLinks_;
    if (!wasUpdate || HasModuleWork()) return UpdateWhenAllIsParsed();
    owesParseComplete_ = false;
    Fire(_IKvBrowserEvents::OnParseComplete);
}

// A round also ends when the parse that it waited for will never come: the file was removed, or has no parser.
void CKvBrowser::UpdateWhenAllIsParsed() {
    if (owesParseComplete_ && !HasModuleWork()) QueueUpdateRequest();
}

bool CKvBrowser::HasModuleWork() const {
    return pendingLinks_ != 0 || !queues_[EKvParse_Module].empty() || std::ranges::any_of(jobs_, [](const auto& job) {
               return job->kind == EKvParse_Module && !job->isCancelled;
           });
}

}
