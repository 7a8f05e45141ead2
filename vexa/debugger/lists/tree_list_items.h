#pragma once
// A tree whose items have several columns. It stores no texts: an item is asked for them when its row shows.

#include "vexa/editor/items/images.h"

#include <QAbstractItemModel>
#include <memory>

namespace vexa {

class CTreeListCtrlImpl;

class TreeListItem {
public:
    using Items = std::vector<std::unique_ptr<TreeListItem>>;

    explicit TreeListItem(CTreeListCtrlImpl& tree) : tree_(tree) {}
    virtual ~TreeListItem() = default;

    virtual std::string text(int /*column*/) const { return {}; }
    virtual CodeImage image() const { return CodeImage::none; }
    virtual bool isMarked() const { return false; }
    // It has a button then, and makes its children when that is used.
    virtual bool expectsChildren() const { return false; }
    virtual void setExpanded(bool /*isExpanded*/) {}

    const Items& children() const { return children_; }
    size_t place() const { return place_; } // among its siblings
    QModelIndex index(int column = 0) const;

    void InsertItems(size_t place, Items items);
    template <class Item> Item& InsertItem(size_t place, std::unique_ptr<Item> item);
    void DeleteItems(size_t place, size_t count);
    void DeleteChildItems(size_t kept = 0);
    void moveChild(size_t from, size_t to);

protected:
    void tellChange() const; // of its own row and its children's

private:
    friend CTreeListCtrlImpl;
    void numberChildren();

    CTreeListCtrlImpl& tree_;
    TreeListItem* parent_ = nullptr;
    size_t place_ = 0;
    Items children_;
};

class CTreeListCtrlImpl : public QAbstractItemModel {
public:
    explicit CTreeListCtrlImpl(const QStringList& columns) : columns_(columns) {}

    TreeListItem& top() const { return *top_; }          // has no row of its own
    TreeListItem& itemAt(const QModelIndex& cell) const; // the top for none

    QModelIndex index(int row, int column, const QModelIndex& parent = {}) const override;
    QModelIndex parent(const QModelIndex& cell) const override;
    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& = {}) const override { return int(columns_.size()); }
    bool hasChildren(const QModelIndex& parent = {}) const override;
    QVariant headerData(int column, Qt::Orientation, int role) const override;
    QVariant data(const QModelIndex& cell, int role) const override;

private:
    friend TreeListItem;

    const QStringList columns_;
    const std::unique_ptr<TreeListItem> top_ = std::make_unique<TreeListItem>(*this);
};

template <class Item> Item& TreeListItem::InsertItem(size_t place, std::unique_ptr<Item> item) {
    Item& inserted = *item;
    Items one;
    one.push_back(std::move(item));
    InsertItems(place, std::move(one));
    return inserted;
}

}
