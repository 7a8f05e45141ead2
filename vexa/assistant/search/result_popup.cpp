#include "vexa/assistant/search/result_popup.h"

#include "common/look/qt_text.h"
#include "common/look/typed_text.h"
#include "vexa/assistant/search/query.h"
#include "vexa/editor/tips/hover_tip.h"
#include "vexa/shell/application.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QKeyEvent>
#include <QMenu>

namespace vexa {
namespace {

constexpr int padding = 4; // above the first row and below the last

// Left leads back to the row, and typing to the box. The second half of a double click on the row, which comes here,
// chooses the default action.
class ActionMenu : public QMenu {
public:
    ActionMenu(QWidget* results, QWidget& box, QRect row) : QMenu(results), box_(box), row_(row) {}

private:
    void keyPressEvent(QKeyEvent* event) override {
        const bool isTyped = isPrintable(event->text()) || event->key() == Qt::Key_Backspace;
        if (!isTyped && event->key() != Qt::Key_Left) return QMenu::keyPressEvent(event);
        close();
        if (isTyped) QApplication::sendEvent(&box_, event);
    }

    void mousePressEvent(QMouseEvent* event) override {
        const bool isOnRow = !rect().contains(event->pos()) && row_.contains(event->globalPosition().toPoint());
        if (!isOnRow || event->button() != Qt::LeftButton || doubleClick_.hasExpired())
            return QMenu::mousePressEvent(event);
        setAttribute(Qt::WA_NoMouseReplay);
        close();
        defaultAction()->trigger();
    }

