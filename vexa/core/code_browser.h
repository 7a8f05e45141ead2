#pragma once
// The code browser with its events. They also come from inside calls to it.

#include "interfaces/sybra.h"
#include "system/events.h"
#include "vexa/core/notification.h"
#include "vexa/core/settings_helper.h"

namespace vexa {

class CodeBrowser {
public:
    void create();                               // throws the message with which start-up ends
    void exchange(CSettingsHelper& preferences); // what advanced mode lets the user set

    IKvBrowser* operator->() const { return browser_.get(); }
    IKvBrowser& operator*() const { return *browser_; }

    Notification<> parseComplete; // all files are parsed and linked
    Notification<IKvBrowserFile&> moduleParsed, delimitersParsed;
    // With the result or null, and the context of the request.
    Notification<IKvQuickInfo*, const VARIANT&> quickInfo;
    Notification<IKvArgumentTip*, const VARIANT&> argumentTip;
    Notification<IKvAutoComplete*, const VARIANT&> autoComplete;

private:
    void handle(DISPID event, const com::Arguments& arguments);

    Ref<IKvBrowser> browser_;
    com::Subscription events_;
};

}
