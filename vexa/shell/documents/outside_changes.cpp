#include "vexa/shell/documents/outside_changes.h"

#include "common/look/message_boxes.h"
#include "common/look/qt_text.h"
#include "system/path.h"
#include "system/text.h"
#include "vexa/shell/application.h"
#include "vexa/shell/widgets/type_ahead.h"

#include <QBoxLayout>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace vexa {

namespace {

enum Answer { no = QDialog::Rejected, yes, yesToAll, noToAll };

struct Question {
    std::string path;
    bool isSingleFile = false; // after which there is none to ask about
    bool losesChanges = false;
};

// Reloading leads to the state "Edit".
const char* whatReloadEnds(State state) {
    if (isDebugging(state)) return "\nThis will end the debug session.";
    if (state == State::building) return "\nThis will cancel the build process.";
    return state == State::noProject || isAtRest(state) ? "" : "\nThis will terminate the current operation.";
}

class CReloadModDlg : public QDialog {
public:
    explicit CReloadModDlg(const Question& question) : QDialog(look::frontWindow()) {
        setWindowTitle("VEXA");
        auto* name = new QLineEdit(toQt(question.path));
        name->setReadOnly(true);
        name->setAccessibleName("File");
        name->setMinimumWidth(fontMetrics().averageCharWidth() * 70);
        auto* buttons = new QHBoxLayout;
        for (const auto& [text, answer] :
             {std::pair{"&Yes", yes}, {"Yes to &All", yesToAll}, {"&No", no}, {"No to A&ll", noToAll}}) {
            auto* button = new QPushButton(text, this);
            button->setEnabled(!question.isSingleFile || answer == yes || answer == no);
            if (answer == (question.losesChanges ? no : yes)) {
                button->setDefault(true);
                button->setFocus();
            }
            connect(button, &QPushButton::clicked, this, [this, answer = answer] { done(answer); });
            buttons->addWidget(button);
        }
        auto* column = new QVBoxLayout(this);
        column->setSpacing(12);
        column->addWidget(name);
        column->addWidget(new QLabel(
            (question.losesChanges
                 ? "It seems that this file has been modified outside of VEXA, and you have changed it here.\n"
                   "Do you want to reload it? Your changes will be lost."
                 : "It seems that this file has been modified outside of VEXA.\nDo you want to reload it?") +
            QString(whatReloadEnds(app().session.state()))));
        column->addLayout(buttons);
    }
};

}

bool mayReplaceOutsideChange(std::string_view path) {
    if (!app().preferences.TrackExternalChanges) return true;
    TypeAhead keys; // of somebody who saves in the middle of a line
    const bool mayReplace = app().user.ask(text::format("%s has been modified outside of VEXA.\n"
                                                        "Save it all the same? The other changes will be lost.",
                                                        path::fileNameOf(path)),
                                           User::Buttons::yesNo);
    keys.giveBack();
    return mayReplace;
}

void checkOutsideChanges() {
    // All new times are noted first, so that nothing is asked about twice.
    std::vector<std::pair<QPointer<CVexaDocument>, bool>> changed; // and whether a reload loses what no file has
    for (CVexaDocument* document : app().documents.all()) {
        const bool wasModified = document->IsModified();
        if (document->noticeOutsideChange()) changed.emplace_back(document, wasModified);
    }
    const bool hasProjectChanged = app().projects->noticeOutsideChange();

    int answerToAll = no;
    const auto shallReload = [&](const Question& question) {
        if (answerToAll == noToAll) return false;
        if (answerToAll == yesToAll && !question.losesChanges) return true;
        const int answer = CReloadModDlg(question).exec();
        if (answer == yesToAll || answer == noToAll) answerToAll = answer;
        return answer == yes || answer == yesToAll;
    };
    for (const auto& [document, losesChanges] : changed)
        if (document && shallReload({.path = document->path(), .losesChanges = losesChanges}) && document)
            app().documents.reload(*document);
    if (!hasProjectChanged || !app().project) return;
    if (shallReload({app().project->path(), true, app().projects->hasUnsavedSettings()}))
        (void)app().projects->ReloadProject();
    else
        app().projects->keepProject();
}

}
