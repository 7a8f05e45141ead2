#include "vexa/assistant/search/search_bar.h"

#include "common/look/qt_text.h"
#include "vexa/assistant/search/actions.h"
#include "vexa/assistant/search/query.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/views/active_editor.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

#include <QKeyEvent>
#include <QLayout>
#include <QScreen>
#include <QToolBar>

namespace vexa {

constexpr int modeCount = 3, layoutCount = 3;

static SearchOptions& options() { return app().preferences.search; }

CUstToolbar::CUstToolbar() : bar_(app().frame().searchBar()) {
    app().searchBar = this;
    addCommands();
    fillBar();
    listen();
    UpdateResultWidth();
}

CUstToolbar::~CUstToolbar() { app().searchBar = nullptr; }

void CUstToolbar::exchange(CSettingsHelper& preferences) {
    int mode = options().mode, layout = int(layout_);
    preferences("UstSearchMode", mode);
    preferences("UstLayout", layout);
    if (mode >= 0 && mode < modeCount) options().mode = SearchOptions::Mode(mode);
    if (layout >= 0 && layout < layoutCount) layout_ = UstLayout(layout);
    modeButton_.OnUpdateSearchMode();
}

void CUstToolbar::addCommands() {
    CommandRouter& commands = app().commands;
    commands.on(Command::find, [this] { focus(); });
    commands.on(&box_, Command::find, [this] { focus(); }); // without fetching the editor's word again
    commands
        .on(Command::matchCase,
            [this] {
                options().matchCase = !options().matchCase;
                RefreshEditorHighlights();
            })
        .checkedIf([] { return options().matchCase; });
    commands.on(Command::searchMode, [this] { cycleSearchMode(); });
    for (const auto& [command, mode] : {std::pair(Command::searchBeginning, SearchOptions::beginning),
                                        {Command::searchSubstring, SearchOptions::substring},
                                        {Command::searchWholeWord, SearchOptions::wholeWord}})
        commands.on(command, [this, mode = mode] { setMode(mode); }).checkedIf([mode = mode] {
            return options().mode == mode;
        });
}

void CUstToolbar::fillBar() {
    const auto addButton = [this](Command command) {
        QAction* action = app().commands.action(command);
        action->setToolTip(infoOf(command).hint);
        bar_.addAction(action);
    };
    for (const Command command : {Command::replace, Command::findNext, Command::findPrevious})
        addButton(command);
    bar_.addWidget(&modeButton_);
    addButton(Command::matchCase);
    bar_.addWidget(&box_);
    auto* margin = new QWidget;
    margin->setFixedWidth(2);
    bar_.addWidget(margin);
}

void CUstToolbar::listen() {
    connect(&box_, &QLineEdit::textChanged, this, [this] {
        app().commands.update();
        if (box_.hasFocus()) app().attempt([this] { search(); });
    });
    box_.entered.listen(listening_, [this] { search(); });
    box_.left.listen(listening_, [this] {
        if (!popup_.hasMenuOpen()) popup_.dismiss();
    });
    box_.keyPressed.listen(listening_, [this](QKeyEvent& event) { event.setAccepted(takeKey(event)); });
    popup_.chosen.listen(listening_, [this](const SearchAction& action) {
        box_.AddToHistory();
        perform(action);
    });
    retryTimer_.setSingleShot(true);
    retryTimer_.setInterval(50);
    retryTimer_.callOnTimeout([this] { app().attempt([this] { addCodeItems(); }); });

    connect(&bar_, &QToolBar::topLevelChanged, &box_, &QLineEdit::setReadOnly);
    bar_.installEventFilter(this);
    app().frame().moved.listen(listening_, [this] {
        popup_.dismiss();
        UpdateResultWidth(); // it may be on another screen now
    });
    app().preferencesChanged.listen(listening_, [this] { UpdateResultWidth(); });
    app().projectEvents.opened.listen(listening_, [this] { popup_.dismiss(); });
    app().projectEvents.closing.listen(listening_, [this] { popup_.dismiss(); });
}

bool CUstToolbar::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::Move || event->type() == QEvent::Hide) popup_.dismiss();
    return false;
}

std::string CUstToolbar::text() { return fromQt(box_.text().replace(QChar::Nbsp, ' ')); }

void CUstToolbar::setText(const std::string& text) { box_.setText(toQt(text)); }

void CUstToolbar::focus() {
    if (!box_.isVisible()) revealBox();
    if (box_.hasFocus())
        search();
    else
        app().frame().focus(box_);
    box_.selectAll();
}

