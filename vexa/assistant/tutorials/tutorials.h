#pragma once
// Leads a newcomer through three steps: make a project, choose a device, run. The settings remember which are done.

#include "vexa/assistant/tutorials/overlay.h"
#include "vexa/core/commands.h"
#include "vexa/core/notification.h"

namespace vexa {

class CChatTutorials {
public:
    CChatTutorials(); // before the first project is opened

private:
    void Start();
    void ShowNewProjectStep();
    void OnProjectCreated();
    bool ShowDeviceExplorerStep();
    void ShowSelectDeviceHint();
    void OnProjectReady();
    void OnFirstRun();
    void showTip();

    void say(const char* html, Command showMe = Command::none);
    void pointAtButton(Command command);
    void followIntoNewProjectDialog();

    CChatOverlay& overlay_;                // of the main window
    QPointer<CChatOverlay> dialogOverlay_; // of the dialog "New Project"
    QTimer tipTimer_;
    bool isAwaited_ = false; // the user has been asked to make a project
    Listening listening_;
};

}
