// A day at the IDE.

#include "common/look/qt_text.h"
#include "common/protocol/messages.h"
#include "vexa/shell/help/help_window.h"
#include "vexa/shell/preferences/sheet.h"
#include "vexa/test/story.h"

#include "system/host.h"

#include <QComboBox>
#include <QScrollBar>
#include <QTextBrowser>

using namespace vexa;
using namespace std::chrono_literals;
using testing::AllOf;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

class Stories : public Story {
protected:
    static std::string prints() {
        const std::string all = output(), beginning = "Debug session started...\n";
        return all.substr(all.rfind(beginning) + beginning.size());
    }
    static QLabel& statePane() { return widgetNamed<QLabel>(app().frame(), "State"); }
    static bool awaitStatus(const char* text) {
        return eventually([=] { return statePane().text() == text; });
    }
    static bool shows(Command pane) { return app().frame().pane(pane).IsVisible(); }
    static std::set<int> breakpointLines() { return app().breakpoints.linesOf(*app().project->FindItem("main.kbs")); }

    // Those of the menu "Debug" and "Build" that depend on the state alone.
    static std::string enabledCommands() {
        using enum Command;
        std::string names;
        for (const Command command : {build, selectTarget, run, Command::pause, restart, stop, syncDebug, stepOver})
            if (app().commands.isEnabled(command)) names += std::string(infoOf(command).text) + ";";
        return names;
    }
};

}

TEST_F(Stories, OneKeyLeadsToTheMarkedLineAndOthersWalkOn) {
    open();
    app().project->setTargetAddress("");
    EXPECT_EQ(enabledCommands(), "Build;Select/Manage Target;Run;Restart;Sync Debug;");
    EXPECT_FALSE(shows(Command::watchPane));
    pressOnLine(6, "F9");
    dialogs.expect("Device Explorer", selectFirstDevice);
    press("F5");
    ASSERT_EQ(lineOfNextStop(), 7) << output();
    EXPECT_THAT(ide.user.heard, ElementsAre("Target device address is not set.\nWould you like to do this now?"));
    EXPECT_THAT(output(),
                EndsWith("Build complete.\nLoading program database...\nComplete.\n\nUploading...\n"
                         "Application file successfully loaded into the target.\nDebug session started...\n"));
    EXPECT_THAT(breakpointLines(), ElementsAre(6));
    EXPECT_EQ(app().frame().windowTitle(), "demo (simulator) BREAK - VEXA - main");
    for (const Command pane :
         {Command::localsPane, Command::watchPane, Command::callStackPane, Command::breakpointsPane})
        EXPECT_TRUE(shows(pane));
    EXPECT_EQ(enabledCommands(), "Run;Restart;Stop Build/Upload/Debug;Sync Debug;Step Over;");

    for (const auto& [keys, line] : {std::pair{"F11", 3}, {"Shift+F11", 7}, {"F10", 9}}) {
        press(keys);
        EXPECT_EQ(lineOfNextStop(), line) << keys;
    }

    press("F5");
    ASSERT_TRUE(awaitOutput("\n300\n"));
    ASSERT_TRUE(Ide::run(Command::pause));
    ASSERT_NE(lineOfNextStop(), -1);
    std::string expected;
    for (int n = 43; expected.size() < prints().size(); ++n)
        expected += std::to_string(n) + "\n";
    EXPECT_EQ(prints(), expected);

    press("Ctrl+Shift+F5");
    ASSERT_TRUE(awaitStatus("PAUSE"));
    for (const auto& [keys, line] : {std::pair{"F5", 7}, {"F10", 9}}) { // over the call
        press(keys);
        EXPECT_EQ(lineOfNextStop(), line) << keys;
    }
    ide.user.heard.clear();
    pressOnLine(6, "x");
    EXPECT_THAT(ide.user.heard, ElementsAre("This will end the debug session, are you sure?"));
    EXPECT_THAT(output(), EndsWith("Debug session ended.\n"));
    EXPECT_EQ(GetActiveEditor()->GetLine(5), "x    ' from here");
    EXPECT_FALSE(shows(Command::watchPane));

    press("Ctrl+Z");
    pressOnLine(7, "F9");
    pressOnLine(10, "Ctrl+F10");
    EXPECT_EQ(lineOfNextStop(), 10);
    EXPECT_EQ(prints(), "43\n");
}

