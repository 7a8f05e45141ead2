#pragma once
// Shows a tree with columns. Its top-level rows can be dragged into another order.

#include "vexa/debugger/lists/list_view.h"
#include "vexa/debugger/lists/tree_list_items.h"

#include <QTimer>

namespace vexa {

class CTreeListCtrl : public ListView {
protected:
    CTreeListCtrl(std::unique_ptr<CTreeListCtrlImpl> items, const QString& hint);

    void activateCell(const QModelIndex& cell) override; // opens or closes the row
    virtual void orderChanged() {}

    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    void drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& row) const override;
    void dataChanged(const QModelIndex& first, const QModelIndex& last, const QList<int>&) override;
    void updateGeometries() override;

private:
    void dragTo(const QModelIndex& target);
    int neededWidth(int column) const;
    void fitColumns();

    const std::unique_ptr<CTreeListCtrlImpl> items_;
    std::map<int, bool> isCut_; // by the user, who sees less of a column than it holds
    QPersistentModelIndex pressed_;
    QPoint pressedAt_;
    bool isDragging_ = false;
    QTimer fitting_; // once for a batch of changes
};

}
