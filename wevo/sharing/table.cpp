#include "wevo/sharing/table.h"

#include "wevo/sharing/side.h"

#include <QCoreApplication>
#include <QTimer>

namespace {

template <class Visit> void forEachIdIn(const QJsonValue& value, const Visit& visit) {
    if (!value.isArray()) return;
    const QJsonArray parts = value.toArray();
    if (parts.at(0) == QLatin1String("shared")) visit(parts.at(1).toString());
    if (parts.at(0) == QLatin1String("list"))
        for (const QJsonValue& element : parts.at(1).toArray())
            forEachIdIn(element, visit);
}

// The news for one side. The changes of an entry stand together, in the order of its members.
class Report {
public:
    Report(const Table& table, Side& side) : table_(table), side_(side) {}

    void introduce(const QJsonValue& value) {
        forEachIdIn(value, [&](const QString& id) {
            Entry* entry = table_.find(id);
            if (!entry || side_.known.contains(entry)) return;
            side_.known.insert(entry);
            introduce(entry->prototype);
            QJsonArray made{id, entry->kind};
            if (!entry->prototype.isUndefined()) made.append(entry->prototype);
            made_.append(made);
            unfilled_.push_back(entry);
        });
    }

    // A side that has the entry is spared what it has been told, and what it has said itself.
    void addMembers(const Entry& entry, bool isKnown) {
        std::vector<QHash<QString, Entry::Member>::const_iterator> members;
        for (auto member = entry.members.begin(); member != entry.members.end(); ++member)
            if (isKnown ? member->changed > side_.toldUntil && member->author != side_.number
                        : !member->value.isUndefined())
                members.push_back(member);
        std::ranges::sort(members, {}, [](auto member) { return member->placed; });
        for (auto member : members) {
            const bool isDeleted = member->value.isUndefined();
            const bool hasMoved = isKnown && member->placed > side_.toldUntil && member->placer != side_.number;
            if (isDeleted || hasMoved) changes_.append(QJsonArray{entry.id, member.key()});
            if (!isDeleted) changes_.append(QJsonArray{entry.id, member.key(), member->value});
            introduce(member->value);
        }
    }

    QJsonObject finish() {
        for (size_t i = 0; i < unfilled_.size(); ++i)
            addMembers(*unfilled_[i], false);
        if (made_.isEmpty() && changes_.isEmpty()) return {};
        return {{"made", made_}, {"changes", changes_}};
    }

private:
    const Table& table_;
    Side& side_;
    QJsonArray made_, changes_;
    std::vector<const Entry*> unfilled_;
};

}

QJsonValue sharedValue(const QString& id) { return QJsonArray{"shared", id}; }

// Never destroyed: values may be released until the program's very end.
Table& Table::one() {
    static Table* table = new Table;
    return *table;
}

void Table::join(std::shared_ptr<Side> side) { sides_.push_back(std::move(side)); }

void Table::leave(Side& side) {
    side.hasLeft = true;
    if (uses_)
        sweepSoon();
    else
        sweep();
}

Table::Use::Use(Side& side) : side_(side) { ++side.uses, ++one().uses_; }

Table::Use::~Use() {
    --one().uses_;
    if (--side_.uses == 0 && side_.hasLeft) one().sweepSoon();
}

Entry* Table::find(const QString& id) const {
    const auto found = entries_.find(id);
    return found == entries_.end() ? nullptr : found->second.get();
}

Entry* Table::entryIn(const QJsonValue& value) const {
    return value[0] == QLatin1String("shared") ? find(value[1].toString()) : nullptr;
}

Entry& Table::entryOf(IUnknown& object) {
    Entry*& entry = objects_[&object];
    if (!entry) {
        const QString id = "0." + QString::number(++clock_);
        entry = (entries_[id] = std::make_unique<Entry>()).get();
        entry->id = id;
        entry->kind = "automation";
        entry->object = &object;
    }
    return *entry;
}

void Table::readEngine(const Side* unless) {
    if (!unread_ || unread_ == unless) return;
    CallableSide& engine = *std::exchange(unread_, nullptr);
    receive(engine, engine.changes());
}

void Table::receive(Side& side, const QJsonObject& news) {
    readEngine(&side);
    for (const QJsonValue& made : news["made"].toArray())
        make(side, made.toArray());
    for (const QJsonValue& changed : news["changes"].toArray())
        change(side, changed.toArray());
}

