#pragma once
// The IDE beside a simulator, and a user at its keys. Lines count from 1.
//   Demo demo(allRooms());
//   demo.open();
//   pressOnLine(7, "F9");
//   EXPECT_EQ(lineAfter(Command::run), 7);

#include "testing/devices/simulator_process.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/views/active_editor.h"
#include "vexa/testing/ide.h"

#include <QTreeWidget>

namespace vexa {

constexpr const char* demoSource = R"(Dim n As Word
Function twice(v As Word) As Word
    twice = v + v
End Function
Sub on_sys_init()
    ' from here
    n = twice(21) + 1
    While True
        sys.debugprint(str(n) + chr(10))
        n = n + 1
    Wend
End Sub
)";

// Off screen nobody does it when another window has gone.
inline void activateFrame() {
    if (QApplication::activeWindow() == &app().frame()) return;
    app().frame().activateWindow();
    eventually([] { return QApplication::activeWindow() == &app().frame(); });
}

// The keys go the way of real ones: to the commands first, then to the widget with the focus.
inline void press(const char* keys) {
    activateFrame();
    QTest::keySequence(app().frame().windowHandle(), QKeySequence(keys));
}

inline void pressOnLine(int line, const char* keys) {
    GetActiveEditor()->GotoLine(line - 1);
    press(keys);
}

// Of a file that need not be open.
inline void toggleBreakpoint(const std::string& file, int line) {
    app().breakpoints.toggle(*app().project->FindItem(file), line - 1);
}

inline void watch(const std::string& expressions) { app().watchList->AddToWatch(expressions, false); }

// Where the program stands, or the frame that the user has chosen; -1 for none.
inline int shownLine() {
    const auto& place = app().executionPoint.place();
    return place && place->line ? place->line->line + 1 : -1;
}

// Until the machine stands, and all views have read what they show.
inline bool awaitReads() {
    return eventually([] { return IsStoppedState(app().session.state()) && !app().memory->isReading(); });
}

// These give -1 when the program does not stop in its code.
inline int lineOfNextStop() {
    const bool stops = eventually([] { return app().session.state() == State::stopped && shownLine() > 0; });
    return stops && awaitReads() ? shownLine() : -1;
}
inline int lineAfter(Command command) { return Ide::run(command) ? lineOfNextStop() : -1; }

// An answer to the dialog "Device Explorer".
inline void selectFirstDevice(QWidget& explorer) {
    QTreeWidget& list = widgetNamed<QTreeWidget>(explorer, "Devices");
    if (!eventually([&] { return list.topLevelItemCount(); })) throw std::runtime_error("No device is listed.");
    list.setCurrentItem(list.topLevelItem(0));
    click(explorer, "Select");
}

struct Demo {
    using Sources = std::vector<std::pair<std::string, std::string>>; // names with their texts

    explicit Demo(std::span<const CVEXAApp::Room> rooms, StartOptions options = {})
        : ide({rooms.begin(), rooms.end()}, std::move(options)) {}

    // A new project whose target is the simulator, with its first file in the editor.
    void open(const Sources& sources) {
        project = ide.newProject(sources, simulator.mac());
        if (!Ide::open(project) || !app().documents.OpenDocumentByPath(sources.at(0).first))
            throw std::runtime_error("The project did not open.");
        activateFrame();
    }
    void open(const char* basicSource = demoSource) { open(Sources{{"main.kbs", basicSource}}); }

    // Opens them and runs to a breakpoint in the first.
    void stopIn(const Sources& sources, int line) {
        open(sources);
        toggleBreakpoint(sources.at(0).first, line);
        if (lineAfter(Command::run) != line)
            throw std::runtime_error("The program did not stop there: " + testing::PrintToString(ide.user.heard));
    }

    SimulatorProcess simulator;
    Ide ide;
    std::string project; // its file
};

}
