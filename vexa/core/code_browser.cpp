#include "vexa/core/code_browser.h"

#include "system/properties.h"

#include <stdexcept>

namespace vexa {

void CodeBrowser::create() {
    try {
        browser_ = com::create<IKvBrowser>(CLSID_KvBrowser);
        events_ = {browser_.get(), _IKvBrowserEvents::iid,
                   [this](DISPID event, const com::Arguments& arguments) { handle(event, arguments); }};
    } catch (const com::ComError&) {
        throw std::runtime_error("Unable to create Browser object");
    }
}

void CodeBrowser::exchange(CSettingsHelper& preferences) {
    LONG delay = com::get(*browser_, &IKvBrowser::get_ParseDelay, EKvParse_Module);
    auto threads = uint32_t(com::get(*browser_, &IKvBrowser::get_MaxThreadCount));
    preferences("ParseDelay", delay, 0, 60000);
    preferences("MaxParseThreadCount", threads, 1, 1000);
    if (!preferences.isLoading()) return;
    browser_->put_ParseDelay(EKvParse_Module, delay);
    browser_->put_MaxThreadCount(threads);
}

void CodeBrowser::handle(DISPID event, const com::Arguments& arguments) {
    const Ref<IUnknown> subject = arguments.count() ? arguments.object(0) : nullptr;
    switch (event) {
    case _IKvBrowserEvents::OnParseComplete: return parseComplete();
    case _IKvBrowserEvents::OnParseModuleComplete: return moduleParsed(*subject.as<IKvBrowserFile>());
    case _IKvBrowserEvents::OnParseDelimitersComplete: return delimitersParsed(*subject.as<IKvBrowserFile>());
    case _IKvBrowserEvents::OnQuickInfo: return quickInfo(subject.as<IKvQuickInfo>().get(), arguments[1]);
    case _IKvBrowserEvents::OnArgumentTip: return argumentTip(subject.as<IKvArgumentTip>().get(), arguments[1]);
    case _IKvBrowserEvents::OnAutoComplete: return autoComplete(subject.as<IKvAutoComplete>().get(), arguments[1]);
    }
}

}
