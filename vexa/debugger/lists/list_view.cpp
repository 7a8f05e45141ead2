#include "vexa/debugger/lists/list_view.h"

#include "common/look/look.h"
#include "vexa/editor/tips/hover_tip.h"
#include "vexa/shell/application.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QPainter>

namespace vexa {

void paintHint(QWidget& viewport, const QString& hint) {
    QPainter painter(&viewport);
    painter.setFont(QGuiApplication::font());
    painter.setPen(look::colours::disabledText);
    painter.drawText(viewport.rect(), Qt::AlignCenter | Qt::TextWordWrap, hint);
}

ListView::ListView(const QString& hint) : hint_(hint) {
    setUniformRowHeights(true);
    setAllColumnsShowFocus(true);
    setMouseTracking(true);
    header()->setSectionsMovable(false);
    app().session.stateChanged.listen(stepping_, [this](State) { // what a tip tells is old now
        if (viewport()->underMouse()) GetMainHoverTip().Hide();
    });
}

QModelIndex ListView::selectedRow() const {
    return selectionModel()->isSelected(currentIndex()) ? currentIndex().siblingAtColumn(0) : QModelIndex();
}

void ListView::select(const QModelIndex& row) {
    selectionModel()->setCurrentIndex(row, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
}

void ListView::useFixedFont() {
    setFont(look::fixedFont());
    header()->setFont(QGuiApplication::font());
}

// After a write the stop is entered again, which gives the editor the focus. The user is still at work here.
void ListView::activateByUser(const QModelIndex& cell) {
    app().attempt([&] { activateCell(cell); });
    if (app().session.state() != State::debugCommand) return;
    app().session.sessionChanged.listen(writing_, [this](bool) { writing_.end(); });
    app().session.machineChanged.listen(writing_, [this] {
        setFocus();
        writing_.end();
    });
}

void ListView::keyPressEvent(QKeyEvent* event) {
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) return QTreeView::keyPressEvent(event);
    const QModelIndex cell = selectedRow().siblingAtColumn(header()->count() - 1);
    if (cell.isValid()) activateByUser(cell);
}

void ListView::mouseDoubleClickEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    const QModelIndex cell = indexAt(event->pos());
    const bool isOnButton = cell.column() == 0 && event->pos().x() < visualRect(cell).left();
    if (isOnButton) return QTreeView::mousePressEvent(event);
    GetMainHoverTip().Hide();
    activateByUser(cell);
}

void ListView::mouseMoveEvent(QMouseEvent* event) {
    QTreeView::mouseMoveEvent(event);
    const QModelIndex cell = indexAt(event->pos());
    bool hasTip = false;
    if (cell.isValid() && !event->buttons()) com::guard([&] { hasTip = showTip(cell); });
    if (!hasTip) GetMainHoverTip().Hide();
}

bool ListView::viewportEvent(QEvent* event) {
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::Wheel:
    case QEvent::Leave: GetMainHoverTip().Hide(); break;
    default: break;
    }
    return QTreeView::viewportEvent(event);
}

void ListView::paintEvent(QPaintEvent* event) {
    QTreeView::paintEvent(event);
    if (!model()->rowCount()) paintHint(*viewport(), hint_);
}

void ListView::selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) {
    QTreeView::selectionChanged(selected, deselected);
    app().commands.update();
}

}
