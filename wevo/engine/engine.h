#pragma once
// One JavaScript engine as a side of the table. Whatever fails in it is thrown as a ScriptError.

#include "wevo/engine/gate.h"
#include "wevo/sharing/side.h"

#include <QJSEngine>

class Watchdog;

class Engine : public CallableSide {
public:
    // The table owns it, and keeps it at least until it is closed.
    static Engine& create();

    void addNamedItem(const QString& name, IUnknown* object, bool hasGlobalMembers);
    void run(QString script);
    bool hasFunction(const QString& name);
    Variant call(const QString& function, const VARIANT& argument);

    QJsonObject changes() override { return collectNews(true); }
    QJsonValue apply(const QJsonValue& function, const QJsonValue& self, const QJsonArray& values) override;

private:
    Engine();

    void raise(Event event) override;
    QJsonValue perform(const char* task, const QJsonArray& values);
    QJSValue evaluate(const QString& program, const QString& fileName);
    QString answer(const QString& request, bool hasNews);
    void prepareToRun(const QJsonValue& value);
    QJsonObject collectNews(bool ofAll);
    QString exchange(const char* task, const QJSValue& argument);
    ScriptError errorOf(const QJSValue& thrown);
    template <class Run> QJSValue watched(const Run& run);

    Gate gate_;
    QJSEngine engine_;
    QJSValue side_;
    Watchdog* watchdog_ = nullptr;       // of the innermost run
    bool wasStopped_ = false;            // the latest run
    std::optional<ScriptError> failure_; // of an exchange, not yet reported
    QStringList itemNames_;
    bool hasGlobalMembers_ = false;
};
