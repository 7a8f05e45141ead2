#pragma once
// What all lists of the debugger share.

#include "vexa/core/notification.h"
#include "vexa/core/running/state.h"

#include <QTreeView>

namespace vexa {

// In the middle of a pane that has nothing to show yet.
void paintHint(QWidget& viewport, const QString& hint);

class ListView : public QTreeView {
protected:
    using State = vexa::State; // Qt has one of its own here

    // The hint shows while there are no rows.
    explicit ListView(const QString& hint);

    // By a double click, where the cell may be none, or by Enter, on the last cell of the selected row.
    virtual void activateCell(const QModelIndex& cell) = 0;
    // Shows the hover tip for the cell under the mouse; false when it has none.
    virtual bool showTip(const QModelIndex&) { return false; }

    QModelIndex selectedRow() const; // its first cell; none without a selection
    void select(const QModelIndex& row);
    void useFixedFont(); // for the rows

    void keyPressEvent(QKeyEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) override;

private:
    void activateByUser(const QModelIndex& cell);

    const QString hint_;
    Listening writing_; // a value that the user has changed here
    Listening stepping_;
};

}
