#pragma once
// A form's page as a side of the table. Its calls are synchronous in two steps. It posts a message as the default text
// of a prompt, which returns at once, for no other page could load meanwhile. Then it waits in a request to our scheme
// until the call has been carried out, from the event loop. A message is
//   {"news", "base", "request"}   or, when its changes are fetched,   {"news", "base", "fetch": number}

#include "wevo/sharing/side.h"

#include <QPointer>
#include <QWebEngineUrlRequestJob>
#include <optional>

class FormSide : public Side {
public:
    // The table owns it, and keeps it at least until it is closed.
    static FormSide& create(const QString& html, IDispatch* external);
    static FormSide* numbered(int number);
    ~FormSide();

    const QString& html() const { return html_; }
    QString startScript(); // to be run before the page's own
    // Tells our prompts from the page's own, and from those of its frames.
    const QString& password() const { return password_; }

    void post(const QString& message);
    void awaitAnswer(QWebEngineUrlRequestJob& job);

    // The page stands still in a call that is being carried out, and has sent all that it had.
    bool isInCall() const { return isInCall_; }
    bool hasPosted() const { return hasPosted_; }
    int lastFetch() const { return lastFetch_; }
    const std::optional<QString>& baseAddress() const { return baseAddress_; }

    std::function<void(const QString& script)> runInPage; // it runs when the page is free

private:
    FormSide(const QString& html, IDispatch* external) : html_(html), external_(external) {}

    void raise(Event event) override;
    QJsonObject takeEvents();
    void serve(const QJsonObject& request);
    void deliverAnswer();

    QString html_, password_;
    Ref<IDispatch> external_;
    std::optional<QString> baseAddress_;
    std::vector<Event> events_;
    QPointer<QWebEngineUrlRequestJob> waiting_;
    QByteArray answer_;
    int lastFetch_ = 0;
    bool isInCall_ = false, hasPosted_ = false;
};
