#include "vexa/debugger/lists/tree_list.h"

#include "vexa/shell/application.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QScrollBar>
#include <QToolTip>

namespace vexa {

CTreeListCtrl::CTreeListCtrl(std::unique_ptr<CTreeListCtrlImpl> items, const QString& hint)
    : ListView(hint), items_(std::move(items)) {
    fitting_.setSingleShot(true);
    fitting_.callOnTimeout([this] { fitColumns(); });
    setModel(items_.get());
    header()->setStretchLastSection(false);
    header()->setResizeContentsPrecision(0); // only the rows that show
    header()->setDefaultSectionSize(fontMetrics().horizontalAdvance('0') * 17);
    connect(header(), &QHeaderView::sectionResized,
            [this](int column, int, int width) { isCut_[column] = width < neededWidth(column); });
    connect(verticalScrollBar(), &QScrollBar::valueChanged, &fitting_, qOverload<>(&QTimer::start));
    connect(this, &QTreeView::expanded,
            [this](const QModelIndex& row) { app().attempt([&] { items_->itemAt(row).setExpanded(true); }); });
    connect(this, &QTreeView::collapsed, [this](const QModelIndex& row) { items_->itemAt(row).setExpanded(false); });
}

void CTreeListCtrl::activateCell(const QModelIndex& cell) {
    const QModelIndex row = cell.siblingAtColumn(0);
    if (row.isValid() && items_->hasChildren(row)) setExpanded(row, !isExpanded(row));
}

void CTreeListCtrl::keyPressEvent(QKeyEvent* event) {
    const QModelIndex row = selectedRow();
    const bool hasChildren = row.isValid() && items_->hasChildren(row);
    const auto goTo = [this](const QModelIndex& other) {
        if (other.isValid()) select(other);
    };
    switch (event->key()) {
    case Qt::Key_Left: return hasChildren && isExpanded(row) ? collapse(row) : goTo(row.parent());
    case Qt::Key_Right:
    case Qt::Key_Asterisk: // which elsewhere opens all levels: those behind a pointer have no end
        if (hasChildren) isExpanded(row) ? goTo(items_->index(0, 0, row)) : expand(row);
        return;
    default: return ListView::keyPressEvent(event);
    }
}

void CTreeListCtrl::mousePressEvent(QMouseEvent* event) {
    ListView::mousePressEvent(event);
    const QModelIndex cell = indexAt(event->pos());
    pressed_ = event->button() == Qt::LeftButton && !cell.parent().isValid() ? cell : QModelIndex();
    pressedAt_ = event->pos();
}

void CTreeListCtrl::mouseMoveEvent(QMouseEvent* event) {
    if (!pressed_.isValid() || !(event->buttons() & Qt::LeftButton)) return ListView::mouseMoveEvent(event);
    isDragging_ |= (event->pos() - pressedAt_).manhattanLength() >= QApplication::startDragDistance();
    if (isDragging_) dragTo(indexAt(event->pos()));
}

void CTreeListCtrl::dragTo(const QModelIndex& target) {
    const bool isAllowed = target.isValid() && !target.parent().isValid();
    viewport()->setCursor(isAllowed ? Qt::SizeVerCursor : Qt::ForbiddenCursor);
    if (!isAllowed || target.row() == pressed_.row()) return;
    items_->top().moveChild(size_t(pressed_.row()), size_t(target.row()));
    select(pressed_);
    orderChanged();
}

void CTreeListCtrl::mouseReleaseEvent(QMouseEvent* event) {
    pressed_ = QModelIndex();
    isDragging_ = false;
    viewport()->unsetCursor();
    ListView::mouseReleaseEvent(event);
}

// A cell that is cut off tells its whole text.
bool CTreeListCtrl::viewportEvent(QEvent* event) {
    if (event->type() != QEvent::ToolTip) return ListView::viewportEvent(event);
    const auto* help = static_cast<QHelpEvent*>(event);
    const QModelIndex cell = indexAt(help->pos());
    const QRect area = visualRect(cell);
    if (cell.isValid() && sizeHintForIndex(cell).width() > area.width())
        QToolTip::showText(help->globalPos(), "<p style='white-space:pre'>" + cell.data().toString().toHtmlEscaped(),
                           viewport(), area);
    return true;
}

// The selection doesn't hide a row's colour.
void CTreeListCtrl::drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& row) const {
    QStyleOptionViewItem shown = option;
    if (const QVariant colour = row.data(Qt::ForegroundRole); colour.isValid())
        shown.palette.setColor(QPalette::HighlightedText, colour.value<QColor>());
    ListView::drawRow(painter, shown, row);
}

// For a range Qt would measure each of its cells, and an array may have thousands. Their buttons change with the bytes
// only for a string, whose row is told by itself.
void CTreeListCtrl::dataChanged(const QModelIndex& first, const QModelIndex& last, const QList<int>&) {
    if (first.row() == last.row()) ListView::dataChanged(first, first);
    viewport()->update();
    fitting_.start();
}

void CTreeListCtrl::updateGeometries() {
    ListView::updateGeometries();
    fitting_.start();
}

int CTreeListCtrl::neededWidth(int column) const {
    return std::max(sizeHintForColumn(column), header()->sectionSizeHint(column));
}

// All but the last only grow, so that they don't jump from step to step. One that the user has made too narrow stays.
void CTreeListCtrl::fitColumns() {
    const int last = header()->count() - 1, margin = fontMetrics().height();
    for (int column = 0; column < last; ++column)
        if (const int needed = neededWidth(column); needed > columnWidth(column) && !isCut_[column])
            setColumnWidth(column, needed + margin);
    const int rest = viewport()->width() - header()->sectionPosition(last);
    setColumnWidth(last, std::max(neededWidth(last), rest));
}

}
