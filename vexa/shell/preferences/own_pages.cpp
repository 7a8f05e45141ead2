#include "vexa/shell/preferences/own_pages.h"

#include "common/look/qt_text.h"
#include "system/files.h"
#include "vexa/shell/application.h"
#include "vexa/shell/widgets/folder_dialog.h"

#include <QCheckBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>

namespace vexa {

namespace {

constexpr const char* skipVersionCheck = "KVLOADER_SKIP_PLATFORM_VERSION_CHECK";

bool refuse(std::string_view message) {
    app().user.tell(message);
    return false;
}

bool isUsableFolder(const std::string& folder, const char* name) {
    const bool isUsable =
        !folder.empty() && SUCCEEDED(com::guard([&] { files::makeFolders(folder); })) && files::isFolder(folder);
    return isUsable || refuse(text::format("The path for \"%s\" seems to be invalid.", name));
}

// Leaves no file that wasn't there.
bool tryToWrite(const std::string& path) {
    const bool isThere = files::exists(path);
    try {
        files::append(path, "");
        if (!isThere) files::remove(files::target(path)); // and not a link to it
        return true;
    } catch (const errors::SystemError& error) {
        return refuse(error.what());
    }
}

class CPreferencesPageGeneral : public CPreferencesPageBase {
public:
    CPreferencesPageGeneral() {
        projects_ = addFolder("Default User Project Location:", "My Projects Folder", settings_.ProjectsPath);
        platforms_ = addFolder("Platforms Location:", "Platforms Folder", settings_.platforms.GetConfigured());
        ownPlatforms_ = addCheckBox("Check for platforms folder within the current project directory first",
                                    settings_.UsePlatformsFromCurrentProject);
        findMessage_ = addCheckBox("Display the \"Not found\" message for searches within the current file",
                                   settings_.ShowFindMessage);
        cornerButtons_ = addCheckBox("Show corner buttons (leading to this dialog) in panes", settings_.CornerButtons);
        reopen_ = addCheckBox("Reopen last project on start-up", settings_.ReopenLastProject);
        if (!settings_.isAdvanced) return;
        trace_ = addCheckBox("Trace communications", settings_.pcmtrace);
        tracePolling_ = addCheckBox("Trace polling", settings_.pcmtracepolling);
        checkVersions_ =
            addCheckBox("Check KvOS && platform versions (env)", !qEnvironmentVariableIsSet(skipVersionCheck));
        checkVersions_->setToolTip(QString("Override the environment variable ") + skipVersionCheck);
        addRow("UST W: ", resultWidth_ = new QLineEdit(QString::number(settings_.search.UstResultMinWidth)));
    }

    void showDefaults() override {
        projects_->setText(toQt(settings_.defaultProjectsPath));
        platforms_->setText(toQt(settings_.defaultPlatformsPath));
        for (QCheckBox* box : {ownPlatforms_, cornerButtons_, reopen_})
            box->setChecked(true);
        findMessage_->setChecked(settings_.ShowFindMessage);
        if (!settings_.isAdvanced) return;
        trace_->setChecked(false);
        tracePolling_->setChecked(false);
        resultWidth_->setText(QString::number(SearchOptions().UstResultMinWidth));
    }

    bool apply() override {
        const std::string projects = typedPath(*projects_), platforms = typedPath(*platforms_);
        if (!isUsableFolder(projects, "My Projects") || !isUsableFolder(platforms, "Platforms")) return false;
        applyPlatforms(CPlatformPaths::asFolder(platforms));
        settings_.ProjectsPath = CPlatformPaths::asFolder(projects);
        settings_.ShowFindMessage = findMessage_->isChecked();
        settings_.CornerButtons = cornerButtons_->isChecked();
        settings_.ReopenLastProject = reopen_->isChecked();
        return !settings_.isAdvanced || applyAdvanced();
    }

private:
    QLineEdit* addFolder(const QString& caption, const QString& title, const std::string& folder) {
        auto* field = new QLineEdit(toQt(folder));
        field->setAccessibleName(caption);
        auto* label = new QLabel(caption);
        label->setBuddy(field);
        addRow(label);
        addRow(withBrowseButton(field, [=] { BrowseFolderIntoEdit(*field, title); }));
        return field;
    }

