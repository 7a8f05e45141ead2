#pragma once
// An engine or a page as the table sees it, and the requests that it makes:
//   {"verb": "get" | "has" | "bind", "id", "name"}       a member or an event of an automation object
//   {"verb": "put" | "call", "id", "name", "values"}
//   {"verb": "apply", "id", "self", "values"}            a function of an engine
// The answer has a "value", or an "error" with "name" and "message". "isMethod" says that the member wants to be
// called, "misfit" which argument it could not take.

#include "system/events.h"
#include "wevo/sharing/table.h"

#include <map>

// What a script has thrown, or is to throw.
struct ScriptError {
    static constexpr int unknownLine = -1;

    QJsonObject toAnswer() const;

    QString name, message;
    int line = 0; // from 0
};

class Side {
public:
    virtual ~Side() = default;

    // Ends its events, and leaves the table, which may destroy it.
    void close();

    virtual CallableSide* callable() { return nullptr; }

    const int number = ++count_;
    // The table's notes.
    QSet<Entry*> known, stale;
    uint64_t toldUntil = 0;
    qsizetype knownWhenSifted = 0;
    int uses = 0;
    bool hasLeft = false;

protected:
    // side.js, which is a function
    static QString sharedScript();
    static QString toJson(const QJsonObject& message);
    static QJsonObject fromJson(const QString& text);

    QJsonObject carryOut(const QJsonObject& request);

    struct Event {
        // ["list", [source, name, ["list", values]]]
        QJsonValue toValue() const;

        QString source, name;
        std::vector<Variant> values;
    };
    virtual void raise(Event event) = 0;

private:
    QJsonObject answer(const QJsonObject& request);
    bool bind(const Entry& source, const QString& name);

    static inline int count_ = 0;
    std::map<std::pair<QString, QString>, com::Subscription> subscriptions_; // by source and name
};

// An engine: unlike a page, it can be asked while the caller waits.
class CallableSide : public Side {
public:
    CallableSide* callable() override { return this; }

    virtual QJsonObject changes() = 0;
    // Throws a ScriptError.
    virtual QJsonValue apply(const QJsonValue& function, const QJsonValue& self, const QJsonArray& values) = 0;
};
