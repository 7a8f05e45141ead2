#include "vexa/panes/trees/multi_tree.h"

#include <QApplication>
#include <QKeyEvent>
#include <QRubberBand>

namespace vexa {

CMultiTree::CMultiTree(const QString& hint)
    : PaneTree(hint), band_(new QRubberBand(QRubberBand::Rectangle, viewport())) {
    setSelectionMode(ExtendedSelection);
    connect(this, &QTreeWidget::itemCollapsed, [this](QTreeWidgetItem* parent) { deselectChildren(*parent); });
}

std::vector<QTreeWidgetItem*> CMultiTree::GetSelectedList() {
    std::vector<QTreeWidgetItem*> rows;
    for (QTreeWidgetItemIterator row(this, QTreeWidgetItemIterator::Selected); *row; ++row)
        rows.push_back(*row);
    return rows;
}

void CMultiTree::deselectChildren(QTreeWidgetItem& parent) {
    if (parent.childCount() == 0) return;
    const QItemSelection children(indexFromItem(parent.child(0)), indexFromItem(parent.child(parent.childCount() - 1)));
    selectionModel()->select(children, QItemSelectionModel::Deselect);
    for (int index = 0; index < parent.childCount(); ++index)
        deselectChildren(*parent.child(index));
    if (currentItem() && currentItem()->parent() == &parent) {
        const bool wasScrolling = hasAutoScroll();
        setAutoScroll(false); // which would open the way to the new caret
        setCurrentItem(&parent, 0, QItemSelectionModel::NoUpdate);
        setAutoScroll(wasScrolling);
    }
}

// Esc is the band's, and stops no session.
bool CMultiTree::event(QEvent* event) {
    if (event->type() != QEvent::ShortcutOverride || !bandStart_) return PaneTree::event(event);
    event->setAccepted(static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape);
    return true;
}

void CMultiTree::keyPressEvent(QKeyEvent* event) {
    if (event->key() != Qt::Key_Escape || !bandStart_) return PaneTree::keyPressEvent(event);
    endBand();
    stopAutoScroll();
    setState(NoState);
    clearSelection();
}

void CMultiTree::mousePressEvent(QMouseEvent* event) {
    PaneTree::mousePressEvent(event);
    QTreeWidgetItem* row = itemAt(event->pos());
    const bool isOnExpandButton = row && row->childCount() && event->pos().x() < visualItemRect(row).left();
    if (event->button() == Qt::LeftButton && !isOnExpandButton) bandStart_ = event->pos() + scrolledBy();
}

// The view selects, and scrolls, by itself; the band only shows what it does.
void CMultiTree::mouseMoveEvent(QMouseEvent* event) {
    if (!event->buttons()) return PaneTree::mouseMoveEvent(event);
    if (!bandStart_) return;
    const QPoint start = *bandStart_ - scrolledBy();
    if (band_->isHidden() && (event->pos() - start).manhattanLength() < QApplication::startDragDistance()) return;
    PaneTree::mouseMoveEvent(event);
    band_->setGeometry(QRect(start, event->pos()).normalized());
    band_->show();
}

void CMultiTree::mouseReleaseEvent(QMouseEvent* event) {
    PaneTree::mouseReleaseEvent(event);
    endBand();
}

void CMultiTree::endBand() {
    bandStart_.reset();
    band_->hide();
}

}