    void applyPlatforms(const std::string& folder) {
        const bool usesOwn = ownPlatforms_->isChecked();
        if (app().project &&
            (folder != settings_.platforms.GetConfigured() || usesOwn != settings_.UsePlatformsFromCurrentProject))
            app().user.tell("The platforms directory has been changed.\nIn order for this change to take effect you "
                            "must re-open the current project.",
                            User::Sign::information);
        settings_.platforms.SetConfigured(folder);
        settings_.UsePlatformsFromCurrentProject = usesOwn;
        const std::string own = usesOwn && app().project ? app().project->GetPlatformsFolder() : "";
        settings_.platforms.SetCurrent(own.empty() ? folder : own);
    }

    bool applyAdvanced() {
        const auto width = numberIn(resultWidth_->text(), 10, 90);
        if (!width)
            return refuse(text::format("The Search Result minimum width has to be between %d %% and %d %%.", 10, 90));
        settings_.search.UstResultMinWidth = *width;
        settings_.pcmtrace = trace_->isChecked();
        settings_.pcmtracepolling = tracePolling_->isChecked();
        return checkVersions_->isChecked() ? qunsetenv(skipVersionCheck) : qputenv(skipVersionCheck, "YES");
    }

    Preferences& settings_ = app().preferences;
    QLineEdit *projects_, *platforms_, *resultWidth_;
    QCheckBox *ownPlatforms_, *findMessage_, *cornerButtons_, *reopen_, *trace_, *tracePolling_, *checkVersions_;
};

class CPreferencesPageCompiler : public CPreferencesPageBase {
public:
    void showDefaults() override { warnings_->setChecked(true); }
    bool apply() override {
        app().preferences.ShowCompilerWarnings = warnings_->isChecked();
        return true;
    }

private:
    QCheckBox* warnings_ = addCheckBox("Show compiler warnings", app().preferences.ShowCompilerWarnings);
};

class CPreferencesPageDebugger : public CPreferencesPageBase {
public:
    CPreferencesPageDebugger() {
        path_->setAccessibleName("File");
        QWidget* row = withBrowseButton(path_, [this] {
            const QString chosen = QFileDialog::getSaveFileName(window(), "Save As", path_->text(), {}, nullptr,
                                                                QFileDialog::DontConfirmOverwrite);
            if (!chosen.isEmpty()) path_->setText(chosen);
            path_->setFocus(); // on GNOME Enter would take the tick away
        });
        addRow(row);
        row->setEnabled(writes_->isChecked());
        connect(writes_, &QCheckBox::toggled, row, &QWidget::setEnabled);
    }

    void showDefaults() override { writes_->setChecked(false); }
    bool apply() override {
        Preferences& preferences = app().preferences;
        const std::string path = typedPath(*path_);
        if (writes_->isChecked()) {
            if (path.empty()) return refuse("Path for debug trace file cannot be empty");
            const bool isKnown = preferences.CanUseDebugTraceFile && path == preferences.DebugTraceFilePath;
            if (!isKnown && !tryToWrite(path)) return false;
            preferences.DebugTraceFilePath = path;
        }
        preferences.CanUseDebugTraceFile = writes_->isChecked();
        return true;
    }

private:
    QCheckBox* writes_ = addCheckBox("Write debug prints to file:", app().preferences.CanUseDebugTraceFile);
    QLineEdit* path_ = new QLineEdit(toQt(app().preferences.DebugTraceFilePath));
};

}

void addOwnPages(PreferencePages& pages) {
    pages[PreferencesPage::general] = [] { return new CPreferencesPageGeneral; };
    pages[PreferencesPage::compiler] = [] { return new CPreferencesPageCompiler; };
    pages[PreferencesPage::debugger] = [] { return new CPreferencesPageDebugger; };
}

}
