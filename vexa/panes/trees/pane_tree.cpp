#include "vexa/panes/trees/pane_tree.h"

#include "common/look/look.h"
#include "vexa/editor/tips/hover_tip.h"
#include "vexa/shell/application.h"

#include <QKeyEvent>
#include <QPainter>

namespace vexa {

PaneTree::PaneTree(const QString& hint) : hint_(hint) {
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setIndentation(fontMetrics().height());
    setEditTriggers(NoEditTriggers);
    setMouseTracking(true);
    connect(this, &QTreeWidget::itemSelectionChanged, [] { app().commands.update(); });
}

QRect PaneTree::textRect(QTreeWidgetItem& row) const {
    const QModelIndex index = indexFromItem(&row);
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    option.rect = visualRect(index);
    option.features |= QStyleOptionViewItem::HasDecoration | QStyleOptionViewItem::HasDisplay;
    QRect text = style()->subElementRect(QStyle::SE_ItemViewItemText, &option, this);
    text.setRight(std::min(text.right(), option.rect.left() + sizeHintForIndex(index).width()));
    return text;
}

void PaneTree::keyPressEvent(QKeyEvent* event) {
    hideTip();
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) return QTreeWidget::keyPressEvent(event);
    if (currentItem() && state() != EditingState) app().attempt([this] { activate(*currentItem()); });
}

// On the button that expands a row it is a second click.
void PaneTree::mouseDoubleClickEvent(QMouseEvent* event) {
    QTreeWidgetItem* row = itemAt(event->pos());
    if (event->button() != Qt::LeftButton || !row || event->pos().x() < visualItemRect(row).left())
        return mousePressEvent(event);
    setCurrentItem(row);
    app().attempt([&] { activate(*row); });
}

void PaneTree::contextMenuEvent(QContextMenuEvent* event) {
    const bool isByKey = event->reason() == QContextMenuEvent::Keyboard;
    QTreeWidgetItem* row = isByKey ? currentItem() : itemAt(event->pos());
    const QPoint place = isByKey && row ? viewport()->mapToGlobal(textRect(*row).bottomLeft()) : event->globalPos();
    app().attempt([&] {
        if (const Menu menu = menuFor(row); !menu.empty()) app().commands.showContextMenu(this, menu, place);
    });
}

bool PaneTree::viewportEvent(QEvent* event) {
    switch (event->type()) {
    case QEvent::MouseMove:
        if (const auto* move = static_cast<QMouseEvent*>(event); !move->buttons()) hover(move->pos());
        break;
    case QEvent::MouseButtonPress:
    case QEvent::Wheel:
    case QEvent::Leave: hideTip(); break;
    default: break;
    }
    return QTreeWidget::viewportEvent(event);
}

void PaneTree::hover(QPoint point) {
    constexpr int gap = 5;
    QTreeWidgetItem* row = itemAt(point);
    const QRect text = row ? textRect(*row) : QRect();
    if (!row || point.x() < visualItemRect(row).left() || point.x() > text.right()) return hideTip();
    const QRect anchor = text.translated(viewport()->mapToGlobal(QPoint())).adjusted(0, -gap, 0, gap);
    try {
        if (showTip(*row, point.x() < text.left(), anchor)) {
            hasTip_ = true;
            return;
        }
    } catch (const com::ComError&) { // a message for every move of the mouse would be worse than no tip
    }
    hideTip();
}

void PaneTree::hideTip() {
    if (std::exchange(hasTip_, false)) GetMainHoverTip().Hide();
}

void PaneTree::paintEvent(QPaintEvent* event) {
    QTreeWidget::paintEvent(event);
    if (topLevelItemCount()) return;
    QPainter painter(viewport());
    painter.setPen(look::colours::disabledText);
    painter.drawText(viewport()->rect().adjusted(8, 0, -8, 0), Qt::AlignCenter | Qt::TextWordWrap, hint_);
}

}
