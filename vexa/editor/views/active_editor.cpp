#include "vexa/editor/views/active_editor.h"

#include "vexa/editor/control/source_edit_ctrl.h"
#include "vexa/editor/views/view_base.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

#include <QToolBar>

namespace vexa {

CSourceEditCtrlBase* editorOf(const CVexaDocument* document) {
    auto* view = document ? dynamic_cast<CSourceViewBase*>(document->view()) : nullptr;
    return view ? &view->editor() : nullptr;
}

CSourceEditCtrl* sourceEditorOf(const CVexaDocument* document) {
    return dynamic_cast<CSourceEditCtrl*>(editorOf(document));
}

CSourceEditCtrlBase* GetActiveEditor() { return editorOf(app().documents.GetActiveDocument()); }

// While the output or the search bar has the focus, what stands there is meant.
std::string GetEditorSelectionOrWord() {
    const QWidget* focus = app().commands.lastFocus();
    if (app().frame().searchBar().isAncestorOf(focus))
        if (const std::string text = app().searchBar->text(); !text.empty()) return text;
    const auto* output = dynamic_cast<const CScintillaCtrl*>(app().output);
    if (output && output == focus)
        if (const std::string text = output->selectionOrWord(); !text.empty()) return text;
    CVexaDocument* active = app().documents.GetActiveDocument();
    return active ? active->selectionOrWord() : "";
}

void GoToLineInActiveEditor(int line) {
    CVexaDocument* active = app().documents.GetActiveDocument();
    if (!active) return;
    active->RememberCaret();
    active->showLine(line, {.centre = true});
}

}