// In a narrow window the bar needs a row of its own.
void CUstToolbar::revealBox() {
    const auto layOut = [this] {
        app().frame().layout()->activate();
        bar_.layout()->activate();
    };
    bar_.show();
    layOut();
    if (box_.isVisible()) return;
    app().frame().insertToolBarBreak(&bar_);
    layOut();
}

void CUstToolbar::findNext(bool forwards) {
    popup_.dismiss();
    findAgain(text(), forwards);
}

void CUstToolbar::cycleSearchMode() { setMode(SearchOptions::Mode((options().mode + 1) % modeCount)); }

std::string CUstToolbar::query() { return fromQt(toQt(text()).trimmed()); }

bool CUstToolbar::isLineNumber() {
    const std::string digits = query();
    return app().documents.GetActiveDocument() && !digits.empty() &&
           digits.find_first_not_of("0123456789") == digits.npos;
}

void CUstToolbar::search() {
    RunQuery();
    markInEditor();
}

void CUstToolbar::RunQuery() {
    popup_.isEntered = false;
    popup_.showResults(
        collect(), {query(), layout_, room().VisibleRowCount(), isLineNumber(), app().preferences.isAdvanced}, room());
}

// No event follows every kind of parse, so a busy code browser is asked again.
SearchResults CUstToolbar::collect() {
    retryTimer_.stop();
    SearchResults results;
    if (query().empty()) return results;
    SearchQuery search(query(), results);
    search.SearchProjectFiles();
    if (isBrowserIdle())
        search.SearchCodeItems();
    else
        retryTimer_.start();
    search.SearchLocals();
    return results;
}

void CUstToolbar::addCodeItems() {
    if (popup_.isHidden()) return;
    if (!popup_.hasMenuOpen() && isBrowserIdle())
        popup_.completeResults(collect());
    else
        retryTimer_.start();
}

PopupRoom CUstToolbar::room() const {
    const QRect workArea = box_.screen()->availableGeometry(), box(box_.mapToGlobal(QPoint()), box_.size());
    const bool isAtTop = bar_.isFloating() ? box.center().y() < workArea.center().y()
                                           : app().frame().toolBarArea(&bar_) == Qt::TopToolBarArea;
    return {workArea, box, isAtTop, minimumWidth_};
}

void CUstToolbar::UpdateResultWidth() {
    minimumWidth_ = box_.screen()->size().width() * options().UstResultMinWidth / 100;
}

bool CUstToolbar::takeKey(const QKeyEvent& event) {
    if (popup_.isEntered && popup_.takeKey(event.key())) return true;
    switch (event.key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter: OnEnterPressed(!(event.modifiers() & Qt::ShiftModifier)); break;
    case Qt::Key_Escape:
        if (popup_.isHidden()) app().documents.FocusActiveView();
        popup_.dismiss();
        break;
    case Qt::Key_PageUp: SwitchLayout(1); break;
    case Qt::Key_PageDown: SwitchLayout(-1); break;
    case Qt::Key_Up: enterResults(-1); break;
    case Qt::Key_Down: enterResults(1); break;
    default: return false;
    }
    return true;
}

void CUstToolbar::enterResults(int direction) {
    if (popup_.isHidden()) RunQuery();
    if (!std::exchange(popup_.isEntered, true)) box_.AddToHistory();
    popup_.moveCurrent(direction);
}

void CUstToolbar::OnEnterPressed(bool forwards) {
    popup_.dismiss();
    box_.AddToHistory();
    if (isLineNumber()) return perform({SearchAction::goToLine, query()});
    if (text().empty() || !GetActiveEditor()) return;
    if (findInActiveEditor(text(), forwards))
        app().documents.FocusActiveView();
    else
        tellNotFound();
}

void CUstToolbar::SwitchLayout(int direction) {
    layout_ = UstLayout((int(layout_) + direction + layoutCount) % layoutCount);
    RunQuery();
}

void CUstToolbar::setMode(SearchOptions::Mode mode) {
    options().mode = mode;
    modeButton_.OnUpdateSearchMode();
    RefreshEditorHighlights();
}

void CUstToolbar::markInEditor() {
    if (CSourceEditCtrlBase* editor = GetActiveEditor()) editor->HighlightMatches(text());
}

void CUstToolbar::RefreshEditorHighlights() {
    markInEditor();
    popup_.dismiss();
    box_.clearFocus();
    app().documents.FocusActiveView();
    app().commands.update();
}

}
