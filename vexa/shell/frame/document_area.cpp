#include "vexa/shell/frame/document_area.h"

#include "common/look/look.h"
#include "common/look/qt_text.h"
#include "vexa/shell/application.h"
#include "vexa/shell/widgets/file_icons.h"

#include <QApplication>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QRubberBand>
#include <QTabBar>
#include <QTabWidget>
#include <QToolButton>

namespace vexa {

static CVexaDocument* documentShownBy(const QWidget* widget) {
    for (CVexaDocument* document : app().documents.all())
        if (widget && (document->view() == widget || document->view()->isAncestorOf(widget))) return document;
    return nullptr;
}

static void bringToFront(const QWidget* view) {
    if (CVexaDocument* document = documentShownBy(view))
        app().attempt([&] { app().documents.OpenItem(document->item()); });
}

static void closeDocument(const QWidget* view) {
    app().commands.runFirst([&] {
        if (CVexaDocument* document = documentShownBy(view)) app().documents.close(*document);
    });
}

DocumentArea::DocumentArea() {
    setChildrenCollapsible(false);
    CVexaDocManager& documents = app().documents;
    documents.opened.listen(
        listening_, [this](CVexaDocument& document) { addTab(activeGroup_ ? *activeGroup_ : *addGroup(0), document); });
    documents.closing.listen(listening_, [this](CVexaDocument& document) { removeTab(document); });
    documents.titleChanged.listen(listening_, [this](CVexaDocument& document) { nameTab(document); });
    documents.activated.listen(listening_, [this](CVexaDocument* document) {
        if (document) (activeGroup_ = groupOf(*document))->setCurrentWidget(document->view());
    });
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
        CVexaDocument* document = count() > 1 ? documentShownBy(now) : nullptr;
        if (document) app().attempt([&] { app().documents.activate(document); });
    });
}

QTabWidget* DocumentArea::addGroup(int index) {
    auto* group = new QTabWidget;
    group->setDocumentMode(true);
    group->setMovable(true);
    group->setTabsClosable(true);
    group->setElideMode(Qt::ElideNone);
    connect(
        group, &QTabWidget::tabCloseRequested, this, [group](int tab) { closeDocument(group->widget(tab)); },
        Qt::QueuedConnection);
    connect(group, &QTabWidget::tabBarClicked, this, [group](int tab) { bringToFront(group->widget(tab)); });
    group->tabBar()->setFocusPolicy(Qt::NoFocus);
    group->tabBar()->setSelectionBehaviorOnRemove(QTabBar::SelectPreviousTab); // when one is dragged away
    group->tabBar()->installEventFilter(this);
    // The wheel and Ctrl+Tab change the tab, too.
    connect(group, &QTabWidget::currentChanged, this, [group] { bringToFront(group->currentWidget()); });

    auto* list = new QToolButton;
    list->setToolTip("Open files");
    list->setAutoRaise(true);
    list->setFocusPolicy(Qt::NoFocus);
    list->setIcon(look::icon("arrow-down"));
    connect(list, &QToolButton::clicked, this, [list] {
        app().commands.showContextMenu(list, {MenuEntry::openDocuments}, list->mapToGlobal(list->rect().bottomLeft()));
    });
    group->setCornerWidget(list);
    insertWidget(index, group);
    return activeGroup_ = group;
}

QTabWidget* DocumentArea::groupOf(const CVexaDocument& document) const {
    for (int index = 0; index < count(); ++index)
        if (widget(index)->isAncestorOf(document.view())) return static_cast<QTabWidget*>(widget(index));
    return nullptr;
}

void DocumentArea::addTab(QTabWidget& group, CVexaDocument& document) {
    const QSignalBlocker quiet(group);
    group.setTabToolTip(group.addTab(document.view(), fileIcon(document.path()), {}),
                        toQt(document.path()).toHtmlEscaped().prepend("<nobr>"));
    nameTab(document);
}

void DocumentArea::nameTab(CVexaDocument& document) {
    if (QTabWidget* group = groupOf(document))
        group->setTabText(group->indexOf(document.view()), toQt(document.title()).replace("&", "&&"));
}

void DocumentArea::removeTab(CVexaDocument& document) {
    QTabWidget* group = groupOf(document);
    const QSignalBlocker quiet(group);
    group->removeTab(group->indexOf(document.view()));
    if (group->count()) return;
    document.view()->setParent(window());
    group->setParent(nullptr);
    group->deleteLater(); // its tab may be what the user has clicked
    if (activeGroup_ == group) activeGroup_ = static_cast<QTabWidget*>(widget(0));
}

