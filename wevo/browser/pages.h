#pragma once
// The two kinds of page that the control shows. A page holds one form for all its life, or any number of web pages.

#include "system/automation.h"

#include <QWebEnginePage>
#include <optional>

class FormSide;

class Page : public QWebEnginePage {
public:
    // As deleteLater, but not before a question of its script has been answered.
    void discard();

    // These wait for the page, two seconds at most; no keys and clicks come through meanwhile.
    std::optional<QString> text();
    virtual bool fetchChanges() { return true; }

    bool hasDied() const { return hasDied_; }
    virtual std::optional<QString> baseAddress() const { return std::nullopt; }
    // From now on the page reaches nothing outside.
    virtual void cutOff() {}

protected:
    explicit Page(QWebEngineProfile& profile);

    bool waitUntil(const std::function<bool()>& isDone);
    // Keeps the page for the time of an event loop.
    [[nodiscard]] std::shared_ptr<Page> keep() const { return self_.lock(); }

    bool isLoaded_ = false, hasDied_ = false;

private:
    std::shared_ptr<Page> undiscarded_{this, [](Page* page) { page->deleteLater(); }};
    std::weak_ptr<Page> self_ = undiscarded_;
};

class FormPage : public Page {
public:
    FormPage(const QString& html, IDispatch* external);

    void show(); // once it has its view
    bool fetchChanges() override;
    std::optional<QString> baseAddress() const override;
    void cutOff() override;

private:
    bool acceptNavigationRequest(const QUrl& address, NavigationType type, bool isMainFrame) override;
    bool javaScriptPrompt(const QUrl& origin, const QString& message, const QString& text, QString* result) override;
    void javaScriptAlert(const QUrl& origin, const QString& message) override;
    bool javaScriptConfirm(const QUrl& origin, const QString& message) override;
    void javaScriptConsoleMessage(JavaScriptConsoleMessageLevel level, const QString& message, int line,
                                  const QString& source) override;

    FormSide* side_; // null once it is cut off
    const QUrl address_;
    const QString password_;
    bool hasNavigated_ = false;
    int fetches_ = 0;
};

class WebPage : public Page {
public:
    WebPage();
    static bool mayShow(const QUrl& address);

private:
    bool acceptNavigationRequest(const QUrl& address, NavigationType, bool) override { return mayShow(address); }
};