TEST_F(Stories, AProgramThatPrintsAllTheTimeSwallowsNoCommand) {
    open();
    press("F5");
    ASSERT_TRUE(awaitOutput("\n50\n"));
    // Not by real keys: the device's answer could come while they are on their way.
    const auto runBetweenPrints = [](Command command) {
        return Ide::waitFor(State::debugCommand) && Ide::run(command);
    };
    GetActiveEditor()->SetSel(4, 5); // "n"
    ASSERT_TRUE(runBetweenPrints(Command::addToWatch));
    EXPECT_EQ(app().watchList->expressions(), "n");
    ASSERT_TRUE(runBetweenPrints(Command::restart));
    EXPECT_TRUE(awaitStatus("PAUSE"));
}

TEST_F(Stories, RunWaitsForADeviceAndTheLinkTellsWhenItHasGone) {
    struct HurriedHost : Host {
        int64_t steadyTime() override { return Host::steadyTime() + ahead; }
        std::atomic<int64_t> ahead = 0;
    };
    static HurriedHost host;
    const HostOverride hurried(host);

    open("Sub on_sys_timer()\nEnd Sub\n");
    simulator.kill();
    press("F5");
    ASSERT_TRUE(awaitStatus("Loading..."));
    EXPECT_EQ(enabledCommands(), "Stop Build/Upload/Debug;");
    simulator.start();
    ASSERT_TRUE(awaitStatus("RUN")) << output();
    EXPECT_EQ(enabledCommands(), "Pause;Restart;Stop Build/Upload/Debug;Sync Debug;");

    const auto* link = &widgetNamed<LinkActivity>(app().frame(), "Link");
    EXPECT_EQ(link->health(), LinkActivity::Health::good);
    simulator.kill();
    for (const auto health : {LinkActivity::Health::slow, LinkActivity::Health::silent}) {
        host.ahead += std::chrono::nanoseconds(6s).count();
        const QDeadlineTimer soon(3s);
        EXPECT_TRUE(eventually([&] { return link->health() == health; }) && !soon.hasExpired());
    }
    Ide::run(Command::pause);
    EXPECT_EQ(statePane().text(), "RUN"); // as long as the answer may come at once
    EXPECT_TRUE(awaitStatus("Communicating..."));
    press("Shift+F5");
    EXPECT_EQ(statePane().text(), "Post build");
    EXPECT_EQ(link->health(), LinkActivity::Health::none);
}

TEST_F(Stories, APasswordIsAskedForOnceInAll) {
    ASSERT_EQ(simulator.command("K" + protocol::hexText(protocol::passwordDigest("secret"))), "A");
    ide.user.password = {"secret", false};
    open();
    pressOnLine(7, "F9");
    for (int round = 0; round < 2; ++round) {
        press("F5");
        ASSERT_EQ(lineOfNextStop(), 7) << output();
        press("Ctrl+Shift+F5");
        ASSERT_TRUE(awaitStatus("PAUSE")) << output();
    }
    EXPECT_THAT(ide.user.heard, ElementsAre("password?"));
}

TEST_F(Stories, AReleaseBuildRunsByItself) {
    open("Sub on_sys_init()\n    stor.write(\"was here\", 1)\nEnd Sub\n");
    auto& mode = widgetNamed<QComboBox>(app().frame(), "Build Mode");
    QWheelEvent turn({}, {}, {}, {0, -120}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&mode, &turn);
    EXPECT_EQ(mode.currentText(), "Debug");
    QTest::keyClick(&mode, Qt::Key_Down);
    EXPECT_EQ(statePane().palette().color(QPalette::Window), QColor("#FFDE82"));
    press("F5");
    ASSERT_TRUE(awaitStatus("Communicating..."));
    ASSERT_TRUE(awaitStatus("Binary uploaded"));
    EXPECT_THAT(output(), Not(HasSubstr("Debug session")));
    EXPECT_TRUE(
        eventually([&] { return files::readText(simulator.storage("eeprom")).find("was here") != std::string::npos; }));
}