    QWidget& box_;
    const QRect row_;
    const QDeadlineTimer doubleClick_{QApplication::doubleClickInterval()};
};

}

CUstHtmlWnd::CUstHtmlWnd(QWidget& box) : QListView(&box), box_(box) {
    setWindowFlags(Qt::ToolTip | Qt::WindowDoesNotAcceptFocus);
    setAttribute(Qt::WA_ShowWithoutActivating);
    setAccessibleName("Search results");
    setFocusPolicy(Qt::NoFocus);
    setContextMenuPolicy(Qt::PreventContextMenu);
    setCursor(Qt::ArrowCursor);
    setMouseTracking(true);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setUniformItemSizes(true);
    setViewportMargins(0, padding, 0, padding);
    QPalette colours = palette();
    colours.setBrush(QPalette::Window, colours.base()); // of the padding
    setPalette(colours);
    setModel(&model_);
    setItemDelegate(&delegate_);
}

void CUstHtmlWnd::showResults(SearchResults results, const PageRequest& request, const PopupRoom& room) {
    if (request.query.empty()) return dismiss();
    request_ = request;
    room_ = room;
    expandedGroup_.reset();
    results_ = std::move(results);
    lastMouse_ = QCursor::pos();
    LoadPage();
    show();
}

void CUstHtmlWnd::completeResults(SearchResults results) {
    const int current = currentIndex().row();
    const std::string html = currentRow() ? currentRow()->html : "";
    results_ = std::move(results);
    LoadPage();
    const std::vector<ResultRow>& rows = model_.rows();
    if (current < 0) return;
    const auto same = std::find_if(rows.begin() + std::min(current, model_.rowCount()), rows.end(),
                                   [&](const ResultRow& row) { return row.html == html; });
    if (same == rows.end())
        moveCurrent(1);
    else
        setCurrentIndex(model_.index(int(same - rows.begin())));
}

void CUstHtmlWnd::LoadPage() {
    GetMainHoverTip().Hide();
    model_.setRows(expandedGroup_ ? ShowAllOfGroup(results_, request_.layout, *expandedGroup_)
                                  : BuildPage(results_, request_));
    const int border = 2 * frameWidth();
    setGeometry(room_.place(delegate_.contentSize(fontMetrics()) + QSize(border, border + 2 * padding)));
    scrollToTop();
}

void CUstHtmlWnd::dismiss() {
    if (isHidden()) return;
    if (menu_) menu_->close();
    hide();
    GetMainHoverTip().Hide();
    model_.setRows({});
    results_ = {};
}

const ResultRow* CUstHtmlWnd::currentRow() const {
    return currentIndex().isValid() ? &model_.rows()[size_t(currentIndex().row())] : nullptr;
}

QRect CUstHtmlWnd::currentRowOnScreen() const {
    return visualRect(currentIndex()).translated(viewport()->mapToGlobal(QPoint()));
}

// From the box, Down leads to the first entry and Up to the last.
void CUstHtmlWnd::moveCurrent(int direction) {
    const int from = currentRow() ? currentIndex().row() : direction > 0 ? -1 : model_.rowCount();
    for (int row = from + direction; row >= 0 && row < model_.rowCount(); row += direction)
        if (model_.rows()[size_t(row)].kind == ResultRow::entry) return setCurrentIndex(model_.index(row));
    if (direction < 0) scrollToTop(); // to the first title
}

bool CUstHtmlWnd::takeKey(int key) {
    const ResultRow* row = currentRow();
    if (!row) return false;
    switch (key) {
    case Qt::Key_Return:
    case Qt::Key_Enter: run(row->hit ? actionsOf(*row->hit).front() : *row->action); return true;
    case Qt::Key_Right:
        if (row->hit) openMenu(*row->hit, std::nullopt);
        return true;
    case Qt::Key_Left:
        if (expandedGroup_) run({SearchAction::goBack});
        return true;
    default: return false;
    }
}

// A list that opens or scrolls under a resting mouse leaves the current row to the keys.
void CUstHtmlWnd::mouseMoveEvent(QMouseEvent* event) {
    const QPoint onScreen = event->globalPosition().toPoint();
    if (std::exchange(lastMouse_, onScreen) != onScreen) pointAt(event->pos());
}

void CUstHtmlWnd::mousePressEvent(QMouseEvent* event) { pointAt(event->pos()); }

void CUstHtmlWnd::mouseReleaseEvent(QMouseEvent* event) {
    const ResultRow* row = currentRow();
    if (!row || indexAt(event->pos()) != currentIndex()) return;
    isEntered = true;
    if (row->hit)
        openMenu(*row->hit, event->globalPosition().toPoint());
    else if (event->button() == Qt::LeftButton)
        run(*row->action);
}

void CUstHtmlWnd::pointAt(QPoint position) {
    if (const QModelIndex index = indexAt(position); index.flags() & Qt::ItemIsEnabled) setCurrentIndex(index);
}

void CUstHtmlWnd::openMenu(const SearchHit& hit, std::optional<QPoint> click) {
    GetMainHoverTip().Hide();
    const QRect row = currentRowOnScreen();
    if (menu_) menu_->close();
    menu_ = new ActionMenu(this, box_, row);
    connect(menu_, &QMenu::aboutToHide, this, [this] {
        if (QMenu* menu = std::exchange(menu_, nullptr)) closedMenu_.reset(menu);
    });
    for (const SearchAction& action : actionsOf(hit))
        menu_->addAction(toQt(labelOf(action)).replace("&", "&&"), this, [this, action] { run(action); });
    menu_->setDefaultAction(menu_->actions().front());
    // Beside the results where the screen has room, else over their right end; never under the mouse.
    menu_->popup(click ? QPoint(click->x() + 8, row.bottom()) : row.topRight());
    if (!click) menu_->setActiveAction(menu_->defaultAction());
}

void CUstHtmlWnd::run(SearchAction action) {
    if (action.kind == SearchAction::showAll) {
        showAllRow_ = currentIndex().row();
        expandedGroup_ = action.group;
        LoadPage();
        moveCurrent(1);
    } else if (action.kind == SearchAction::goBack) {
        expandedGroup_.reset();
        LoadPage();
        const QModelIndex before = model_.index(showAllRow_);
        if (before.flags() & Qt::ItemIsEnabled)
            setCurrentIndex(before);
        else
            moveCurrent(1);
    } else {
        dismiss();
        app().attempt([&] { chosen(action); });
    }
}

void CUstHtmlWnd::currentChanged(const QModelIndex& current, const QModelIndex& previous) {
    QListView::currentChanged(current, previous);
    if (isVisible()) app().attempt([this] { ShowItemHoverTip(); });
}

void CUstHtmlWnd::ShowItemHoverTip() {
    GetMainHoverTip().Hide();
    if (!isBrowserIdle()) return;
    const SearchHit* hit = currentRow() ? currentRow()->hit : nullptr;
    if (!hit || hit->kind == SearchHit::file) return;
    GetMainHoverTip().ShowForSourceItem(
        hit->name, hit->kind == SearchHit::local ? std::optional(hit->place) : std::nullopt,
        app().documents.GetActiveLanguage(), currentRowOnScreen().adjusted(40, -10, 0, 10));
}

}
