#pragma once
// For trees that are filled again and again while the user works: rows that stay keep their selection, their open
// branches and their place on the screen.

#include <QTreeWidget>
#include <functional>
#include <string>
#include <vector>

namespace vexa {

class KeyedRow : public QTreeWidgetItem {
public:
    // Gives the parent, all of whose children are such rows, one for each of the different keys, in their order.
    template <class Row> static void arrange(QTreeWidgetItem& parent, const std::vector<std::string_view>& keys) {
        arrange(parent, keys, [] { return new Row; });
    }

    bool operator<(const QTreeWidgetItem& other) const final {
        return place_ < static_cast<const KeyedRow&>(other).place_;
    }

private:
    static void arrange(QTreeWidgetItem& parent, const std::vector<std::string_view>& keys,
                        const std::function<KeyedRow*()>& newRow);

    std::string key_;
    size_t place_ = 0;
};

}
