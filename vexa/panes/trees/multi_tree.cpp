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

// Shift selects all between two rows in place of what was selected; with Ctrl, it adds them.
QItemSelectionModel::SelectionFlags CMultiTree::selectionCommand(const QModelIndex& index, const QEvent* event) const {
    using enum QItemSelectionModel::SelectionFlag;
    if (!event) return ClearAndSelect | Rows; // of a row that was found by typing
    const auto command = PaneTree::selectionCommand(index, event);
    const bool adds = static_cast<const QInputEvent*>(event)->modifiers() & Qt::ControlModifier;
    return isRange(command) && !adds ? command | Clear : command;
}

// The band has the same flag.
bool CMultiTree::isRange(QItemSelectionModel::SelectionFlags command) const {
    return command & QItemSelectionModel::Current && state() != DragSelectingState;
}

// A range begins at the caret, and goes on from its beginning for as long as nothing else moves the caret.
void CMultiTree::prepareRange() {
    if (currentIndex() != rangeEnd_) rangeStart_ = currentIndex();
}

// By itself the view would begin at its last click, wherever the caret is, and even where that row can't be seen.
void CMultiTree::setSelection(const QRect& area, QItemSelectionModel::SelectionFlags command) {
    rangeEnd_ = isRange(command) ? currentIndex() : QModelIndex();
    if (!isRange(command)) return PaneTree::setSelection(area, command);
    QModelIndex start = rangeStart_.isValid() ? rangeStart_ : rangeEnd_;
    while (visualRect(start).isEmpty() && start.parent().isValid())
        start = start.parent();
    if (!(command & QItemSelectionModel::Clear)) command &= ~QItemSelectionModel::Current; // what is added stays
    PaneTree::setSelection({visualRect(start).center(), visualRect(rangeEnd_).center()}, command);
}

// Esc is the band's, and stops no session.
bool CMultiTree::event(QEvent* event) {
    if (event->type() != QEvent::ShortcutOverride || !bandStart_) return PaneTree::event(event);
    event->setAccepted(static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape);
    return true;
}

void CMultiTree::keyPressEvent(QKeyEvent* event) {
    if (event->key() != Qt::Key_Escape || !bandStart_) {
        prepareRange();
        return PaneTree::keyPressEvent(event);
    }
    endBand();
    stopAutoScroll();
    setState(NoState);
    clearSelection();
}

void CMultiTree::mousePressEvent(QMouseEvent* event) {
    prepareRange();
    PaneTree::mousePressEvent(event);
    QTreeWidgetItem* row = itemAt(event->pos());
    const bool isOnExpandButton = row && row->childCount() && event->pos().x() < visualItemRect(row).left();
    const bool isEndOfRange = row && event->modifiers() & Qt::ShiftModifier;
    if (event->button() == Qt::LeftButton && !isOnExpandButton && !isEndOfRange)
        bandStart_ = event->pos() + scrolledBy();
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

// Shift then goes on from the row where the band began.
void CMultiTree::mouseReleaseEvent(QMouseEvent* event) {
    PaneTree::mouseReleaseEvent(event);
    const QModelIndex start = band_->isVisible() ? indexAt(*bandStart_ - scrolledBy()) : QModelIndex();
    if (start.isValid()) {
        rangeStart_ = start;
        rangeEnd_ = currentIndex();
    }
    endBand();
}

void CMultiTree::endBand() {
    bandStart_.reset();
    band_->hide();
}

}
