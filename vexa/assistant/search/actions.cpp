#include "vexa/assistant/search/actions.h"

#include "common/look/qt_text.h"
#include "vexa/assistant/chat/chat.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/control/view_settings.h"
#include "vexa/editor/views/active_editor.h"
#include "vexa/panes/searching/find_in_files.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"
#include "vexa/shell/help/help.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLabel>

namespace vexa {
namespace {

class CUstFindDlg : public QDialog {
public:
    CUstFindDlg() : QDialog(&app().frame()) {
        setWindowTitle("VEXA");
        always->setChecked(true);
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        auto* column = new QVBoxLayout(this);
        column->setSizeConstraint(QLayout::SetFixedSize);
        column->setContentsMargins(20, 18, 20, 14);
        column->setSpacing(14);
        column->addWidget(new QLabel("The specified text was not found."));
        column->addWidget(always);
        column->addWidget(buttons);
        buttons->setFocus();
    }

    QCheckBox* const always = new QCheckBox("Always show this message");
};

}

void perform(const SearchAction& action) {
    CVexaDocManager& documents = app().documents;
    switch (action.kind) {
    case SearchAction::openFile:
        if (documents.OpenDocumentByPath(action.place.path)) documents.FocusActiveView();
        break;
    case SearchAction::goToDefinition: showPlace(action.place); break;
    case SearchAction::findInThisFile:
        if (const CVexaDocument* document = documents.GetActiveDocument())
            CFindInFilesDlg::Search(action.text, searchBarOptions(), document->path());
        break;
    case SearchAction::findInAllFiles: CFindInFilesDlg::Search(action.text, searchBarOptions(), {}); break;
    case SearchAction::addToWatch: app().watchList->AddToWatch(action.text, false); break;
    case SearchAction::openInDocs: ShowHelpKeyword(action.text); break;
    case SearchAction::findNext:
        if (findAgain(action.text, true)) documents.FocusActiveView();
        break;
    case SearchAction::goToLine:
        GoToLineInActiveEditor(int(std::clamp<int64_t>(text::leadingNumber(action.text), 1, INT_MAX) - 1));
        documents.FocusActiveView();
        break;
    case SearchAction::showInBrowser: app().projectBrowser->showItem(action.text, action.place.path); break;
    case SearchAction::askInChat:
        ShowAssistantPane(true);
        assistant().AnswerChatLine(toQt(action.text));
        break;
    case SearchAction::showAll:
    case SearchAction::goBack: break; // the results turn their pages themselves
    }
}

bool findInActiveEditor(const std::string& text, bool forwards) {
    CSourceEditCtrlBase* editor = GetActiveEditor();
    return editor &&
           (forwards ? editor->FindNext(text, searchBarOptions()) : editor->FindPrevious(text, searchBarOptions()));
}

static void flashNotFound() { app().frame().status().FlashMessage("The specified text was not found"); }

bool findAgain(const std::string& text, bool forwards) {
    const bool isFound = findInActiveEditor(text, forwards);
    if (!isFound && GetActiveEditor()) flashNotFound();
    return isFound;
}

void tellNotFound() {
    bool& showsMessage = app().preferences.ShowFindMessage;
    if (!showsMessage) return flashNotFound();
    CUstFindDlg dialog;
    showsMessage = dialog.exec() != QDialog::Accepted || dialog.always->isChecked();
    storeSettings([&] { CSettingsHelper(CSettingsHelper::save)("ShowFindMessage", showsMessage); });
}

}
