#pragma once
// A tree in which any number of rows can be selected, also with a rubber band. Only rows that can be seen are.

#include "vexa/panes/trees/pane_tree.h"

class QRubberBand;

namespace vexa {

class CMultiTree : public PaneTree {
public:
    explicit CMultiTree(const QString& hint = {});

    std::vector<QTreeWidgetItem*> GetSelectedList(); // in the tree's order

protected:
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index, const QEvent* event) const override;
    void setSelection(const QRect& area, QItemSelectionModel::SelectionFlags command) override;
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    bool isRange(QItemSelectionModel::SelectionFlags command) const;
    void prepareRange();
    void deselectChildren(QTreeWidgetItem& parent);
    QPoint scrolledBy() const { return {horizontalOffset(), verticalOffset()}; }
    void endBand();

    QPersistentModelIndex rangeStart_, rangeEnd_; // of what Shift has selected last
    QRubberBand* const band_;
    std::optional<QPoint> bandStart_; // from the first row, while the button is down
};

}
