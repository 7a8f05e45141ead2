#include "vexa/editor/views/view_base.h"

#include "common/look/qt_text.h"
#include "vexa/editor/control/colours.h"
#include "vexa/editor/control/view_settings.h"
#include "vexa/editor/dialogs/goto_dialog.h"
#include "vexa/editor/dialogs/replace_dialog.h"
#include "vexa/editor/views/active_editor.h"
#include "vexa/editor/views/markers.h"
#include "vexa/editor/views/printing.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/corner_buttons.h"
#include "vexa/shell/frame/main_frame.h"

#include <QBoxLayout>
#include <QContextMenuEvent>

namespace vexa {

using Editor = CSourceEditCtrlBase;

CSourceViewBase::CSourceViewBase(CVexaDocument& document, Editor* editor) : document_(document), editor_(*editor) {
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(editor);
    setFocusProxy(editor);
    editor->setAccessibleName(toQt(fileNameOf(document.item())));
    editor->setFrameShape(QFrame::StyledPanel);
    editor->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn); // it carries marks
    addCornerButtons(editor, PreferencesPage::editor);
    defineMarkers(*editor);

    editor->mayEdit = [self = QPointer(this)] {
        if (!app().CanEditDocument(&self->document_.item()) || !self) return false;
        if (self->editor_.GetReadOnly()) self->SetReadOnly(false);
        return true;
    };
    connect(editor, &Editor::SCN_UPDATEUI, this, &CSourceViewBase::editorUpdated);
    editor->changing.listen(listening_, [this](const Editor::Change& change) {
        tellOfLineEdit();
        const int length = change.range.length();
        const bool isReplacedWhole = editor_.GetLength() == (change.isInsertion ? 0 : length);
        if (isReplacedWhole) return;
        app().navigation.TextChanged(document_.path(), change.range.start, change.isInsertion ? length : -length);
        changeStart_ = change.range.start;
        lineCount_ = editor_.GetLineCount();
    });
    editor->edited.listen(listening_, [this](int) { tellOfLineEdit(); });
    app().documents.activated.listen(listening_, [this](CVexaDocument* active) {
        if (active != &document_) return;
        editor_.highlightLastMatches();
        showCaretInStatusBar();
    });
    animation_.callOnTimeout([this] { animate(); });
    addEditCommands();
    addFindCommands();
}

// Changes that weren't saved are gone with their lines. What was saved may have been undone since.
CSourceViewBase::~CSourceViewBase() {
    editor_.disconnect(this);
    for (const auto& [canStep, step] :
         {std::pair(Editor::SCI_CANUNDO, Editor::SCI_UNDO), {Editor::SCI_CANREDO, Editor::SCI_REDO}})
        while (editor_.send(Editor::SCI_GETMODIFY) && editor_.send(canStep))
            editor_.send(step);
    tellOfLineEdit();
}

// How many lines a change brings shows when it is made.
void CSourceViewBase::tellOfLineEdit() {
    const auto start = std::exchange(changeStart_, std::nullopt);
    const int growth = start ? editor_.GetLineCount() - lineCount_ : 0;
    if (!growth) return;
    const int line = editor_.LineFromPosition(*start);
    const bool isInside = editor_.PositionFromLine(line) < *start;
    app().output->followEdit({document_.path(), line, isInside, std::max(-growth, 0), std::max(growth, 0)});
}

void CSourceViewBase::addEditCommands() {
    const auto on = [this](Command command, auto method) -> CommandRouter::Handler& {
        return app().commands.on(this, command, std::bind_front(method, &editor_));
    };
    const auto hasSelection = [this] { return editor_.hasSelection(); };
    on(Command::copy, &Editor::Copy).enabledIf(hasSelection);
    on(Command::cut, &Editor::Cut).enabledIf(hasSelection);
    on(Command::paste, &Editor::Paste).enabledIf([this] { return editor_.CanPaste(); });
    on(Command::undo, &Editor::Undo).enabledIf([this] { return editor_.CanUndo(); });
    on(Command::redo, &Editor::Redo).enabledIf([this] { return editor_.CanRedo(); });
    on(Command::selectAll, &Editor::SelectAll);
    app().commands.on(this, Command::print, [this] { askAndPrint(editor_, document_.path()); });
}

void CSourceViewBase::addFindCommands() {
    CommandRouter& commands = app().commands;
    const auto find = [this] {
        if (const std::string text = GetEditorSelectionOrWord(); !text.empty()) app().searchBar->setText(text);
        app().searchBar->focus();
    };
    commands.on(this, Command::find, find);
    for (const bool forwards : {true, false}) {
        const auto findAgain = [forwards] { app().searchBar->findNext(forwards); };
        commands.on(this, forwards ? Command::findNext : Command::findPrevious, findAgain).enabledIf([] {
            return !app().searchBar->text().empty();
        });
        commands.on(this, forwards ? Command::findNextSelection : Command::findPreviousSelection, [=] {
            find();
            findAgain();
            app().documents.FocusActiveView();
        });
    }
    commands.on(this, Command::replace, ShowReplaceDialog);
    commands.on(this, Command::goToLine, [this] { GoToLineDialog(); });
}

