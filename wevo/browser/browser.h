#pragma once
// The browser control: a widget that shows a form or web pages.

#include "system/events.h"
#include "wevo/browser/client_site.h"

#include <QPointer>
#include <QVariant>

class Page;

class CWevoBrowser : public com::WithoutTypeInfo<com::Object<IWevoBrowser, IHostedControl, com::ConnectionPoints>> {
public:
    CWevoBrowser();
    ~CWevoBrowser();

    HRESULT Invoke(DISPID, const GUID&, LCID, WORD, DISPPARAMS*, VARIANT*, EXCEPINFO*, UINT*) override {
        return com::fail(DISP_E_MEMBERNOTFOUND);
    }
    HRESULT get_Window(QWidget** window) override;
    HRESULT SetInputFilter(QObject* filter) override;
    HRESULT ShowHtml(BSTR html) override;
    HRESULT Navigate(BSTR address) override;
    HRESULT FetchChanges() override;
    HRESULT get_BaseAddress(BSTR* address) override;
    HRESULT get_Text(BSTR* text) override;

    Ref<IHostSite> exchangeSite(Ref<IHostSite> site) override;

    // The value of an expression in the page, some time later, unless the receiver has gone by then.
    void evaluate(const QString& expression, QObject& receiver, std::function<void(const QVariant&)> take);

private:
    class View;

    void show(Page* page);

    QPointer<View> view_;
    Page* page_ = nullptr;
    Ref<IHostSite> site_;
    com::SinkList events_{_IWevoBrowserEvents::iid};
};
