#pragma once
// Engines and pages ("sides") can't hold each other's values, and yet they share data by reference. Each plain object
// and array that crosses gets an entry in this table and a twin on every side that it reaches, and the members that a
// side changes travel, one by one, with its calls and their answers. Sides exchange only with the table.
//
// All is JSON. A value is null, a truth, a number, a text, or one of
//   ["undefined"]   ["number", "NaN"]   ["date", 86400000]   ["list", [values]]   ["shared", "3.17"]
// and news are
//   {"made": [[id, kind], [id, kind, prototype]], "changes": [[id, key, value], [id, deleted key]]}

#include "system/automation.h"

#include <QHash>
#include <QJsonArray>
#include <QJsonObject>
#include <QSet>
#include <memory>
#include <unordered_map>

class CallableSide;
class Side;

struct Entry {
    struct Member {
        QJsonValue value = QJsonValue::Undefined; // which says that it is deleted
        uint64_t placed = 0, changed = 0;         // on the table's clock
        int placer = 0, author = 0;               // the sides that did so
    };

    bool isTwin() const { return kind == u"object" || kind == u"array" || kind == u"prototype"; }

    QString id;
    QString kind; // one of a twin, or of a handle: "function", "automation", "foreign"
    QJsonValue prototype = QJsonValue::Undefined;
    QHash<QString, Member> members;
    CallableSide* home = nullptr; // the engine of a function
    Ref<IUnknown> object;         // of automation
    int variants = 0;             // that hold it
};

// ["shared", id]
QJsonValue sharedValue(const QString& id);

class Table {
public:
    static Table& one();

    // The table keeps a side until it has left, is not running, and nothing leads to one of its functions.
    void join(std::shared_ptr<Side> side);
    void leave(Side& side);

    void receive(Side& side, const QJsonObject& news);
    // What the others have changed, and all that the side lacks to understand the value. Empty when there is nothing.
    QJsonObject newsFor(Side& side, const QJsonValue& value);
    // An engine can be asked at any time, so it is left to run until another side's turn comes, and only then searched
    // for changes: a template's calls cost the same however much data there is.
    void willRun(CallableSide& engine) { unread_ = &engine; }
    void readEngine(const Side* unless = nullptr);
    // Takes from a side that has piled up twins those that nobody else can reach, and gives their ids.
    QJsonArray takeUnshared(Side& side);

    Entry* find(const QString& id) const;
    Entry* entryIn(const QJsonValue& value) const;
    Entry& entryOf(IUnknown& object);

    // While one of these lives, its side stays, and no entry goes but from an event loop.
    class Use {
    public:
        explicit Use(Side& side);
        Use(const Use&) = delete;
        ~Use();

    private:
        Side& side_;
    };
    void sweepSoon();

private:
    struct Reach;

    void make(Side& side, const QJsonArray& made);
    void change(Side& side, const QJsonArray& change);
    Reach reachable(const Side* withoutTwinsOf);
    void sweep();

    std::unordered_map<QString, std::unique_ptr<Entry>> entries_;
    std::unordered_map<IUnknown*, Entry*> objects_;
    std::vector<std::shared_ptr<Side>> sides_;
    CallableSide* unread_ = nullptr; // the engine that has run last, unless the table has its changes
    uint64_t clock_ = 0;
    int uses_ = 0;
    bool isSweepDue_ = false;
};
