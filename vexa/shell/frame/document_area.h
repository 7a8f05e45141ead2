#pragma once
// The documents' tabs, in one group or several. Dragging a tab to the edge makes a new group.

#include "vexa/core/notification.h"

#include <QSplitter>

class QTabWidget;

namespace vexa {

class CVexaDocument;

class DocumentArea : public QSplitter {
public:
    DocumentArea();

    // Into the group that lies at the point or, near the area's edge, into a new one there.
    void moveDocument(CVexaDocument& document, QPoint point);

protected:
    void paintEvent(QPaintEvent*) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct Destination {
        QTabWidget* group; // null for a new one
        Qt::Edge edge;
        QRect area;
    };
    Destination destinationAt(QPoint point) const;

    QTabWidget* addGroup(int index);
    QTabWidget* groupOf(const CVexaDocument& document) const;
    void addTab(QTabWidget& group, CVexaDocument& document);
    void removeTab(CVexaDocument& document);
    void nameTab(CVexaDocument& document);

    QTabWidget* activeGroup_ = nullptr;
    QWidget* preview_ = nullptr; // of where a dragged tab would go
    Listening listening_;
};

}
