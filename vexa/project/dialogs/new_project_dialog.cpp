#include "vexa/project/dialogs/new_project_dialog.h"

#include "common/look/look.h"
#include "common/look/qt_text.h"
#include "vexa/core/agreements.h"
#include "vexa/core/scope_exit.h"
#include "vexa/project/dialogs/icon_file.h"
#include "vexa/project/dialogs/new_project_events.h"
#include "vexa/shell/application.h"
#include "vexa/shell/help/help.h"
#include "vexa/shell/widgets/folder_dialog.h"

#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

namespace vexa {

namespace {

NewProjectEvents& events() { return app().one<NewProjectEvents>(); }

auto whileCovered() {
    events().covered(true);
    return ScopeExit([] { events().covered(false); });
}

std::string projectsFolder() { return CPlatformPaths::asFolder(app().preferences.ProjectsPath); }

std::string lastLocation() {
    const std::string stored = settingsKey("vexapaths").text("project_dir").value_or("");
    return stored.empty() ? projectsFolder() : stored;
}

void rememberLocation(const std::string& location) {
    storeSettings([&] {
        settings::Key key = settingsKey("vexapaths");
        if (location == projectsFolder())
            key.removeValue("project_dir");
        else
            key.set("project_dir", location);
    });
}

// "~/work", "lamps", "/srv/projects"
std::string fullLocation(const QLineEdit& field) {
    return CPlatformPaths::asFolder(path::full(typedPath(field), projectsFolder()));
}

}

CNewProjectDlg::CNewProjectDlg()
    : ProjectDialog("New Project"), templateList_(new QListWidget), name_(new QLineEdit),
      location_(new QLineEdit(toQt(lastLocation()))), address_(new QLineEdit),
      browse_(newButton("Browse", [this] { browseLocation(); })),
      select_(newButton("Select", [this] { selectTarget(); })) {
    setHelpTopic(this, HelpTopic::newProject);
    addRow("Platform:", platform_);
    addRow("Source library set:", librarySet_);
    addRow("Available project types:", templateList_);
    addRow("Project name:", name_);
    addRow("Location:", location_, browse_);
    addRow("Transport:", transport_);
    addRow("Target address:", address_, select_);
    templateList_->setIconSize({16, 16});
    templateList_->setMaximumHeight(fontMetrics().height() * 11);
    firstFocus = name_;
    if (!platform_->SelectByName("SIMULATOR")) platform_->setCurrentIndex(0);

    const auto enableOk = [this] { okButton().setEnabled(!missingField()); };
    connect(name_, &QLineEdit::textChanged, this, enableOk);
    connect(location_, &QLineEdit::textChanged, this, enableOk);
    connect(templateList_, &QListWidget::itemSelectionChanged, this, enableOk);
    connect(templateList_, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
    connect(platform_, &QComboBox::currentIndexChanged, this, [this] { platformChanged(); });
    connect(transport_, &QComboBox::currentIndexChanged, this, [this] { transportChanged(); });
    platformChanged();
    enableOk();
}

void CNewProjectDlg::showEvent(QShowEvent* event) {
    ProjectDialog::showEvent(event);
    app().attempt(
        [this] { events().shown(*this, {platform_, templateList_, name_, location_, browse_, &okButton()}); });
}

void CNewProjectDlg::done(int result) {
    app().attempt(events().ended);
    ProjectDialog::done(result);
}

void CNewProjectDlg::platformChanged() {
    fillTemplates();
    transport_->Fill(platform_->selected(), !address_->text().isEmpty());
    transportChanged();
}

void CNewProjectDlg::transportChanged() {
    select_->setEnabled(transport_->canBrowse());
    if (!project_.transport.empty()) project_.addresses[project_.transport] = fromQt(address_->text());
    project_.transport = transport_->GetSelectedName();
    if (!project_.transport.empty()) address_->setText(toQt(project_.addresses[project_.transport]));
}

void CNewProjectDlg::fillTemplates() {
    templateList_->clear();
    templates_ = platform_->selected() ? listTemplates(*platform_->selected()) : std::vector<ProjectTemplate>();
    for (const ProjectTemplate& entry : templates_) {
        const QIcon icon = entry.icon.empty() ? look::icon("project-development") : readIcon(entry.icon);
        auto* item = new QListWidgetItem(icon, toQt(entry.name), templateList_);
        item->setSizeHint({0, fontMetrics().height() * 3 / 2});
        if (!entry.description.empty())
            item->setToolTip("<nobr>" + toQt(entry.description).toHtmlEscaped() + "</nobr>");
    }
    templateList_->setCurrentRow(0);
}

void CNewProjectDlg::browseLocation() {
    const auto covered = whileCovered();
    BrowseFolderIntoEdit(*location_, "Browse for Project Folder");
}

void CNewProjectDlg::selectTarget() {
    const auto covered = whileCovered();
    const auto chosen = transport_->browse(fromQt(address_->text()));
    if (!chosen) return;
    address_->setText(toQt(*chosen));
    address_->setFocus();
}

QWidget* CNewProjectDlg::missingField() const {
    if (!platform_->selected()) return platform_;
    if (name_->text().isEmpty()) return name_;
    if (location_->text().isEmpty()) return location_;
    return templateList_->selectedItems().isEmpty() ? templateList_ : nullptr;
}

bool CNewProjectDlg::takeInput() {
    events().ended();
    if (QWidget* field = missingField()) return refuse(field);
    project_.name = fromQt(name_->text());
    if (!isProjectName(project_.name)) {
        app().user.tellUnder("New Project", "Invalid project name");
        return refuse(name_);
    }
    if (!transport_->takesAddress(fromQt(address_->text()))) return refuse(address_);
    project_.source = templates_[size_t(templateList_->currentRow())];
    project_.location = fullLocation(*location_);
    project_.platform = platform_->GetSelectedName();
    project_.librarySet = librarySet_->GetSelectedName();
    project_.addresses[project_.transport] = fromQt(address_->text());

    const Creation creation = createProject(project_, app().user);
    if (creation == Creation::declined) return refuse(name_);
    if (creation == Creation::failed) return refuse(templateList_);
    rememberLocation(project_.location);
    for (const auto& [transport, address] : project_.addresses)
        addChosenTarget(address);
    return true;
}

}
