// The debugger's views with the simulator. Run it with QT_QPA_PLATFORM=offscreen, or on a display.

#include "vexa/debugger/test/debugging.h"
#include "common/model/buffer.h"
#include "vexa/debugger/machine/memory_view.h"

#include <QDockWidget>
#include <benchmark/benchmark.h>

using namespace vexa;

namespace {

// Twenty globals, and a loop over twenty locals.
std::string busyProgram() {
    std::string globals, locals, steps;
    for (int index = 0; index < 20; ++index) {
        const char* const type = index % 4 ? "Long" : "String(20)";
        globals += text::format("Dim g%d As %s\n", index, type);
        locals += text::format("Dim l%d As %s\n", index, type);
        steps += text::format("l%d = g%d\n", index, index) + text::format("g1 = g1 + %d\n", index);
    }
    return globals + "Sub on_sys_init()\n" + locals + "While True\n" + steps + "Wend\nEnd Sub\n";
}

struct Application {
    int argumentCount = 1;
    char* arguments[1] = {const_cast<char*>("bench")};
    QApplication application{argumentCount, arguments};
};

struct Stopped : Application, Debugging {
    Stopped(const std::string& file, const std::string& source, int line) { stopIn({{file, source}}, line); }
    // The first pass lays out, the second paints.
    static void paint() {
        QApplication::processEvents();
        QApplication::processEvents();
    }
};

// Until line, watches, locals and call stack are painted, all at the same time.
void step(benchmark::State& state) {
    Stopped program("main.kbs", busyProgram(), 43);
    app().frame().addDockWidget(Qt::RightDockWidgetArea, &app().frame().pane(Command::localsPane));
    app().frame().addDockWidget(Qt::RightDockWidgetArea, &app().frame().pane(Command::callStackPane));
    for (int index = 0; index < 20; ++index)
        watch(text::format("g%d", index));
    if (locals.rows().size() != 20 || !watches.view().isVisible() || !locals.view().isVisible())
        state.SkipWithError("The views don't show.");
    for (auto _ : state) {
        lineAfter(Command::stepOver);
        program.paint();
    }
}
BENCHMARK(step)->Iterations(200)->UseRealTime()->Unit(benchmark::kMillisecond);

const char* const largeArray = "int many[10000];\nvoid on_sys_init() {\n    while (1)\n        many[0]++;\n}\n";

void openArray(benchmark::State& state) {
    Stopped program("main.kc", largeArray, 4);
    for (auto _ : state) {
        state.PauseTiming();
        watch("many");
        const QModelIndex row = watches.row("many");
        QTreeView& view = watches.view();
        state.ResumeTiming();
        view.expand(row);
        program.paint();
        state.PauseTiming();
        if (view.model()->rowCount(row) != 10000) state.SkipWithError("The array did not open.");
        watches.press("many", Qt::Key_Delete);
        state.ResumeTiming();
    }
}
BENCHMARK(openArray)->Iterations(10)->UseRealTime()->Unit(benchmark::kMillisecond);

void stepWithOpenArray(benchmark::State& state) {
    Stopped program("main.kc", largeArray, 4);
    watch("many");
    watches.row("many/many[0]");
    for (auto _ : state) {
        lineAfter(Command::run);
        program.paint();
    }
}
BENCHMARK(stepWithOpenArray)->Iterations(10)->UseRealTime()->Unit(benchmark::kMillisecond);

void disassembleFullImage(benchmark::State& state) {
    std::string source = "Dim n As Word\nSub on_sys_init()\n";
    for (int line = 0; line < 41000; ++line) // nearly all of the ROM
        source += "n = (n + 17) * n\n";
    Stopped program("main.kbs", source + "End Sub\n", 3);
    const QTreeView& view = disassembly.view();
    for (auto _ : state) {
        app().database.replaced();
        program.paint();
    }
    state.counters["instructions"] = view.model()->rowCount();
    state.counters["code_KB"] = double(bytesOf(*app().database.code()).size()) / 1024;
}
BENCHMARK(disassembleFullImage)->Iterations(10)->UseRealTime()->Unit(benchmark::kMillisecond);

// What the device object needs for the dump below.
void readAllMemory(benchmark::State& state) {
    Stopped program("main.kc", largeArray, 4);
    for (auto _ : state) {
        app().memory->ReadMemory(0, app().project->ramSize(), nullptr, nullptr);
        awaitReads();
    }
}
BENCHMARK(readAllMemory)->Iterations(10)->UseRealTime()->Unit(benchmark::kMillisecond);

void dumpAllMemory(benchmark::State& state) {
    Stopped program("main.kc", largeArray, 4);
    CVexaDockablePane& pane = app().frame().pane(Command::memoryPane);
    pane.ShowPane(true);
    program.paint();
    for (auto _ : state) {
        static_cast<CMemoryView*>(pane.content())->DumpMemory(0, 0xFFFFFFFF);
        awaitReads();
        program.paint();
    }
}
BENCHMARK(dumpAllMemory)->Iterations(10)->UseRealTime()->Unit(benchmark::kMillisecond);

}
