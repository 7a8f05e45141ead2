#pragma once
// Who calls a procedure, what it calls, and its locals: a small window inside the main one, which goes with its focus.

#include "interfaces/modra.h"
#include "vexa/core/notification.h"

#include <QFrame>
#include <QPointer>

class QTreeWidget;
class QTreeWidgetItem;

namespace vexa {

class CCallTree : public QFrame {
public:
    CCallTree();
    ~CCallTree() override;

    // False when it is no procedure of the program. `whenHidden` is called once, when this tree goes away.
    bool Show(QPoint onScreen, IKvSrcItem& procedure, std::function<void()> whenHidden = {});
    void Hide();

private:
    QWidget* makeCaption();
    void open(QTreeWidgetItem& row);
    void fit();
    QSize rowsSize() const;
    QTreeWidgetItem* rowUnder(QPoint point) const;
    void showTip(QPoint point);
    void goToDefinition(const QTreeWidgetItem& row);
    bool eventFilter(QObject* watched, QEvent* event) override;
    bool treeEvent(QEvent& event);

    QTreeWidget* const tree_;
    QPoint wanted_; // its corner in the main window
    QPointer<QWidget> formerFocus_;
    std::function<void()> whenHidden_;
    Listening listening_;
};

CCallTree& GetCallTree();

// A window of that size at that corner, moved and cut so that it lies inside the area. A cut one gets room for a bar.
QRect fitInside(QPoint corner, QSize size, QSize area, int scrollBarWidth);

}