TEST_F(Stories, TheMenuStartsADeviceAndUploadsWithoutARun) {
    open();
    simulator.kill();
    setenv("HOME", simulator.home.c_str(), 1); // where the new one is found and ended
    unsetenv("XDG_CONFIG_HOME");
    ASSERT_TRUE(Ide::run(Command::startSimulator));
    simulator.waitForDevice();
    const std::tuple<Command, const char*, const char*> uploads[] = {
        {Command::buildAndUpload, "Compiling main.kbs", "file successfully loaded into the target.\n"},
        {Command::buildAndUpload, "Skipping main.kbs", "file is already loaded into the target.\n"},
        {Command::rebuildAllAndUpload, "Compiling main.kbs", "loaded into the target.\n"},
    };
    for (const auto& [command, work, end] : uploads) {
        app().output->Clear();
        ASSERT_TRUE(Ide::run(command));
        ASSERT_TRUE(awaitOutput("loaded into the target.\n")) << output();
        EXPECT_THAT(output(), AllOf(HasSubstr(work), EndsWith(end)));
        EXPECT_TRUE(Ide::waitFor(State::uploaded));
    }
    ASSERT_TRUE(Ide::run(Command::syncDebug));
    EXPECT_TRUE(awaitStatus("PAUSE")) << output();
    ASSERT_TRUE(Ide::run(Command::run));
    EXPECT_TRUE(awaitOutput("\n50\n"));
}

TEST_F(Stories, AWrongLineEndsTheRoad) {
    open("Sub on_sys_init()\n    wrong\nEnd Sub\n");
    press("F5");
    ASSERT_TRUE(awaitStatus("Edit"));
    EXPECT_THAT(output(), HasSubstr("main.kbs(2): error"));
    press("F4");
    EXPECT_EQ(GetActiveEditor()->LineFromPosition(GetActiveEditor()->GetCurrentPos()), 1);

    press("Ctrl+K");
    press("F7");
    ASSERT_TRUE(awaitStatus("Post build")) << output();
    QTest::qWait(20);
    EXPECT_THAT(output(), Not(HasSubstr("Uploading")));
    EXPECT_THAT(ide.user.heard, IsEmpty());
}

TEST_F(Stories, AnAbortIsNamedOnItsLine) {
    open("Dim zero As Byte\nSub on_sys_init()\n    zero = 1 / zero\nEnd Sub\n");
    press("F5");
    EXPECT_EQ(lineOfNextStop(), 3);
    EXPECT_EQ(statePane().text() + statePane().toolTip(), "ABORT(DIV0)Division by zero.");
}

TEST_F(Stories, ASessionLeavesTheTabsAsTheUserHasThem) {
    open();
    const auto isSeen = [](Command pane) { return !app().frame().pane(pane).visibleRegion().isEmpty(); };
    app().frame().pane(Command::fileBrowserPane).ShowPane(true);
    pressOnLine(7, "F9");
    press("F5");
    ASSERT_EQ(lineOfNextStop(), 7);
    EXPECT_TRUE(isSeen(Command::fileBrowserPane) && isSeen(Command::outputPane));
    EXPECT_FALSE(isSeen(Command::projectBrowserPane));
    Ide::run(Command::callStackPane);
    EXPECT_TRUE(isSeen(Command::callStackPane));
    Ide::run(Command::callStackPane);
    app().frame().pane(Command::watchPane).ShowPane(true, true);
    press("Esc");
    EXPECT_TRUE(isSeen(Command::fileBrowserPane));
    press("F5"); // before, the output was alone there
    ASSERT_EQ(lineOfNextStop(), 7);
    EXPECT_TRUE(isSeen(Command::watchPane));
    press("Esc");
    app().frame().pane(Command::watchPane).ShowPane(true);
    press("Space"); // a change, so that there is something to build
    press("F5");    // while it builds, the output is in front
    ASSERT_EQ(lineOfNextStop(), 7);
    EXPECT_TRUE(isSeen(Command::watchPane));

    ide.quit();
    ide.start();
    app().openFirstProject();
    press("F5");
    ASSERT_EQ(lineOfNextStop(), 7);
    EXPECT_TRUE(shows(Command::watchPane) && !shows(Command::callStackPane));
}

