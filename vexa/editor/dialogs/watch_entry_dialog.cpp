#include "vexa/editor/dialogs/watch_entry_dialog.h"

#include "vexa/editor/control/source_edit_ctrl.h"
#include "vexa/shell/application.h"
#include "vexa/shell/widgets/balloon_tip.h"

#include <QKeyEvent>
#include <QLabel>

namespace vexa {

std::optional<std::string> CWatchEntryDlg::ask(Form form, std::string_view text) {
    CWatchEntryDlg dialog(form, text);
    return dialog.exec() == Accepted ? std::optional(dialog.editor_->GetText()) : std::nullopt;
}

CWatchEntryDlg::CWatchEntryDlg(Form form, std::string_view text)
    : FormDialog(form == Form::add ? "Add to Watch List" : "Edit Watch Entry"),
      editor_(new CSourceEditCtrl(app().languages[codeLanguageOf(app().documents.GetActiveLanguage().kind)])) {
    auto* caption = new QLabel(QString(form == Form::add ? "Enter comma-separated names and/or expressions"
                                                         : "Variable or expression to watch") +
                               " (<a href=\"help\">?</a>):");
    CToolTipHelper::AddBalloonTip(caption, "Watch",
                                  "A watch entry can be a variable name, an object property or a simple expression. "
                                  "Function calls and expressions that modify values are not supported.");
    add(caption);
    add(editor_);

    editor_->setAccessibleName("Expression");
    editor_->setFrameShape(QFrame::StyledPanel);
    editor_->send(CScintillaCtrl::SCI_SETHSCROLLBAR, false);
    editor_->send(CScintillaCtrl::SCI_SETVSCROLLBAR, false);
    editor_->send(CScintillaCtrl::SCI_SETEXTRAASCENT, 3);
    editor_->send(CScintillaCtrl::SCI_SETEXTRADESCENT, 3);
    editor_->send(CScintillaCtrl::SCI_SETMARGINLEFT, 0, 4);
    editor_->setFixedHeight(editor_->TextHeight() + 2 * editor_->frameWidth());
    editor_->load(text);
    editor_->SelectAll();
    editor_->installEventFilter(this);
}

void CWatchEntryDlg::showEvent(QShowEvent* event) {
    FormDialog::showEvent(event);
    editor_->setFocus();
}

// Tab leaves the field, as it does any other.
bool CWatchEntryDlg::eventFilter(QObject* watched, QEvent* event) {
    if (watched != editor_ || event->type() != QEvent::KeyPress) return FormDialog::eventFilter(watched, event);
    const int key = static_cast<QKeyEvent*>(event)->key();
    return (key == Qt::Key_Tab || key == Qt::Key_Backtab) && focusNextPrevChild(key == Qt::Key_Tab);
}

}
