#pragma once
// All of the IDE that needs no window. Each theme is a class of its own; they find each other here.

#include "vexa/core/code_browser.h"
#include "vexa/core/languages.h"
#include "vexa/core/open_project.h"
#include "vexa/core/output.h"
#include "vexa/core/preferences.h"
#include "vexa/core/running/breakpoints.h"
#include "vexa/core/running/execution_point.h"
#include "vexa/core/running/memory_reader.h"
#include "vexa/core/running/program_database.h"
#include "vexa/core/running/session.h"
#include "vexa/core/running/target_device.h"
#include "vexa/core/user.h"

namespace vexa {

// What happens to the project. Items are announced while they belong to it.
struct ProjectEvents {
    Notification<> opened;  // all is parsed; the editors of last time open next
    Notification<> ready;   // they are open, and the user has the word
    Notification<> closing; // its documents are closed next
    Notification<> closed;
    Notification<> settingsChanged; // platform, library, definitions, build mode or target
    Notification<IPlixItem&> itemAdded, itemChanged, itemRemoving;
    // The bookmarks of an item, or of all.
    Notification<IPlixItem*> bookmarksChanged;
};

class Core {
public:
    Core(const StartOptions& options, User& user);
    virtual ~Core();
    Core(const Core&) = delete;
    Core& operator=(const Core&) = delete;

    // Of the other deliverables. Throws the message with which start-up ends.
    void createServices();

    // Before a build; false when something could not be saved.
    virtual bool SaveAll() { return true; }

    // The edge of what runs from a posted call or an event: a failure is told to the user.
    bool attempt(const std::function<void()>& work);

    User& user;
    Output* output = &noOutput_;
    Preferences preferences;
    Languages languages;
    CodeBrowser browser;
    Ref<IClassFactory> watches;
    Ref<IKvDasm> disassembler;

    OpenProject* project = nullptr;
    ProjectEvents projectEvents;

    Notification<int> progress; // in per cent; 0 when there is none
    ProgramDatabase database{*this};
    CTargetDevice target;
    const Ref<CVexaMemoryReader> memory = com::make<CVexaMemoryReader>(*this);
    Breakpoints breakpoints{*this};
    ExecutionPoint executionPoint{*this};
    Session session{*this};

private:
    Output noOutput_;
};

}
