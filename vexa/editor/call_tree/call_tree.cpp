#include "vexa/editor/call_tree/call_tree.h"

#include "common/look/look.h"
#include "common/look/qt_text.h"
#include "vexa/editor/call_tree/call_nodes.h"
#include "vexa/editor/tips/hover_tip.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

#include <QApplication>
#include <QBoxLayout>
#include <QGraphicsDropShadowEffect>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QToolButton>
#include <QTreeWidget>

namespace vexa {

namespace {

struct Row : QTreeWidgetItem {
    explicit Row(const CallNode& shown) : node(shown) {
        setText(0, toQt(MakeBrowserLabel(node.label, app().one<BrowserDisplayOptions>())));
        setIcon(0, codeIcon(node.image, node.isMarked));
        setChildIndicatorPolicy(node.canOpen() ? ShowIndicator : DontShowIndicator);
    }

    const CallNode node;
};

const CallNode& nodeOf(const QTreeWidgetItem& row) { return static_cast<const Row&>(row).node; }

bool leadsToCode(const QTreeWidgetItem* row) { return row && !nodeOf(*row).isGroup; }

}

// The main window owns it.
CCallTree& GetCallTree() {
    auto& tree = app().one<QPointer<CCallTree>>();
    if (!tree) tree = new CCallTree;
    return *tree;
}

QRect fitInside(QPoint corner, QSize size, QSize area, int scrollBarWidth) {
    const bool wasTooWide = size.width() > area.width();
    if (wasTooWide) size.rheight() += scrollBarWidth;
    if (size.height() > area.height()) size.rwidth() += scrollBarWidth;
    size = size.boundedTo(area);
    return {{std::clamp(corner.x(), 0, area.width() - size.width()),
             std::clamp(corner.y(), 0, area.height() - size.height())},
            size};
}

CCallTree::CCallTree() : QFrame(&app().frame()), tree_(new QTreeWidget) {
    hide();
    setFrameShape(StyledPanel);
    setAutoFillBackground(true);
    setCursor(Qt::ArrowCursor);
    auto* shadow = new QGraphicsDropShadowEffect;
    shadow->setBlurRadius(14);
    shadow->setOffset(0, 2);
    shadow->setColor({0, 0, 0, 90});
    setGraphicsEffect(shadow);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(makeCaption());
    column->addWidget(tree_, 1);

    tree_->setAccessibleName("Call Tree");
    tree_->setFrameShape(NoFrame);
    tree_->setHeaderHidden(true);
    tree_->setUniformRowHeights(true);
    tree_->setMouseTracking(true);
    tree_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    tree_->header()->setStretchLastSection(false);
    connect(tree_, &QTreeWidget::itemExpanded, [this](QTreeWidgetItem* row) { app().attempt([&] { open(*row); }); });
    connect(tree_, &QTreeWidget::itemCollapsed, [this] { fit(); });

    app()
        .commands.on(this, Command::goToCallTreeItem, [this] { goToDefinition(*tree_->currentItem()); })
        .enabledIf([this] { return leadsToCode(tree_->currentItem()); });
    app().frame().moved.listen(listening_, [this] { Hide(); });
    app().projectEvents.closing.listen(listening_, [this] {
        Hide();
        tree_->clear();
    });
}

CCallTree::~CCallTree() { qApp->removeEventFilter(this); }

QWidget* CCallTree::makeCaption() {
    auto* close = new QToolButton;
    close->setIcon(look::glyph(look::Glyph::close));
    close->setToolTip("Close");
    close->setAutoRaise(true);
    close->setFocusPolicy(Qt::NoFocus);
    connect(close, &QToolButton::clicked, this, &CCallTree::Hide);

    auto* caption = new QWidget;
    caption->setPalette(QPalette(look::colours::activeCaption, look::colours::activeCaption));
    caption->setAutoFillBackground(true);
    auto* row = new QHBoxLayout(caption);
    row->setContentsMargins(8, 1, 1, 1);
    row->addWidget(new QLabel("Call Tree"), 1);
    row->addWidget(close);
    return caption;
}

bool CCallTree::Show(QPoint onScreen, IKvSrcItem& procedure, std::function<void()> whenHidden) {
    const std::vector<CallNode> groups = callGroupsOf(procedure);
    if (groups.empty()) return false;
    Hide();
    tree_->clear();
    for (const CallNode& group : groups)
        tree_->addTopLevelItem(new Row(group));
    wanted_ = parentWidget()->mapFromGlobal(onScreen);
    whenHidden_ = std::move(whenHidden);
    formerFocus_ = QApplication::focusWidget();
    fit();
    show();
    raise();
    activateWindow(); // from a floating pane
    tree_->setFocus();
    qApp->installEventFilter(this);
    return true;
}

void CCallTree::Hide() {
    if (isHidden()) return;
    qApp->removeEventFilter(this);
    GetMainHoverTip().Hide();
    if (tree_->hasFocus() && formerFocus_) formerFocus_->setFocus();
    hide();
    if (const auto whenHidden = std::exchange(whenHidden_, {})) whenHidden();
}

void CCallTree::open(QTreeWidgetItem& row) {
    if (row.childCount() == 0)
        for (const CallNode& child : nodeOf(row).children(app().one<BrowserDisplayOptions>()))
            row.addChild(new Row(child));
    tree_->setCurrentItem(&row);
    fit();
}

// Of all rows that are not folded away.
QSize CCallTree::rowsSize() const {
    constexpr int air = 16;
    QSize size(0, 0);
    for (QTreeWidgetItem* row = tree_->topLevelItem(0); row; row = tree_->itemBelow(row)) {
        const QSize content = tree_->sizeHintForIndex(tree_->indexFromItem(row));
        const int indentation = tree_->visualItemRect(row).left() - tree_->columnViewportPosition(0);
        size = {std::max(size.width(), indentation + content.width() + air), size.height() + content.height()};
    }
    return size;
}

void CCallTree::fit() {
    const QSize caption = layout()->itemAt(0)->sizeHint(), border(2 * frameWidth(), 2 * frameWidth());
    const QSize rows = rowsSize().expandedTo({24 * fontMetrics().averageCharWidth(), 0});
    const QSize whole = rows + QSize(0, caption.height() + 2) + border;
    const QRect place =
        fitInside(wanted_, whole, parentWidget()->size(), style()->pixelMetric(QStyle::PM_ScrollBarExtent));
    // A bar that is left from a smaller size would take the room that makes it needless.
    const Qt::ScrollBarPolicy bars = place.size() == whole ? Qt::ScrollBarAlwaysOff : Qt::ScrollBarAsNeeded;
    tree_->setHorizontalScrollBarPolicy(bars);
    tree_->setVerticalScrollBarPolicy(bars);
    tree_->setColumnWidth(0, rows.width());
    setGeometry(place);
}

// Not over the lines and buttons before it.
QTreeWidgetItem* CCallTree::rowUnder(QPoint point) const {
    QTreeWidgetItem* row = tree_->itemAt(point);
    return row && tree_->visualItemRect(row).contains(point) ? row : nullptr;
}

void CCallTree::showTip(QPoint point) {
    const QTreeWidgetItem* row = rowUnder(point);
    if (!leadsToCode(row)) return GetMainHoverTip().Hide();
    const CallNode& node = nodeOf(*row);
    const bool isOverIcon = point.x() < tree_->visualItemRect(row).left() + tree_->indentation();
    GetMainHoverTip().ShowText(isOverIcon && !node.note.empty()
                                   ? plainTextAsHtml(node.note)
                                   : node.declaration(app().documents.GetActiveLanguage()));
}

void CCallTree::goToDefinition(const QTreeWidgetItem& row) {
    if (const auto place = nodeOf(row).definition()) showPlace(*place);
}

// While it is shown it sees all events: a click on what takes no focus closes it too.
bool CCallTree::eventFilter(QObject* watched, QEvent* event) {
    bool isTaken = false;
    if (watched == tree_ || watched == tree_->viewport())
        app().attempt([&] { isTaken = treeEvent(*event); });
    else if (event->type() == QEvent::MouseButtonPress && !QApplication::activePopupWidget() &&
             !rect().contains(mapFromGlobal(static_cast<QMouseEvent*>(event)->globalPosition().toPoint())))
        Hide();
    return isTaken;
}

bool CCallTree::treeEvent(QEvent& event) {
    const auto mouse = [&] { return static_cast<QMouseEvent&>(event).position().toPoint(); };
    const auto key = [&] { return static_cast<QKeyEvent&>(event).key(); };
    const auto isEscape = [&] { return key() == Qt::Key_Escape; };
    const auto isEnter = [&] { return key() == Qt::Key_Return || key() == Qt::Key_Enter; };
    const auto isAsterisk = [&] { return key() == Qt::Key_Asterisk; };
    switch (event.type()) {
    case QEvent::FocusOut:
        if (static_cast<QFocusEvent&>(event).reason() != Qt::PopupFocusReason) Hide();
        return false;
    case QEvent::ShortcutOverride: event.setAccepted(isEscape()); return isEscape();
    case QEvent::KeyPress:
        if (isEscape()) Hide();
        if (isEnter()) app().commands.run(Command::goToCallTreeItem, this);
        if (isAsterisk()) tree_->expand(tree_->currentIndex()); // not all levels: those of a recursion have no end
        return isEscape() || isEnter() || isAsterisk();
    case QEvent::MouseMove: showTip(mouse()); return false;
    case QEvent::Leave: GetMainHoverTip().Hide(); return false;
    case QEvent::MouseButtonDblClick:
        if (!leadsToCode(rowUnder(mouse()))) return false;
        goToDefinition(*rowUnder(mouse()));
        return true;
    case QEvent::ContextMenu: {
        const auto& request = static_cast<QContextMenuEvent&>(event);
        GetMainHoverTip().Hide();
        if (request.reason() == QContextMenuEvent::Keyboard || rowUnder(request.pos()))
            app().commands.showContextMenu(this, {Command::goToCallTreeItem}, request.globalPos());
        return true;
    }
    default: return false;
    }
}

}
