#include "vexa/panes/trees/keyed_rows.h"

#include <unordered_map>

namespace vexa {

static KeyedRow& childOf(QTreeWidgetItem& parent, int index) { return *static_cast<KeyedRow*>(parent.child(index)); }

void KeyedRow::arrange(QTreeWidgetItem& parent, const std::vector<std::string_view>& keys,
                       const std::function<KeyedRow*()>& newRow) {
    std::unordered_map<std::string_view, size_t> missing(keys.size());
    for (size_t place = 0; place < keys.size(); ++place)
        missing.emplace(keys[place], place);

    QList<QTreeWidgetItem*> leaving, coming;
    for (int index = parent.childCount(); index-- > 0;) {
        KeyedRow& row = childOf(parent, index);
        if (const auto wanted = missing.extract(row.key_))
            row.place_ = wanted.mapped();
        else
            leaving.append(&row);
    }
    qDeleteAll(leaving.size() == parent.childCount() ? parent.takeChildren() : leaving);

    for (size_t place = 0; place < keys.size() && !missing.empty(); ++place) {
        if (!missing.erase(keys[place])) continue;
        KeyedRow* row = newRow();
        row->key_ = keys[place];
        row->place_ = place;
        coming.append(row);
    }
    parent.addChildren(coming);

    for (int index = 0; index < parent.childCount(); ++index)
        if (childOf(parent, index).place_ != size_t(index)) return parent.sortChildren(0, Qt::AscendingOrder);
}

}