DocumentArea::Destination DocumentArea::destinationAt(QPoint point) const {
    const QRect all = rect();
    const auto allows = [&](Qt::Orientation way) { return count() == 1 || orientation() == way; };
    const int across = all.width() / 2, down = all.height() / 2;
    if (allows(Qt::Horizontal) && point.x() > all.width() * 4 / 5)
        return {nullptr, Qt::RightEdge, all.adjusted(across, 0, 0, 0)};
    if (allows(Qt::Horizontal) && point.x() < all.width() / 8)
        return {nullptr, Qt::LeftEdge, all.adjusted(0, 0, -across, 0)};
    if (allows(Qt::Vertical) && point.y() > all.height() * 4 / 5)
        return {nullptr, Qt::BottomEdge, all.adjusted(0, down, 0, 0)};
    for (int index = 0; index < count(); ++index)
        if (widget(index)->geometry().contains(point))
            return {static_cast<QTabWidget*>(widget(index)), {}, widget(index)->geometry()};
    return {activeGroup_, {}, activeGroup_->geometry()};
}

void DocumentArea::moveDocument(CVexaDocument& document, QPoint point) {
    auto [group, edge, area] = destinationAt(point);
    if (group == groupOf(document) || app().documents.all().size() == 1) return;
    removeTab(document);
    if (!group) {
        setOrientation(edge == Qt::BottomEdge ? Qt::Vertical : Qt::Horizontal);
        group = addGroup(edge == Qt::LeftEdge ? 0 : count());
        setSizes(QList<int>(count(), std::max(width(), height())));
    }
    addTab(*group, document);
    (activeGroup_ = group)->setCurrentWidget(document.view());
    bringToFront(document.view());
}

// The mouse on the tab bars. A tab that is dragged along its own bar only changes its place there.
bool DocumentArea::eventFilter(QObject* watched, QEvent* event) {
    auto* bar = qobject_cast<QTabBar*>(watched);
    auto* group = bar ? static_cast<QTabWidget*>(bar->parentWidget()) : nullptr;
    if (group && event->type() == QEvent::ContextMenu) {
        app().commands.showContextMenu(bar, documentTabMenu(), static_cast<QContextMenuEvent*>(event)->globalPos());
        return true;
    }
    const bool isMove = event->type() == QEvent::MouseMove, isRelease = event->type() == QEvent::MouseButtonRelease;
    if (!group || (!isMove && !isRelease)) return QSplitter::eventFilter(watched, event);

    const auto& mouse = *static_cast<QMouseEvent*>(event);
    const QPoint point = bar->mapTo(this, mouse.pos());
    const bool isAway = !bar->rect().adjusted(0, -20, 40, 20).contains(mouse.pos()) && rect().contains(point);
    delete std::exchange(preview_, nullptr);
    if (isMove && isAway && mouse.buttons() & Qt::LeftButton) {
        preview_ = new QRubberBand(QRubberBand::Rectangle, window());
        preview_->setGeometry(destinationAt(point).area.translated(mapTo(window(), QPoint())));
        preview_->show();
    } else if (isRelease && isAway && mouse.button() == Qt::LeftButton) {
        if (CVexaDocument* document = documentShownBy(group->currentWidget()))
            QTimer::singleShot(0, document, [=, this] { moveDocument(*document, point); });
    } else if (isRelease && mouse.button() == Qt::MiddleButton) {
        Q_EMIT group->tabCloseRequested(bar->tabAt(mouse.pos()));
        return true; // newer tab bars would ask again, and close the next one too
    }
    return false;
}

// An empty area says how to fill it.
void DocumentArea::paintEvent(QPaintEvent*) {
    if (count()) return;
    QPainter painter(this);
    painter.fillRect(rect(), look::colours::window.darker(104));
    painter.setPen(look::colours::quietText);
    const int line = fontMetrics().height() * 2;
    QRect row(0, height() / 2 - line, width() / 2, line);
    const auto commands =
        app().project ? std::array{Command::find, Command::run} : std::array{Command::newProject, Command::openProject};
    for (const Command command : commands) {
        painter.drawText(row, Qt::AlignRight | Qt::AlignVCenter | Qt::TextHideMnemonic, infoOf(command).text);
        painter.drawText(row.translated(row.width() + line, 0), Qt::AlignVCenter, infoOf(command).keys);
        row.translate(0, line);
    }
}

}
