#include "wevo/browser/pages.h"

#include "common/look/message_boxes.h"
#include "wevo/browser/form_side.h"
#include "wevo/browser/profiles.h"
#include "wevo/browser/scheme.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QInputDialog>
#include <QTextDocument>
#include <QTimer>
#include <QWebEngineScript>
#include <QWebEngineScriptCollection>

namespace {

constexpr std::chrono::seconds patience(2);

// Neither markup nor a key's mark.
QString asLabel(QString text) { return Qt::convertFromPlainText(text.replace('&', "&&"), Qt::WhiteSpaceNormal); }

QString messageCaption() {
    const QWidget* window = look::frontWindow();
    return window && window->isModal() ? window->windowTitle() : QApplication::applicationDisplayName();
}

}

Page::Page(QWebEngineProfile& profile) : QWebEnginePage(&profile) {
    connect(this, &Page::loadFinished, this, [this] { isLoaded_ = true; });
    connect(this, &Page::renderProcessTerminated, this, [this] { hasDied_ = true; });
    // The context menu offers nothing that would be refused.
    for (WebAction refused : {SavePage, ViewSource, OpenLinkInNewTab, OpenLinkInNewWindow, DownloadLinkToDisk,
                              DownloadImageToDisk, DownloadMediaToDisk})
        action(refused)->setVisible(false);
}

void Page::discard() {
    cutOff();
    undiscarded_.reset();
}

// Steps are counted, not time: an event of this loop may open a dialog, which is not the page's delay.
bool Page::waitUntil(const std::function<bool()>& isDone) {
    constexpr std::chrono::milliseconds step(50);
    auto stepsLeft = patience / step;
    QTimer timer;
    bool hasStepped = false;
    timer.callOnTimeout([&] { hasStepped = true; });
    timer.setTimerType(Qt::PreciseTimer);
    timer.start(step);
    // Else the engine's events that were posted before this call would wait for another one.
    QAbstractEventDispatcher::instance()->wakeUp();
    while (!isDone() && !hasDied_ && undiscarded_ && stepsLeft > 0) {
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::ExcludeUserInputEvents);
        stepsLeft -= std::exchange(hasStepped, false);
    }
    return isDone();
}

std::optional<QString> Page::text() {
    const auto kept = keep();
    const auto text = std::make_shared<std::optional<QString>>();
    toPlainText([text](const QString& given) { *text = given; });
    waitUntil([&] { return text->has_value(); });
    return hasDied_ ? std::nullopt : *text;
}

FormPage::FormPage(const QString& html, IDispatch* external)
    : Page(formProfile()), side_(&FormSide::create(html, external)), address_(FormScheme::pageAddress(side_->number)),
      password_(side_->password()) {
    side_->runInPage = [this](const QString& script) { runJavaScript(script); };
    QWebEngineScript start;
    start.setSourceCode(side_->startScript());
    start.setInjectionPoint(QWebEngineScript::DocumentCreation);
    start.setWorldId(QWebEngineScript::MainWorld);
    scripts().insert(start);
    for (WebAction refused : {Back, Forward, Reload})
        action(refused)->setVisible(false);
}

void FormPage::show() { load(address_); }

void FormPage::cutOff() {
    if (side_) std::exchange(side_, nullptr)->close();
}

bool FormPage::fetchChanges() {
    if (hasDied_ || !side_) return !hasDied_;
    // Before its first call a page has no data.
    if (side_->isInCall() || (!isLoaded_ && !side_->hasPosted())) return true;
    const auto kept = keep();
    // A key that was pressed just before takes a longer way to the page than a question: the last one finds it there.
    for (int question = 0; question < 3; ++question) {
        const int fetch = ++fetches_;
        runJavaScript(QString("$side.sendChanges(%1)").arg(fetch));
        if (!waitUntil([&] { return side_ && side_->lastFetch() >= fetch; })) return false;
    }
    return true;
}

std::optional<QString> FormPage::baseAddress() const { return side_ ? side_->baseAddress() : std::nullopt; }

// Another document would get the external object. A frame gets none.
bool FormPage::acceptNavigationRequest(const QUrl& address, NavigationType type, bool isMainFrame) {
    if (!isMainFrame || !std::exchange(hasNavigated_, true)) return true;
    return type != NavigationTypeReload && address.hasFragment() && address.matches(address_, QUrl::RemoveFragment);
}

bool FormPage::javaScriptPrompt(const QUrl&, const QString& message, const QString& text, QString* result) {
    if (!side_) return false;
    if (message == password_) return SUCCEEDED(com::guard([&] { side_->post(text); }));
    const auto kept = keep();
    bool isGiven = false;
    *result = QInputDialog::getText(look::frontWindow(), messageCaption(), asLabel(message), QLineEdit::Normal, text,
                                    &isGiven);
    return isGiven;
}

void FormPage::javaScriptAlert(const QUrl&, const QString& message) {
    const auto kept = keep();
    if (side_) look::tell(look::Sign::warning, messageCaption(), message);
}

bool FormPage::javaScriptConfirm(const QUrl&, const QString& message) {
    const auto kept = keep();
    return side_ && look::confirm(look::Sign::question, messageCaption(), message);
}

// That the calls of a page fail once it is cut off is no news.
void FormPage::javaScriptConsoleMessage(JavaScriptConsoleMessageLevel level, const QString& message, int line,
                                        const QString& source) {
    if (side_) Page::javaScriptConsoleMessage(level, message, line, source);
}

WebPage::WebPage() : Page(webProfile()) {}

bool WebPage::mayShow(const QUrl& address) { return address.scheme() == u"http" || address.scheme() == u"https"; }
