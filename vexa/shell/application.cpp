#include "vexa/shell/application.h"

#include "common/look/look.h"
#include "common/look/loop_hook.h"
#include "common/look/opening.h"
#include "common/look/qt_text.h"
#include "system/errors.h"
#include "system/files.h"
#include "vexa/core/recent_projects.h"
#include "vexa/shell/bars/blink.h"
#include "vexa/shell/frame/main_frame.h"
#include "vexa/shell/help/help.h"
#include "vexa/shell/help/splash_screen.h"
#include "vexa/shell/help/update_check.h"
#include "vexa/shell/preferences/sheet.h"
#include "vexa/shell/widgets/type_ahead.h"

#include <QUrl>

namespace vexa {

using namespace std::chrono_literals;

static CVEXAApp* theApplication = nullptr;

CVEXAApp& app() { return *theApplication; }

CVEXAApp::CVEXAApp(const StartOptions& options, User& user)
    : Core(options, user), options(options), commands(*this),
      navigation([this](const CNavigationHistory::Place& place) {
          CVexaDocument* document = documents.OpenDocumentByPath(place.path);
          return document && document->showPosition(place.position);
      }) {
    theApplication = this;
}

CVEXAApp::~CVEXAApp() {
    if (frame_) saveSettings();
    documents.closeWithoutAsking();
    for (; !ones_.empty(); ones_.pop_back())
        ones_.back().second.reset();
    delete frame_.get(); // which its views still find meanwhile
    (void)frame_.release();
    theApplication = nullptr;
}

// Where nothing can be written into the user's home folder nobody knows, and the IDE has to start all the same.
bool CVEXAApp::isFirstInstance() {
    try {
        return firstInstance_.tryAcquire();
    } catch (const errors::SystemError&) {
        return false;
    }
}

void CVEXAApp::InitInstance(std::span<const Room> rooms) {
    look::apply();
    look::hookMessageLoop();
    createServices();
    preferences.Load();
    if (preferences.isAdvanced) addSettings([this](CSettingsHelper& settings) { browser.exchange(settings); });
    for (const EKvLang language : {EKvLang_Basic, EKvLang_C})
        browser->put_DoDetectDelimiterComments(
            language, variantBool(preferences.codeAssist(language).ProcedureDelimiters == CodeAssistSettings::smart));

    browser.parseComplete.listen(listening_, [this] { viewsTimer_.startOnce(1s, [this] { attempt(viewsDue); }); });
    projectEvents.closed.listen(listening_, [this] { navigation.Clear(); });
    whenStateSettles(commands, listening_, [this] { commands.update(); });

    CVexaSplashScreen splash;
    splash.showAtOnce();
    frame_ = std::make_unique<CMainFrame>();
    addCommands();
    documents.addCommands();
    installPreferences(*this);
    installHelp(*this);
    installUpdateCheck(*this, isFirstInstance());
    for (const Room install : rooms)
        install(*this);
    frame_->LoadFrame();
}

void CVEXAApp::openFirstProject() {
    const std::vector<std::string> recent = recentProjects();
    attempt([&] {
        if (!options.project.empty())
            projects->OpenDocumentFile(options.project);
        else if (preferences.ReopenLastProject && !recent.empty())
            projects->OpenDocumentFile(recent.front());
        started();
    });
}

void CVEXAApp::addSettings(std::function<void(CSettingsHelper&)> exchange) {
    CSettingsHelper loading(CSettingsHelper::load);
    exchange(loading);
    settingsBlocks_.push_back(std::move(exchange));
}

std::string CVEXAApp::saveSettings() {
    return storeSettings([this] {
        preferences.Save();
        CSettingsHelper saving(CSettingsHelper::saveChanges);
        for (const auto& exchange : settingsBlocks_)
            exchange(saving);
    });
}

bool CVEXAApp::save(bool ask) {
    if (!project) return true;
    const std::vector<CVexaDocument*> open = documents.all();
    for (CVexaDocument* document : open)
        document->SyncItemState();
    bool isSaved = project->SaveModified();
    if (ask) // a project that can't be written must not keep the user in it for ever
        return ((isSaved && !project->IsModified()) ||
                user.ask("Go on without saving the project?", User::Buttons::yesNo)) &&
               documents.SaveModified(open);
    for (CVexaDocument* document : open) // what can't be saved must not keep the others from it
        isSaved &= !document->IsModified() || document->DoFileSave();
    return isSaved;
}

bool CVEXAApp::CanEditDocument(IPlixItem* item) {
    const bool locked = item && isLocked(*item), atRest = isAtRest(session.state());
    if (!locked && atRest) return true;
    if (locked && !atRest) return false;
    TypeAhead keys;
    if (locked) {
        const std::string others = isLibraryItem(*item) ? "\nOther projects use the source library, too." : "";
        if (!user.ask("This file is currently locked. Would you like to unlock it?" + others)) return false;
        projects->SetItemLock(*item, false);
    } else if (!session.ConfirmStop()) {
        return false;
    }
    keys.giveBack();
    return true;
}

const LanguageDefinition& CVEXAApp::LanguageForWatches() {
    const auto& place = executionPoint.place();
    return place && place->language ? languages[*place->language] : documents.GetActiveLanguage();
}

static void startSimulator(User& user) {
    const std::string simulator = files::programFolder() + "simulator";
    if (!files::isFile(simulator))
        return user.tell("KvOS Simulator was not found or is not installed", User::Sign::error);
    process::startApart({simulator});
}

void CVEXAApp::addCommands() {
    using enum Command;
    const std::pair<Command, void (Session::*)()> ofTheSession[] = {
        {build, &Session::Build},
        {rebuildAll, &Session::RebuildAll},
        {buildAndUpload, &Session::BuildAndUpload},
        {rebuildAllAndUpload, &Session::RebuildAllAndUpload},
        {run, &Session::Run},
        {pause, &Session::Pause},
        {restart, &Session::Restart},
        {stop, &Session::Stop},
        {syncDebug, &Session::SyncDebug},
        {stepInto, &Session::StepInto},
        {stepOver, &Session::StepOver},
        {stepOut, &Session::StepOut},
        {stepInstruction, &Session::StepInstruction},
    };
    for (const auto& [command, method] : ofTheSession)
        commands.on(command, std::bind_front(method, &session)).byState();
    commands.on(selectTarget, [this] { session.SelectTarget(); }).byState();
    commands.on(removeAllBreakpoints, [this] { breakpoints.RemoveAllBreakpoints(); }).byState();
    commands.on(saveAll, [this] { SaveAll(); }).enabledIf([this] {
        return isAtRest(session.state()) && documents.IsAnyModified();
    });
    commands.on(startSimulator, [this] { vexa::startSimulator(user); });
    commands.on(resetBrowser, [this] { com::check(browser->InvalidateAllFiles()); });
    const auto navigate = [this](void (CNavigationHistory::*go)()) {
        if (CVexaDocument* active = documents.GetActiveDocument()) active->RememberCaret();
        (navigation.*go)();
    };
    commands.on(goBack, [=] { navigate(&CNavigationHistory::GoBack); }).enabledIf([this] {
        const CVexaDocument* active = documents.GetActiveDocument(); // a form is added when one leaves it
        return navigation.CanGoBack() || (active && navigation.isElsewhere(active->path()));
    });
    commands.on(goForward, [=] { navigate(&CNavigationHistory::GoForward); }).enabledIf([this] {
        return navigation.CanGoForward();
    });
    commands
        .on(openProjectFolder,
            [this] {
                const std::string folder(path::folderOf(project->path()));
                if (!look::openOutside(QUrl::fromLocalFile(toQt(folder))))
                    user.tell("No file manager was found that opens the folder\n" + folder);
            })
        .enabledIf([this] { return project != nullptr; });
}

}