void CSourceViewBase::GoToLineDialog() {
    const QPointer self(this);
    const auto line = CGotoDlg::askLine(editor_.GetCurrentLine() + 1, editor_.GetLineCount());
    if (!line || !self) return;
    FollowCaret();
    editor_.GotoLine(int(std::clamp(*line, 1u, uint32_t(editor_.GetLineCount()))) - 1);
    AddNavigationPoint();
    CentreCaretLineNearEdge();
    app().documents.FocusActiveView();
}

// The markers' images are made for one screen's pixels.
bool CSourceViewBase::event(QEvent* event) {
    if (event->type() == QEvent::ScreenChangeInternal) defineMarkers(editor_);
    return QWidget::event(event);
}

// A right click beside the selection moves the caret, since the commands are about what stands there.
void CSourceViewBase::contextMenuEvent(QContextMenuEvent* event) {
    QPoint onScreen = event->globalPos();
    if (event->reason() == QContextMenuEvent::Mouse) {
        const QPoint point = editor_.viewport()->mapFromGlobal(onScreen);
        const int position = int(editor_.send(Editor::SCI_POSITIONFROMPOINT, point.x(), point.y()));
        if (position < editor_.selection().start || position > editor_.selection().end) editor_.MoveCaret(position);
    } else {
        onScreen = editor_.viewport()->mapToGlobal(editor_.PointFromPosition(editor_.GetCurrentPos()));
        onScreen.ry() += editor_.TextHeight();
    }
    app().commands.showContextMenu(&editor_, contextMenu(), onScreen);
}

Menu CSourceViewBase::contextMenu() const {
    using enum Command;
    return {undo, redo, {}, cut, copy, paste, {}, selectAll};
}

void CSourceViewBase::ApplySettings() {
    editor_.ApplySettings();
    defineMarkers(editor_);
    UpdateCurrentLineMarker();
}

void CSourceViewBase::SetReadOnly(bool isReadOnly) {
    editor_.SetReadOnlyLook(isReadOnly);
    defineMarkers(editor_);
}

void CSourceViewBase::editorUpdated(int what) {
    if (!(what & (Editor::SC_UPDATE_CONTENT | Editor::SC_UPDATE_SELECTION))) return;
    UpdateCurrentLineMarker();
    if (app().documents.GetActiveDocument() != &document_) return;
    showCaretInStatusBar();
    if (what & Editor::SC_UPDATE_SELECTION && editor_.language()) FollowCaret();
    const std::array enabled{editor_.hasSelection(), editor_.CanUndo(), editor_.CanRedo()};
    if (std::exchange(editCommands_, enabled) != enabled) app().commands.update();
}

void CSourceViewBase::showCaretInStatusBar() {
    app().frame().status().SetLineColumn(editor_.GetCurrentLine() + 1, editor_.GetCaretColumn() + 1);
}

// Each move of the marker repaints the whole window, so it stays where it is right.
void CSourceViewBase::UpdateCurrentLineMarker() {
    const int line = editor_.LineFromPosition(editor_.GetAnchor());
    const bool isWanted = GetSourceViewSettings().HighlightCurrentLine &&
                          !editor_.HasMarker(line, marker::executionLine) &&
                          !editor_.HasMarker(line, marker::callerLine);
    if (isWanted ? editor_.HasMarker(line, marker::currentLine) : !isCurrentLineMarked_) return;
    editor_.MarkerDeleteAll(marker::currentLine);
    if (isWanted) editor_.MarkerAdd(line, marker::currentLine);
    isCurrentLineMarked_ = isWanted;
}

void CSourceViewBase::CentreCaretLineNearEdge() {
    constexpr int edge = 5; // lines
    const int line = editor_.GetCurrentLine(), first = editor_.GetFirstVisibleLine();
    if (line < first + edge || line > first + editor_.LinesOnScreen() - edge) editor_.CentreLine(line);
}

void CSourceViewBase::StartCurrentLineAnimation() {
    editor_.MarkerDeleteAll(marker::flash);
    editor_.MarkerAdd(editor_.GetCurrentLine(), marker::flash);
    animationStep_ = 0;
    animation_.start(15);
    animate();
}

void CSourceViewBase::animate() {
    constexpr int lastStep = 50;
    if (animationStep_ > lastStep) {
        animation_.stop();
        return editor_.MarkerDeleteAll(marker::flash);
    }
    const auto& colours = GetSourceViewSettings().Colors;
    editor_.send(Editor::SCI_MARKERSETBACK, marker::flash,
                 BlendColors(colours[CSourceViewSettings::currentLineAnimation],
                             colours[CSourceViewSettings::currentLine], float(animationStep_++), lastStep));
    editor_.viewport()->update();
}

CNavigationHistory::Place CSourceViewBase::caretPlace() const {
    return {document_.path(), editor_.GetCurrentPos(), editor_.GetCurrentLine()};
}

void CSourceViewBase::AddNavigationPoint() { app().navigation.Add(caretPlace()); }
void CSourceViewBase::FollowCaret() const { app().navigation.Follow(caretPlace(), editor_.LinesOnScreen()); }

void ApplyEditorSettingsToAllViews() {
    for (CVexaDocument* document : app().documents.all())
        if (auto* view = dynamic_cast<CSourceViewBase*>(document->view())) view->ApplySettings();
}

}
