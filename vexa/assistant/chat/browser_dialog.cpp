#include "vexa/assistant/chat/browser_dialog.h"

#include "common/look/link.h"
#include "common/look/opening.h"
#include "common/look/qt_text.h"
#include "interfaces/wevo.h"
#include "system/properties.h"
#include "vexa/assistant/answers/web_search.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

#include <QBoxLayout>
#include <QClipboard>
#include <QDialog>
#include <QGuiApplication>
#include <QScreen>
#include <QTimer>

namespace vexa {
namespace {

bool isWebAddress(const QUrl& address) { return address.scheme() == "http" || address.scheme() == "https"; }

Ref<IWevoBrowser> createBrowser() {
    try {
        return com::create<IWevoBrowser>(CLSID_WevoBrowser);
    } catch (const com::ComError&) {
        return nullptr; // the links still work
    }
}

class CChatBrowserDialog : public QDialog {
public:
    CChatBrowserDialog(const QString& title, const QString& address, PageKind kind)
        : QDialog(&app().frame()), address_(address) {
        setWindowTitle(title);
        auto* links = new QHBoxLayout;
        links->setContentsMargins(13, 5, 13, 13);
        links->setSpacing(13);
        links->addStretch();
        if (kind == PageKind::codeSample) links->addWidget(newLink("Copy and close", &CChatBrowserDialog::copyPage));
        links->addWidget(newLink("Open in external browser", &CChatBrowserDialog::openOutside));

        auto* column = new QVBoxLayout(this);
        column->setContentsMargins({});
        column->setSpacing(0);
        column->addLayout(links);
        if (browser_) {
            QWidget* page = nullptr;
            com::check(browser_->get_Window(&page));
            column->addWidget(page, 1);
            // A page that begins to load before its window is shown may never appear.
            QTimer::singleShot(
                0, this, [this] { app().attempt([this] { com::check(browser_->Navigate(Bstr(fromQt(address_)))); }); });
        } else {
            column->addStretch();
        }
        const QSize titleBar(0, 2 * fontMetrics().height());
        resize(QSize(750, 900).boundedTo(screen()->availableSize() - titleBar));
    }

private:
    QWidget* newLink(const QString& text, void (CChatBrowserDialog::*work)()) {
        auto* link = new look::Link(text);
        connect(link, &QAbstractButton::clicked, this, [this, work] {
            app().attempt([&] { (this->*work)(); });
            accept();
        });
        return link;
    }

    // A page that does not answer leaves the clipboard as it is.
    void copyPage() {
        const std::string text = browser_ ? com::get(*browser_, &IWevoBrowser::get_Text) : "";
        if (!text.empty()) QGuiApplication::clipboard()->setText(toQt(text));
    }

    void openOutside() { look::openOutside(QString(address_).replace(searchResultsFolder, documentationFolder)); }

    const QString address_;
    const Ref<IWevoBrowser> browser_ = createBrowser();
};

}

void showDocumentation(const QString& title, const QString& address, PageKind kind) {
    if (isWebAddress(address)) CChatBrowserDialog(title, address, kind).exec();
}

}