void Table::make(Side& side, const QJsonArray& made) {
    std::unique_ptr<Entry>& entry = entries_[made.at(0).toString()];
    if (entry) return;
    entry = std::make_unique<Entry>();
    entry->id = made.at(0).toString();
    entry->kind = made.at(1).toString();
    entry->prototype = made.at(2);
    if (entry->kind == u"function") entry->home = side.callable();
    side.known.insert(entry.get());
}

void Table::change(Side& side, const QJsonArray& change) {
    Entry* entry = find(change.at(0).toString());
    if (!entry) return;
    Entry::Member& member = entry->members[change.at(1).toString()];
    member.changed = ++clock_;
    if (member.value.isUndefined()) {
        member.placed = clock_;
        member.placer = side.number;
    }
    member.value = change.at(2);
    member.author = side.number;
    for (const std::shared_ptr<Side>& other : sides_)
        if (other.get() != &side && other->known.contains(entry)) other->stale.insert(entry);
}

QJsonObject Table::newsFor(Side& side, const QJsonValue& value) {
    readEngine(&side);
    Report report(*this, side);
    for (const Entry* entry : std::exchange(side.stale, {}))
        report.addMembers(*entry, true);
    report.introduce(value);
    side.toldUntil = clock_;
    return report.finish();
}

struct Table::Reach {
    void add(Entry* entry) {
        if (!entry || entries.contains(entry)) return;
        entries.insert(entry);
        open.push_back(entry);
    }
    void add(const Side& side) {
        if (sides.contains(&side)) return;
        sides.insert(&side);
        for (Entry* entry : side.known)
            if (&side != withoutTwinsOf || !entry->isTwin()) add(entry);
    }

    const Side* withoutTwinsOf;
    QSet<Entry*> entries = {};
    QSet<const Side*> sides = {};
    std::vector<Entry*> open = {};
};

// What a script still holds can't be seen from here: all that its side knows counts as held.
Table::Reach Table::reachable(const Side* withoutTwinsOf) {
    Reach reach{withoutTwinsOf};
    for (const auto& [id, entry] : entries_)
        if (entry->variants) reach.add(entry.get());
    for (const std::shared_ptr<Side>& side : sides_)
        if (!side->hasLeft || side->uses) reach.add(*side);
    auto follow = [&](const QString& id) { reach.add(find(id)); };
    while (!reach.open.empty()) {
        const Entry& entry = *reach.open.back();
        reach.open.pop_back();
        if (entry.home) reach.add(*entry.home);
        forEachIdIn(entry.prototype, follow);
        for (const Entry::Member& member : entry.members)
            forEachIdIn(member.value, follow);
    }
    return reach;
}

QJsonArray Table::takeUnshared(Side& side) {
    constexpr qsizetype slack = 500;
    if (side.known.size() < side.knownWhenSifted * 3 / 2 + slack) return {};
    const Reach reach = reachable(&side);
    QJsonArray ids;
    for (Entry* entry : side.known - reach.entries) {
        ids.append(entry->id);
        side.known.remove(entry);
    }
    side.knownWhenSifted = side.known.size();
    sweepSoon();
    return ids;
}

void Table::sweepSoon() {
    if (!QCoreApplication::instance() || std::exchange(isSweepDue_, true)) return;
    QTimer::singleShot(0, QCoreApplication::instance(), [this] {
        isSweepDue_ = false;
        sweep();
    });
}

void Table::sweep() {
    readEngine();
    const Reach reach = reachable(nullptr);
    // Releasing an object may lead here again, so nothing is destroyed before the table is in order.
    std::vector<std::shared_ptr<Side>> endedSides;
    std::vector<std::unique_ptr<Entry>> endedEntries;
    for (std::shared_ptr<Side>& side : sides_)
        if (!reach.sides.contains(side.get())) endedSides.push_back(std::move(side));
    std::erase(sides_, nullptr);
    if (!reach.sides.contains(unread_)) unread_ = nullptr;
    for (auto& [id, entry] : entries_) {
        if (reach.entries.contains(entry.get())) continue;
        objects_.erase(entry->object.get());
        endedEntries.push_back(std::move(entry));
    }
    std::erase_if(entries_, [](const auto& place) { return !place.second; });
}