// On its empty area, its column headers and its caption. In the source behind it the next key would change the program.
TEST_F(Stories, AClickAnywhereInAPaneTakesTheKeysThere) {
    open();
    pressOnLine(7, "F9");
    ASSERT_EQ(lineAfter(Command::run), 7);
    for (const Command command :
         {Command::filesPane, Command::projectBrowserPane, Command::fileBrowserPane, Command::outputPane,
          Command::watchPane, Command::localsPane, Command::callStackPane, Command::breakpointsPane,
          Command::memoryPane, Command::registersPane, Command::disassemblyPane, Command::bookmarksPane}) {
        CVexaDockablePane& pane = app().frame().pane(command);
        if (!app().commands.exists(command)) continue;
        pane.ShowPane(true);
        QApplication::processEvents();
        for (QWidget* part : pane.findChildren<QWidget*>()) {
            const QPoint corner(part->width() - 4, part->height() - 3);
            const bool isOnTop = app().frame().childAt(part->mapTo(&app().frame(), corner)) == part;
            if (!isOnTop || qobject_cast<QAbstractButton*>(part) || qobject_cast<QScrollBar*>(part)) continue;
            app().documents.FocusActiveView();
            QTest::mouseClick(part, Qt::LeftButton, {}, corner);
            EXPECT_TRUE(pane.isAncestorOf(QApplication::focusWidget()))
                << fromQt(pane.windowTitle()) << ": " << part->metaObject()->className();
        }
    }
}

TEST_F(Stories, EveryKeyOfTheTableReachesItsCommand) {
    open();
    QWidget* editor = GetActiveEditor();
    Command reached = Command::none;
    for (const CommandInfo& info : allCommands())
        app().commands.on(editor, info.command, [&] { reached = info.command; });
    for (const CommandInfo& info : allCommands()) {
        for (const QKeySequence& keys : CommandRouter::keysOf(info.command)) {
            reached = Command::none;
            press(qPrintable(keys.toString()));
            EXPECT_EQ(reached, info.isAdvanced ? Command::none : info.command) << fromQt(keys.toString());
        }
    }
}

TEST_F(Stories, TheFirstRunLeavesItsSettings) {
    ide.quit();
    EXPECT_EQ(settingsKey().number("ver"), 328754);
    EXPECT_EQ(settingsKey("Preferences").number("WatchValueFormat"), 48);
    EXPECT_EQ(settingsKey("PageSetup").text("FooterFormat"), "%f%r%p");
    EXPECT_FALSE(settingsKey("Preferences").number("pcmtrace"));
}

TEST_F(Stories, EveryChoiceOfThePreferencesOutlastsARestart) {
    app().preferences.DebugTraceFilePath = ide.home / "prints";
    const auto visitAllPages = [](bool shallChange) {
        CPreferencesDlg sheet(PreferencesPage::general);
        for (int page = 0; page < int(PreferencesPage::shownLast); ++page)
            sheet.showPage(PreferencesPage(page));
        std::vector<std::string> choices;
        for (QCheckBox* box : sheet.findChildren<QCheckBox*>()) {
            if (shallChange) box->toggle();
            choices.push_back(text::format("%s %d", fromQt(box->text()), int(box->isChecked())));
        }
        for (QComboBox* list : sheet.findChildren<QComboBox*>()) {
            if (shallChange) list->setCurrentIndex(list->currentIndex() == 1 ? 0 : 1);
            choices.push_back(fromQt(list->currentText()));
        }
        EXPECT_TRUE(sheet.apply());
        return choices;
    };
    const std::vector<std::string> chosen = visitAllPages(true);
    ide.quit();
    ide.start();
    EXPECT_THAT(visitAllPages(false), testing::ElementsAreArray(chosen));
}

TEST_F(Stories, HelpOpensAtTheWordOrThePaneInUse) {
    const auto page = [] {
        return widgetNamed<QTextBrowser>(*app().one<QPointer<HelpWindow>>(), "Page").source().fileName();
    };
    open();
    GetActiveEditor()->SetSel(1, 1); // "Dim"
    press("F1");
    EXPECT_EQ(page(), "basic.htm");
    ASSERT_TRUE(eventually([] { return QApplication::activeWindow() != &app().frame(); }));
    app().frame().pane(Command::watchPane).ShowPane(true, true);
    press("F1");
    EXPECT_EQ(page(), "pane_watch.htm");
}
