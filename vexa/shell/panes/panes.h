#pragma once
// The thirteen panes, and which of them each mode shows.

#include "vexa/core/running/state.h"
#include "vexa/core/settings_helper.h"
#include "vexa/shell/panes/pane.h"
#include "vexa/shell/panes/slide_out.h"

namespace vexa {

class Panes {
public:
    explicit Panes(QMainWindow& frame); // docked as at the first start, all hidden

    CVexaDockablePane& operator[](Command command) const;

    void SavePaneVisibility(Mode mode) const;
    void noteTabs();                                   // those in front
    void LoadPaneVisibility(std::optional<Mode> mode); // none leaves it as it is, and brings the tabs to the front
    void showBuild();                                  // the output comes to the front until the mode changes
    // Forgets what the user has chosen in all modes. In between, `arrange` puts the panes in their places.
    void reset(const std::function<void()>& arrange);
    void destroyViews();

    // What Qt's state of the frame doesn't tell.
    void exchange(CSettingsHelper& workspace);

private:
    EdgeStrips strips_;
    std::vector<CVexaDockablePane*> panes_, inFront_; // the last in front last
    CVexaDockablePane* shownByBuild_ = nullptr;
};

// "Workspace", or "Workspace (Advanced)".
std::string layoutSection(std::string_view name);

}
