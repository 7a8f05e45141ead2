#pragma once
// What the trees and lists of these panes share: Enter does what a double click does, rows have tips and menus, and an
// empty one says why it is so.

#include "vexa/core/commands.h"

#include <QTreeWidget>

namespace vexa {

class PaneTree : public QTreeWidget {
public:
    explicit PaneTree(const QString& hint = {});

protected:
    virtual void activate(QTreeWidgetItem& row) = 0;
    virtual Menu menuFor(QTreeWidgetItem* row) = 0; // null beside the rows; an empty menu is not shown
    // With the main hover tip; false when there is nothing to say. The anchor is on the screen.
    virtual bool showTip(QTreeWidgetItem&, bool /*isOverIcon*/, const QRect& /*anchor*/) { return false; }

    QRect textRect(QTreeWidgetItem& row) const; // in the viewport

    void keyPressEvent(QKeyEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void hover(QPoint point);
    void hideTip();

    const QString hint_;
    bool hasTip_ = false;
};

}
