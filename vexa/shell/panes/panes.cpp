#include "vexa/shell/panes/panes.h"

#include "vexa/shell/application.h"

#include <QChildEvent>
#include <QLayout>
#include <QTabBar>
#include <ranges>

namespace vexa {

namespace {

struct PaneInfo {
    Command command;
    const char* caption;
    Qt::DockWidgetArea side;
    std::optional<Mode> shownFrom; // until the user decides otherwise
    Command tabBeside = Command::none;
};

const PaneInfo table[] = {
    {Command::chatPane, "Chat", Qt::RightDockWidgetArea, {}},
    {Command::filesPane, "Files", Qt::LeftDockWidgetArea, Mode::editing},
    {Command::projectBrowserPane, "Browser - Project", Qt::LeftDockWidgetArea, Mode::editing},
    {Command::fileBrowserPane, "Browser - File", Qt::LeftDockWidgetArea, Mode::editing, Command::projectBrowserPane},
    {Command::outputPane, "Output", Qt::BottomDockWidgetArea, Mode::debugging},
    {Command::watchPane, "Watch", Qt::BottomDockWidgetArea, Mode::debugging, Command::outputPane},
    {Command::localsPane, "Locals", Qt::BottomDockWidgetArea, Mode::debugging, Command::outputPane},
    {Command::callStackPane, "Call Stack", Qt::BottomDockWidgetArea, Mode::debugging, Command::outputPane},
    {Command::breakpointsPane, "Breakpoints", Qt::BottomDockWidgetArea, Mode::debugging, Command::outputPane},
    {Command::memoryPane, "Memory", Qt::BottomDockWidgetArea, {}, Command::outputPane},
    {Command::registersPane, "Registers", Qt::BottomDockWidgetArea, {}, Command::outputPane},
    {Command::disassemblyPane, "Disassembly", Qt::BottomDockWidgetArea, {}, Command::outputPane},
    {Command::bookmarksPane, "Bookmarks", Qt::RightDockWidgetArea, {}},
};

bool followsMode(const PaneInfo& pane) {
    return pane.command != Command::chatPane && app().commands.exists(pane.command);
}

settings::Key visibilityKey(Mode mode) {
    constexpr const char* names[] = {"No Project", "Edit", "Debug"};
    return settingsKey(layoutSection("IDE State")).child(names[int(mode)]);
}

bool isShownIn(Mode mode, const PaneInfo& pane) {
    return visibilityKey(mode).number(infoOf(pane.command).text).value_or(pane.shownFrom && mode >= pane.shownFrom);
}

// A click on a pane's tab gives it the focus, as its key does. Qt makes the tab bars whenever it needs them.
class TabClicks : public QObject {
public:
    explicit TabClicks(QMainWindow& frame) : QObject(&frame) { frame.installEventFilter(this); }

protected:
    bool eventFilter(QObject* frame, QEvent* event) override {
        auto* tabs = event->type() == QEvent::ChildPolished
                         ? qobject_cast<QTabBar*>(static_cast<QChildEvent*>(event)->child())
                         : nullptr;
        const auto activate = [frame, tabs](int index) {
            auto* pane = dynamic_cast<CVexaDockablePane*>(frame->findChild<QDockWidget*>(tabs->tabText(index)));
            if (pane) pane->ShowPane(true, true);
        };
        if (tabs) connect(tabs, &QTabBar::tabBarClicked, this, activate, Qt::QueuedConnection);
        return false;
    }
};

}

std::string layoutSection(std::string_view name) {
    return std::string(name) + (app().preferences.isAdvanced ? " (Advanced)" : "");
}

Panes::Panes(QMainWindow& frame) : strips_(frame) {
    frame.setDockNestingEnabled(true);
    new TabClicks(frame);
    frame.setCorner(Qt::BottomLeftCorner, Qt::LeftDockWidgetArea);
    frame.setCorner(Qt::BottomRightCorner, Qt::RightDockWidgetArea);
    for (const PaneInfo& info : table) {
        auto* pane = panes_.emplace_back(new CVexaDockablePane(info.command, info.caption, strips_));
        frame.addDockWidget(info.side, pane);
        if (info.tabBeside != Command::none) frame.tabifyDockWidget(&(*this)[info.tabBeside], pane);
        app().commands.on(info.command, [pane] { pane->ShowPane(!pane->isSeen(), true); }).checkedIf([pane] {
            return pane->IsVisible();
        });
    }
    frame.resizeDocks({}, {}, Qt::Vertical); // from now on a side keeps its size, whichever panes come and go there
}

CVexaDockablePane& Panes::operator[](Command command) const {
    return **std::ranges::find(panes_, command, &CVexaDockablePane::command);
}

void Panes::SavePaneVisibility(Mode mode) const {
    const auto isStored = [&](const PaneInfo& info) {
        return !followsMode(info) || isShownIn(mode, info) == (*this)[info.command].IsVisible();
    };
    if (visibilityKey(mode).exists() && std::ranges::all_of(table, isStored)) return; // no run waits for the disk
    storeSettings([&] {
        for (const PaneInfo& info : table | std::views::filter(followsMode))
            visibilityKey(mode).set(infoOf(info.command).text, int32_t((*this)[info.command].IsVisible()));
    });
}

void Panes::noteTabs() {
    for (const QTabBar* tabs : strips_.frame().findChildren<QTabBar*>(Qt::FindDirectChildrenOnly)) {
        const auto pane = std::ranges::find(panes_, tabs->tabText(tabs->currentIndex()), &QDockWidget::windowTitle);
        if (tabs->count() > 1 && pane != panes_.end() && *pane != shownByBuild_)
            std::erase(inFront_, *pane), inFront_.push_back(*pane);
    }
}

void Panes::showBuild() {
    noteTabs();
    shownByBuild_ = &(*this)[Command::outputPane];
    shownByBuild_->reveal();
}

// Of a group's tabs, the one that was last in front comes there again. Going backwards, the first does otherwise.
void Panes::LoadPaneVisibility(std::optional<Mode> mode) {
    QLayout& layout = *strips_.frame().layout();
    const bool isOnScreen = layout.isEnabled();
    if (mode && (isOnScreen || inFront_.empty())) noteTabs(); // first those of the settings
    shownByBuild_ = nullptr;
    layout.setEnabled(false); // or the first pane to appear would take the room of those after it
    for (const PaneInfo& info : table | std::views::reverse) {
        CVexaDockablePane& pane = (*this)[info.command];
        pane.ShowPane(mode && followsMode(info) ? isShownIn(*mode, info) : pane.IsVisible());
    }
    layout.setEnabled(isOnScreen);
    layout.invalidate();
    layout.activate();
    for (CVexaDockablePane* pane : inFront_)
        if (pane->IsVisible() && !pane->isFloating()) pane->raise();
}

void Panes::reset(const std::function<void()>& arrange) {
    storeSettings([] { settingsKey(layoutSection("IDE State")).remove(); });
    inFront_.clear();
    for (CVexaDockablePane* pane : panes_)
        pane->setAtEdge(false);
    QLayout& layout = *strips_.frame().layout();
    layout.setEnabled(false); // or Qt arranges all anew meanwhile, and goes on with a list of tab bars that has gone
    arrange();
    layout.setEnabled(true);
    (*this)[Command::chatPane].ShowPane(app().preferences.isAdvanced);
}

void Panes::destroyViews() {
    for (CVexaDockablePane* pane : panes_)
        delete pane->content();
}

void Panes::exchange(CSettingsHelper& workspace) {
    CSettingsHelper edges = workspace.subSection("Auto Hide");
    for (CVexaDockablePane* pane : panes_) {
        bool isAtEdge = pane->isAtEdge();
        edges(infoOf(pane->command).text, isAtEdge);
        pane->setAtEdge(isAtEdge);
    }
    CVexaDockablePane& chat = (*this)[Command::chatPane];
    bool hasChat = workspace.isLoading() ? app().preferences.isAdvanced : chat.IsVisible();
    workspace("Chat", hasChat);
    chat.ShowPane(hasChat);
    strips_.update();
}

}
