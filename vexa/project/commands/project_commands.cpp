#include "vexa/project/commands/commands.h"

#include "common/look/qt_text.h"
#include "vexa/project/dialogs/new_project_dialog.h"
#include "vexa/project/dialogs/settings_dialog.h"
#include "vexa/project/document/project_template.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"
#include "vexa/shell/widgets/type_ahead.h"

#include <QFileDialog>

namespace vexa {

namespace {

CProjectDocTemplate& projects() { return app().one<CProjectDocTemplate>(); }

bool mayLeaveProject() { return app().session.ConfirmStop() && app().SaveAllModified(); }

// The next keys are meant for a dialog, and answer no question before it.
bool mayLeaveByDialog() {
    const TypeAhead keys;
    return mayLeaveProject();
}

void OnNewProject() {
    if (!mayLeaveByDialog()) return;
    if (CNewProjectDlg dialog; dialog.run()) projects().replaceProject(dialog.projectFile());
}

// The dialog must be gone before the project opens: its list of completions outlasts its closing, and while that is
// open Qt does not notice that the main window is active again.
std::string askForProject() {
    QFileDialog dialog(&app().frame(), "Open Project",
                       toQt(settingsKey("vexapaths").text("last_project_path").value_or("")),
                       "Kavor Project files (*.kpr *.KPR);;All Files (*)");
    dialog.setFileMode(QFileDialog::ExistingFile);
    dialog.setDefaultSuffix("kpr");
    return dialog.exec() == QDialog::Accepted ? fromQt(dialog.selectedFiles().first()) : "";
}

void OnOpenProject() {
    if (!mayLeaveByDialog()) return;
    if (const std::string path = askForProject(); !path.empty() && !projects().isOpen(path))
        projects().replaceProject(path);
}

void OnCloseProject() {
    if (mayLeaveProject()) projects().CloseProject();
}

void OnProjectSettings() {
    CProjectDoc& project = *projects().document();
    CProjectSettingsDlg dialog(settingsOf(project.file()), folderOfLocation(project.file(), "project"));
    if (!dialog.run()) return;
    project.apply(dialog.settings(), dialog.address());
    project.SaveModified();
}

}

void addProjectCommands(CommandRouter& commands) {
    commands.on(Command::newProject, OnNewProject);
    commands.on(Command::openProject, OnOpenProject);
    commands.on(Command::closeProject, OnCloseProject).byState();
    commands.on(Command::projectSettings, OnProjectSettings).byState();
}

}
