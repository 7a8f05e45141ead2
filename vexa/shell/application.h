#pragma once
// The application object: the core, and what the windows add to it. It knows the rooms only by what they hand it when
// they are installed.

#include "vexa/core/core.h"
#include "vexa/core/navigation_history.h"
#include "vexa/shell/command_router.h"
#include "vexa/shell/documents/document_manager.h"
#include "vexa/shell/preferences/page.h"
#include "vexa/shell/services.h"

#include <typeindex>

namespace vexa {

class CMainFrame;

class CVEXAApp : public Core {
public:
    // A room hands in its panes, document kinds, command handlers, services and preference pages.
    using Room = void (*)(CVEXAApp&);

    CVEXAApp(const StartOptions& options, User& user);
    ~CVEXAApp() override;

    // Throws the message with which start-up ends.
    void InitInstance(std::span<const Room> rooms);
    // What the user has asked for, or was working on.
    void openFirstProject();

    CMainFrame& frame() const { return *frame_; }

    // The one object of its type, made on first use and destroyed before the windows are. One that has
    // `exchange(CSettingsHelper&)` is loaded then, and saved at the end.
    template <class T> T& one();
    // The same for settings that lie in something else, a pane's view for example.
    void addSettings(std::function<void(CSettingsHelper&)> exchange);
    std::string saveSettings(); // gives why that failed; the end of the IDE does it by itself

    bool SaveAll() override { return save(false); }
    bool SaveAllModified() { return save(true); } // asks for each document
    // Before anything changes a document's content; may end the session, or unlock the item.
    bool CanEditDocument(IPlixItem* item);
    // That of the place where the program stands, else of the active document.
    const LanguageDefinition& LanguageForWatches();

    const StartOptions options;
    CommandRouter commands;
    CVexaDocManager documents{*this};
    CNavigationHistory navigation;
    PreferencePages preferencePages;

    Service<Projects> projects;
    Service<ProjectTree> projectTree;
    Service<ProjectBrowser> projectBrowser;
    Service<WatchList> watchList;
    Service<Disassembly> disassembly;
    Service<SearchBar> searchBar;

    Notification<> started;            // the main window is there, with the first project if there is one
    Notification<> preferencesChanged; // a page was applied
    Notification<bool> updateChecked;  // with whether there is a newer version
    // A second has passed since the code browser finished: time for what shows the whole project.
    Notification<> viewsDue;

private:
    bool save(bool ask);
    bool isFirstInstance();
    void addCommands();

    std::unique_ptr<CMainFrame> frame_;
    std::vector<std::pair<std::type_index, std::shared_ptr<void>>> ones_;
    std::vector<std::function<void(CSettingsHelper&)>> settingsBlocks_;
    process::NamedLock firstInstance_{"F13BF352-53A8-48be-920B-640C581A1A24"};
    loop::Timer viewsTimer_;
    Listening listening_;
};

CVEXAApp& app();

// Message boxes and the password dialog.
User& userAtTheWindows();

template <class T> T& CVEXAApp::one() {
    for (const auto& [type, object] : ones_)
        if (type == typeid(T)) return *static_cast<T*>(object.get());
    const auto made = std::make_shared<T>();
    ones_.emplace_back(typeid(T), made);
    if constexpr (requires(CSettingsHelper& preferences) { made->exchange(preferences); })
        addSettings([block = made.get()](CSettingsHelper& preferences) { block->exchange(preferences); });
    return *made;
}

}
