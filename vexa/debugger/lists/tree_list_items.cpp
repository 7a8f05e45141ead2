#include "vexa/debugger/lists/tree_list_items.h"

#include "common/look/qt_text.h"
#include "system/com.h"

#include <QColor>
#include <QIcon>

namespace vexa {

QModelIndex TreeListItem::index(int column) const {
    return parent_ ? tree_.createIndex(int(place_), column, this) : QModelIndex();
}

void TreeListItem::InsertItems(size_t place, Items items) {
    if (items.empty()) return;
    tree_.beginInsertRows(index(), int(place), int(place + items.size() - 1));
    children_.insert(children_.begin() + ptrdiff_t(place), std::move_iterator(items.begin()),
                     std::move_iterator(items.end()));
    numberChildren();
    tree_.endInsertRows();
}

void TreeListItem::DeleteItems(size_t place, size_t count) {
    if (!count) return;
    tree_.beginRemoveRows(index(), int(place), int(place + count - 1));
    const auto first = children_.begin() + ptrdiff_t(place), end = first + ptrdiff_t(count);
    const Items leaving{std::move_iterator(first), std::move_iterator(end)}; // they end when the tree is whole again
    children_.erase(first, end);
    numberChildren();
    tree_.endRemoveRows();
}

void TreeListItem::DeleteChildItems(size_t kept) {
    if (kept < children_.size()) DeleteItems(kept, children_.size() - kept);
}

void TreeListItem::moveChild(size_t from, size_t to) {
    if (!tree_.beginMoveRows(index(), int(from), int(from), index(), int(to > from ? to + 1 : to))) return;
    std::unique_ptr<TreeListItem> item = std::move(children_[from]);
    children_.erase(children_.begin() + ptrdiff_t(from));
    children_.insert(children_.begin() + ptrdiff_t(to), std::move(item));
    numberChildren();
    tree_.endMoveRows();
}

void TreeListItem::numberChildren() {
    for (size_t place = 0; const auto& child : children_) {
        child->parent_ = this;
        child->place_ = place++;
    }
}

void TreeListItem::tellChange() const {
    const int lastColumn = tree_.columnCount() - 1;
    if (parent_) emit tree_.dataChanged(index(), index(lastColumn));
    if (!children_.empty()) emit tree_.dataChanged(children_.front()->index(), children_.back()->index(lastColumn));
}

TreeListItem& CTreeListCtrlImpl::itemAt(const QModelIndex& cell) const {
    return cell.isValid() ? *static_cast<TreeListItem*>(cell.internalPointer()) : *top_;
}

QModelIndex CTreeListCtrlImpl::index(int row, int column, const QModelIndex& parent) const {
    return hasIndex(row, column, parent) ? itemAt(parent).children_[size_t(row)]->index(column) : QModelIndex();
}

QModelIndex CTreeListCtrlImpl::parent(const QModelIndex& cell) const {
    return cell.isValid() ? itemAt(cell).parent_->index() : QModelIndex();
}

int CTreeListCtrlImpl::rowCount(const QModelIndex& parent) const {
    return parent.column() > 0 ? 0 : int(itemAt(parent).children_.size());
}

bool CTreeListCtrlImpl::hasChildren(const QModelIndex& parent) const {
    return rowCount(parent) || (parent.column() == 0 && itemAt(parent).expectsChildren());
}

QVariant CTreeListCtrlImpl::headerData(int column, Qt::Orientation, int role) const {
    return role == Qt::DisplayRole ? columns_.value(column) : QVariant();
}

// An array of characters may hold line ends, which would make the row higher.
static QString lineOf(const TreeListItem& item, int column) {
    std::string text = "?";
    com::guard([&] { text = item.text(column); });
    std::ranges::replace_if(text, [](unsigned char code) { return code < ' '; }, '.');
    return toQt(text);
}

QVariant CTreeListCtrlImpl::data(const QModelIndex& cell, int role) const {
    const TreeListItem& item = itemAt(cell);
    if (role == Qt::DisplayRole) return lineOf(item, cell.column());
    if (role == Qt::DecorationRole && cell.column() == 0) return codeIcon(item.image());
    if (role == Qt::ForegroundRole && item.isMarked()) return QColor(255, 0, 0);
    return {};
}

}
