#include "wevo/browser/form_side.h"

#include "wevo/browser/scheme.h"
#include "wevo/sharing/values.h"

#include <QCoreApplication>
#include <QScopedValueRollback>
#include <QUuid>

namespace {

constexpr char pageScript[] =
#include "page.js.inc"
    ;

std::map<int, FormSide*> sides;

}

FormSide& FormSide::create(const QString& html, IDispatch* external) {
    const std::shared_ptr<FormSide> side(new FormSide(html, external));
    side->password_ = QUuid::createUuid().toString();
    Table::one().join(side);
    return *(sides[side->number] = side.get());
}

FormSide* FormSide::numbered(int number) { return sides.contains(number) ? sides[number] : nullptr; }

FormSide::~FormSide() {
    sides.erase(number);
    if (waiting_) waiting_->fail(QWebEngineUrlRequestJob::RequestAborted);
}

QString FormSide::startScript() {
    const QJsonValue external = fromVariant(Variant(external_.get()));
    const QJsonObject start{{"external", external},
                            {"news", Table::one().newsFor(*this, external)},
                            {"password", password_},
                            {"answerAddress", FormScheme::answerAddress(number).toString()}};
    return QString("%1(%2, %3, %4);").arg(pageScript, sharedScript(), QString::number(number), toJson(start));
}

void FormSide::post(const QString& text) {
    const QJsonObject message = fromJson(text);
    hasPosted_ = true;
    baseAddress_ = message["base"].isString() ? std::optional(message["base"].toString()) : std::nullopt;
    Table::one().receive(*this, message["news"].toObject());
    if (message.contains("fetch")) {
        lastFetch_ = message["fetch"].toInt();
        return;
    }
    auto serveLater = [number = number, request = message["request"].toObject()] {
        if (FormSide* side = numbered(number); side && !side->hasLeft) side->serve(request);
    };
    QMetaObject::invokeMethod(QCoreApplication::instance(), serveLater, Qt::QueuedConnection);
}

void FormSide::serve(const QJsonObject& request) {
    Table& table = Table::one();
    const Table::Use use(*this);
    const QScopedValueRollback inCall(isInCall_, true);
    QJsonObject answer = request["verb"] == QLatin1String("events") ? takeEvents() : carryOut(request);
    if (const QJsonObject news = table.newsFor(*this, answer.value("value")); !news.isEmpty()) answer["news"] = news;
    if (const QJsonArray ids = table.takeUnshared(*this); !ids.isEmpty()) answer["forgotten"] = ids;
    answer_ = toJson(answer).toUtf8();
    deliverAnswer();
}

void FormSide::awaitAnswer(QWebEngineUrlRequestJob& job) {
    waiting_ = &job;
    deliverAnswer();
}

void FormSide::deliverAnswer() {
    if (!waiting_ || answer_.isEmpty()) return;
    FormScheme::reply(*std::exchange(waiting_, nullptr), "application/json", std::exchange(answer_, {}));
}

// The page comes for its events by a call, so that they can't overtake an answer.
void FormSide::raise(Event event) {
    events_.push_back(std::move(event));
    if (events_.size() == 1) runInPage("$side.takeEvents()");
}

QJsonObject FormSide::takeEvents() {
    QJsonArray events;
    for (const Event& event : std::exchange(events_, {}))
        events.append(event.toValue());
    return {{"value", listValue(events)}};
}
