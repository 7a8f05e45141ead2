#pragma once
// The whole IDE beside a simulator, and a user at its keys. Lines count from 1.

#include "testing/simulator_process.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/views/active_editor.h"
#include "vexa/panes/output/output_window.h"
#include "vexa/rooms.h"
#include "vexa/testing/ide.h"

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

// The keys go the way of real ones: to the commands first, then to the widget with the focus.
inline void press(const char* keys) {
    if (QApplication::activeWindow() != &app().frame()) {
        app().frame().activateWindow();
        eventually([] { return QApplication::activeWindow() == &app().frame(); });
    }
    QTest::keySequence(app().frame().windowHandle(), QKeySequence(keys));
}

inline void pressOnLine(int line, const char* keys) {
    GetActiveEditor()->GotoLine(line - 1);
    press(keys);
}

// Once all views have read what they show; -1 when the program does not stop.
inline int lineOfNextStop() {
    const auto& place = app().executionPoint.place();
    const bool stops = eventually(
        [&] { return app().session.state() == State::stopped && place && place->line && !app().memory->isReading(); });
    return stops ? place->line->line + 1 : -1;
}

struct Demo {
    void open(const std::string& source, const std::string& target) {
        const std::string project = ide.newProject({{"main.kbs", source}}, target);
        if (!Ide::open(project) || !app().documents.OpenDocumentByPath("main.kbs"))
            throw std::runtime_error("The project did not open.");
    }
    void open(const std::string& source = demoSource) { open(source, address()); }
    std::string address() const { return simulator.address.substr(2, simulator.address.size() - 3); }

    SimulatorProcess simulator;
    Ide ide{{allRooms().begin(), allRooms().end()}};
};

}
