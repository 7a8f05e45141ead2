#include "vexa/editor/views/source_view.h"

#include "system/properties.h"
#include "system/text.h"
#include "vexa/core/running/line_copies.h"
#include "vexa/editor/control/comments.h"
#include "vexa/editor/control/source_edit_ctrl.h"
#include "vexa/editor/text/words.h"
#include "vexa/editor/views/markers.h"
#include "vexa/shell/application.h"
#include "vexa/shell/help/help.h"

namespace vexa {

using Editor = CSourceEditCtrlBase;

CSourceView::CSourceView(CVexaDocument& document, IPlixSourceItem& item, const LanguageDefinition& language)
    : CSourceViewBase(document, new CSourceEditCtrl(language, &item)), item_(item), lineMarks_(editor(), item),
      parseMarks_(editor(), item) {
    addCommands();
    app().executionPoint.changed.listen(listening_, [this] { markExecutionPoint(); });

    // Queued, because they may tell the user something, and the component is in the middle of a click.
    const auto toggleBreakpoint = [this](int position) {
        app().attempt([&] { app().breakpoints.toggle(item_, editor().LineFromPosition(position)); });
    };
    connect(&editor(), &Editor::SCN_MARGINCLICK, this, toggleBreakpoint, Qt::QueuedConnection);
    const auto showInstructions = [this](int, int, int modifiers) {
        if (!(modifiers & Editor::SCMOD_CTRL) || !isBuilt(app().session.state())) return;
        app().attempt([&] {
            if (const auto address = addressOfCaretLine()()) app().disassembly->ShowInDisassembly(*address);
        });
    };
    connect(&editor(), &Editor::SCN_DOUBLECLICK, this, showInstructions, Qt::QueuedConnection);
}

// "#if" has another page than "if".
static std::string helpKeyword(const Editor& editor) {
    const std::string line = editor.GetLine(editor.GetCurrentLine());
    const bool isBefore = editor.GetCharAt(editor.GetCurrentPos()) == '#';
    const TextRange word = wordAround(line, editor.GetCaretColumn() + isBefore);
    std::string_view before = std::string_view(line).substr(0, size_t(word.start));
    if (const size_t code = before.rfind("<?"); code != before.npos) before.remove_prefix(code + 2);
    const bool isDirective = text::trim(before) == "#";
    return isDirective ? '#' + line.substr(size_t(word.start), size_t(word.length())) : editor.selectionOrWord();
}

void CSourceView::addCommands() {
    const auto on = [this](Command command, std::function<void()> run) -> CommandRouter::Handler& {
        return app().commands.on(this, command, std::move(run));
    };
    // Ctrl+K is for searching in browsers, and empties a line's rest in fields: from there it would change the source.
    const auto isInUse = [this] { return isAncestorOf(app().commands.lastFocus()); };
    on(Command::comment, [this] { Comment(editor()); }).enabledIf(isInUse);
    on(Command::uncomment, [this] { Uncomment(editor()); }).enabledIf(isInUse);
    on(Command::toggleBookmark, [this] { lineMarks_.ToggleBookmark(editor().GetCurrentLine()); });
    on(Command::toggleBreakpoint, [this] { app().breakpoints.toggle(item_, editor().GetCurrentLine()); });
    on(Command::runToCursor, [this] { app().session.RunToCursor(addressOfCaretLine()); }).enabledIf([] {
        return app().session.CanRunToCursor();
    });
    on(Command::jumpToCursor, [this] {
        if (const auto address = addressOfCaretLine()()) app().session.SetRegisterValue(registerPc, *address);
    }).enabledIf([] { return app().session.state() == State::stopped; });
    on(Command::contextHelp, [this] { ShowHelpKeyword(helpKeyword(editor()), editor().language()->kind); });
}

// The line is that of now; the address is looked up when it is wanted, which may be after a build.
std::function<std::optional<uint32_t>()> CSourceView::addressOfCaretLine() const {
    return [path = document_.path(), line = editor().GetCurrentLine()] {
        const auto code = app().database.lineFrom(path, line);
        return code ? std::optional(addressInThisCopy(app(), *code)) : std::nullopt;
    };
}

Menu CSourceView::contextMenu() const { return editorMenu(isMachineKnown(app().session.state())); }

void CSourceView::ApplySettings() {
    CSourceViewBase::ApplySettings();
    parseMarks_.MarkDelimiters();
}

void CSourceView::MarkJumpLine(int line) {
    ClearJumpMarker();
    editor().MarkerAdd(line, marker::jumpTarget);
}

void CSourceView::ClearJumpMarker() { editor().MarkerDeleteAll(marker::jumpTarget); }

void CSourceView::markExecutionPoint() {
    for (const int which : {marker::executionArrow, marker::executionLine, marker::callerLine})
        editor().MarkerDeleteAll(which);
    const auto& place = app().executionPoint.place();
    if (place && place->item.get() == &item_) {
        editor().MarkerAdd(place->line->line, place->isCallerFrame ? marker::callerLine : marker::executionLine);
        if (!place->isCallerFrame) editor().MarkerAdd(place->line->line, marker::executionArrow);
    }
    UpdateCurrentLineMarker();
}

}
