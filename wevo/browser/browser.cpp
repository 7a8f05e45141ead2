#include "wevo/browser/browser.h"

#include "common/look/qt_text.h"
#include "wevo/browser/pages.h"
#include "wevo/browser/profiles.h"

#include <QChildEvent>
#include <QPainter>
#include <QWebEngineScript>
#include <QWebEngineSettings>
#include <QWebEngineView>

class CWevoBrowser::View : public QWebEngineView {
public:
    explicit View(CWevoBrowser& control) : control(&control) {}

    void filterInputWith(QObject* filter) {
        for (QWidget* child : findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
            if (filter_) child->removeEventFilter(filter_);
            if (filter && !child->isWindow()) child->installEventFilter(filter);
        }
        filter_ = filter;
    }

    CWevoBrowser* control; // null once it has gone

private:
    // Each page brings a widget of its own, which becomes the focus proxy.
    void childEvent(QChildEvent* event) override {
        const auto* child = qobject_cast<QWidget*>(event->child());
        if (event->added() && filter_ && child && !child->isWindow()) event->child()->installEventFilter(filter_);
        QWebEngineView::childEvent(event);
    }

    void contextMenuEvent(QContextMenuEvent* event) override {
        if (control && (!control->site_ || control->site_->hasContextMenu())) QWebEngineView::contextMenuEvent(event);
    }

    void paintEvent(QPaintEvent*) override {
        if (!control || !control->page_ || !control->page_->hasDied()) return;
        QPainter painter(this);
        painter.setPen(palette().placeholderText().color());
        painter.drawText(rect(), Qt::AlignCenter | Qt::TextWordWrap,
                         "This page has crashed. Close it and open it again.");
    }

    QPointer<QObject> filter_;
};

CWevoBrowser::CWevoBrowser() {
    startWebEngine();
    view_ = new View(*this);
    offerEvents({&events_});
}

// This may be inside an event of the view or of the page.
CWevoBrowser::~CWevoBrowser() {
    if (site_) site_->controlEnded();
    if (view_) {
        view_->control = nullptr;
        view_->filterInputWith(nullptr);
        view_->hide();
        view_->deleteLater();
    }
    if (page_) page_->discard();
    deleteAtTheEnd();
}

HRESULT CWevoBrowser::get_Window(QWidget** window) { return returnValue(view_.data(), window); }

HRESULT CWevoBrowser::SetInputFilter(QObject* filter) {
    if (view_) view_->filterInputWith(filter);
    return S_OK;
}

// Each form gets a new page, which starts even when the one before it hangs or waits in a call.
HRESULT CWevoBrowser::ShowHtml(BSTR html) {
    if (!view_) return com::fail(E_UNEXPECTED);
    return com::guard([&] {
        auto* form = new FormPage(toQt(bstrView(html)), site_ ? site_->external().get() : nullptr);
        show(form);
        form->show();
    });
}

HRESULT CWevoBrowser::Navigate(BSTR address) {
    if (!view_) return com::fail(E_UNEXPECTED);
    return com::guard([&] {
        const QUrl url(toQt(bstrView(address)));
        if (!WebPage::mayShow(url)) throw com::ComError(E_INVALIDARG);
        show(new WebPage);
        page_->load(url);
    });
}

void CWevoBrowser::show(Page* page) {
    const bool hadFocus = view_->hasFocus();
    page->settings()->setAttribute(QWebEngineSettings::ShowScrollBars,
                                   !site_ || !(site_->flags() & DOCHOSTUIFLAG_SCROLL_NO));
    QObject::connect(page, &Page::loadFinished, view_, [view = view_.data(), page] {
        const Ref<CWevoBrowser> control(view->control);
        if (control && control->page_ == page) control->events_.fire(_IWevoBrowserEvents::DocumentComplete, {});
    });
    QObject::connect(page, &Page::renderProcessTerminated, view_, qOverload<>(&QWidget::update));
    view_->setPage(page);
    if (hadFocus) view_->setFocus();
    if (Page* previous = std::exchange(page_, page)) previous->discard();
}

HRESULT CWevoBrowser::FetchChanges() {
    const Ref<IWevoBrowser> alive(this);
    return com::guard([&] { return !page_ || page_->fetchChanges() ? S_OK : S_FALSE; });
}

HRESULT CWevoBrowser::get_BaseAddress(BSTR* address) {
    if (!address) return com::fail(E_POINTER);
    *address = nullptr;
    const Ref<IWevoBrowser> alive(this);
    FetchChanges();
    return com::guard([&] {
        const std::optional<QString> base = page_ ? page_->baseAddress() : std::nullopt;
        return base ? returnText(base->toStdU16String(), address) : S_FALSE;
    });
}

HRESULT CWevoBrowser::get_Text(BSTR* text) {
    if (!text) return com::fail(E_POINTER);
    *text = nullptr;
    const Ref<IWevoBrowser> alive(this);
    return com::guard([&] {
        const std::optional<QString> shown = page_ ? page_->text() : QString();
        return shown ? returnText(shown->toStdU16String(), text) : S_FALSE;
    });
}

Ref<IHostSite> CWevoBrowser::exchangeSite(Ref<IHostSite> site) {
    if (site_ && page_) page_->cutOff();
    return std::exchange(site_, std::move(site));
}

void CWevoBrowser::evaluate(const QString& expression, QObject& receiver, std::function<void(const QVariant&)> take) {
    page_->runJavaScript(expression, QWebEngineScript::ApplicationWorld,
                         [receiver = QPointer(&receiver), take = std::move(take)](const QVariant& value) {
                             if (receiver) take(value);
                         });
}
