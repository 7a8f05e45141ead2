#include "vexa/debugger/variables/watch_view.h"

#include "system/properties.h"
#include "vexa/debugger/variables/contexts.h"
#include "vexa/editor/dialogs/watch_entry_dialog.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"
#include "vexa/shell/help/help.h"

#include <QKeyEvent>

namespace vexa {

static bool isPaused() { return app().session.state() == State::paused; }

CWatchView::CWatchView()
    : VariableView(std::make_unique<WatchRows>(app(), *app().memory),
                   "Double-click to watch a variable or an expression") {
    setHelpTopic(this, HelpTopic::watch);
    addCommands();
    app().watchList = this;
    app().projectEvents.opened.listen(
        listening_, [this] { watches().AddExpression(com::get(app().project->file(), &IPlixFile::get_WatchList)); });
    app().projectEvents.closed.listen(listening_, [this] { watches().Clear(); });
    app().database.replaced.listen(listening_, [this] { watches().forgetProgram(); });

    // Between two events the program stands in no source, and the watches take the language of the active one.
    const auto refreshInPause = [this] {
        if (isPaused()) app().attempt([this] { refreshWhenShown(); });
    };
    app().session.machineChanged.listen(listening_, refreshInPause);
    postedRefresh_.setSingleShot(true);
    postedRefresh_.callOnTimeout(refreshInPause);
    app().documents.activated.listen(listening_, [this](CVexaDocument*) {
        if (isPaused()) postedRefresh_.start();
    });
}

CWatchView::~CWatchView() { app().watchList = nullptr; }

void CWatchView::addCommands() {
    CommandRouter& commands = app().commands;
    for (QWidget* context : {static_cast<QWidget*>(nullptr), static_cast<QWidget*>(this)}) // here not the editor's word
        commands.on(context, Command::addToWatch, [this] { AddToWatch({}, true); }).byState();
    commands.on(Command::removeFromWatch, [this] { RemoveSelected(); }).enabledIf([this] {
        return !app().memory->isReading() && app().frame().isVisible() && isExpressionSelected();
    });
    commands.on(Command::clearHighlighting, [this] { watches().ClearHighlighting(); });
    app().memory->idle.listen(listening_, [] { app().commands.update(); });
}

void CWatchView::Refresh() {
    const auto& place = app().executionPoint.place();
    watches().Refresh(place ? place->scopeAddress() : KV_NONE, app().LanguageForWatches());
}

void CWatchView::AddToWatch(const std::string& expression, bool ask) {
    if (!app().project) return;
    const auto text =
        ask || expression.empty() ? CWatchEntryDlg::ask(CWatchEntryDlg::Form::add, expression) : expression;
    if (!text || text->empty() || !app().project) return;
    app().frame().pane(Command::watchPane).ShowPane(true);
    watches().AddExpression(*text);
    selectRow(watches().rowCount() - 1);
    app().project->SetModifiedFlag();
}

bool CWatchView::isExpressionSelected() const { return selectedRow().isValid() && !selectedRow().parent().isValid(); }

void CWatchView::editSelected() {
    if (!isExpressionSelected()) return;
    const QPersistentModelIndex row = selectedRow();
    const auto text = CWatchEntryDlg::ask(CWatchEntryDlg::Form::edit, std::string(watches().contextAt(row).name()));
    if (!text || !row.isValid()) return;
    const int place = row.row(), countBefore = watches().rowCount();
    watches().editExpression(size_t(place), *text);
    selectRow(watches().rowCount() > countBefore ? watches().rowCount() - 1 : place);
    app().project->SetModifiedFlag();
}

void CWatchView::RemoveSelected() {
    if (!isExpressionSelected()) return;
    const int row = selectedRow().row();
    watches().top().DeleteItems(size_t(row), 1);
    selectRow(std::min(row, watches().rowCount() - 1));
    app().project->SetModifiedFlag();
}

void CWatchView::selectRow(int row) {
    select(watches().index(row, 0));
    scrollTo(selectedRow());
}

void CWatchView::orderChanged() { app().project->SetModifiedFlag(); }

void CWatchView::activateCell(const QModelIndex& cell) {
    if (!cell.isValid()) return AddToWatch({}, true);
    if (cell.column() != VariableRows::name || cell.parent().isValid()) return VariableView::activateCell(cell);
    select(cell);
    editSelected();
}

// Elsewhere F2 goes to the next bookmark.
bool CWatchView::event(QEvent* event) {
    if (event->type() != QEvent::ShortcutOverride ||
        static_cast<QKeyEvent*>(event)->keyCombination() != QKeyCombination(Qt::Key_F2))
        return VariableView::event(event);
    event->accept();
    return true;
}

void CWatchView::keyPressEvent(QKeyEvent* event) {
    app().attempt([&] {
        switch (event->key()) {
        case Qt::Key_Insert: return AddToWatch({}, true);
        case Qt::Key_Delete: return RemoveSelected();
        case Qt::Key_F2: return editSelected();
        default: return VariableView::keyPressEvent(event);
        }
    });
}

void CWatchView::contextMenuEvent(QContextMenuEvent* event) {
    const Menu menu{
        {Command::addToWatch, "Add Watch"}, {Command::removeFromWatch, "Remove Watch"}, {}, Command::clearHighlighting};
    app().commands.showContextMenu(this, menu, event->globalPos());
}

}
