#pragma once
// The browser control in a document's tab. Keys and clicks reach the page only while its file may be changed.

#include "interfaces/plix.h"
#include "interfaces/wevo.h"

#include <QWidget>
#include <set>

namespace vexa {

class CXTextView : public QWidget {
public:
    explicit CXTextView(IPlixItem& item); // throws a ComError when there is no HTML UI library
    ~CXTextView() override;

    IWevoBrowser& browser() const { return *browser_; }
    HRESULT ShowHtml(const Bstr& html, IDispatch* external); // does not wait for the page
    bool fetchChanges();                                     // false when the page hangs or has died
    bool takeNewInput() {
        return std::exchange(hasNewInput_, false);
    } // whether the page has got any since the last time

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    bool isForeignRelease(int key);
    bool isKeptFromPage(QObject* receiver, QEvent* event);

    const Ref<IPlixItem> item_;
    bool hasNewInput_ = false;
    std::set<int> pressed_;         // the keys that the page has seen go down, but not up
    bool hasPageLastPress_ = false; // and not a command or another window
    const Ref<IWevoClientSite> site_ = com::create<IWevoClientSite>(CLSID_WevoClientSite);
    const Ref<IWevoBrowser> browser_ = com::create<IWevoBrowser>(CLSID_WevoBrowser);
};

}
