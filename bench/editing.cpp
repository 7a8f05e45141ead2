// The editor in a source of 20,000 lines. Run it with QT_QPA_PLATFORM=offscreen, or on a display.

#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/room.h"
#include "vexa/editor/views/active_editor.h"
#include "vexa/project/room.h"
#include "vexa/testing/ide.h"

#include <benchmark/benchmark.h>

using namespace vexa;

namespace {

std::string longSource() {
    std::string source;
    for (int index = 0; index < 2000; ++index) {
        source += text::format("Sub step_%d(x As Word) ' x\n", index);
        for (int line = 0; line < 8; ++line)
            source += "\tx = (x + 17) * x ' step\n";
        source += "End Sub ' x\n";
    }
    return source;
}

struct OpenSource {
    OpenSource() {
        ide.open(ide.newProject({{"main.kbs", longSource()}}));
        app().frame().resize(1600, 1000);
        show();
    }
    static void show() {
        app().documents.OpenDocumentByPath("main.kbs");
        paint();
    }
    static void paint() { QApplication::processEvents(); }
    CSourceEditCtrlBase* operator->() const { return GetActiveEditor(); }

    int argumentCount = 1;
    char* arguments[1] = {const_cast<char*>("bench")};
    QApplication application{argumentCount, arguments};
    Ide ide{{installProject, installEditor}};
};

void showFile(benchmark::State& state) {
    OpenSource source;
    for (auto _ : state) {
        app().documents.closeWithoutAsking();
        source.show();
    }
}

// On the line of the first argument; with the second, the file is being parsed.
void key(benchmark::State& state) {
    OpenSource source;
    if (state.range(1)) app().browser->put_ParseDelay(EKvParse_Module, 0);
    source->MoveCaret(source->GetLineEndPosition(int(state.range(0))));
    source.paint();
    bool isBackspace = true;
    for (auto _ : state) {
        isBackspace = !isBackspace;
        QTest::keyClick(GetActiveEditor(), isBackspace ? Qt::Key_Backspace : Qt::Key_A);
        source.paint();
    }
}

void replaceAll(benchmark::State& state) {
    OpenSource source;
    for (auto _ : state) {
        const bool isFirst = source->textView().find("' ") != std::string_view::npos;
        source->ReplaceAll(isFirst ? "' " : "'--", isFirst ? "'--" : "' ", {}, false);
        source.paint();
    }
}

void commentAllAndUndo(benchmark::State& state) {
    OpenSource source;
    for (auto _ : state) {
        source->SelectAll();
        for (const Command command : {Command::comment, Command::undo}) {
            source.ide.run(command);
            source.paint();
        }
    }
}

void markMatches(benchmark::State& state) {
    OpenSource source;
    for (auto _ : state) {
        source->HighlightMatches("x");
        source.paint();
    }
}

}

BENCHMARK(showFile)->Unit(benchmark::kMillisecond)->Iterations(10);
BENCHMARK(key)->ArgsProduct({{0, 19'999}, {false, true}})->Unit(benchmark::kMillisecond)->Iterations(1000);
BENCHMARK(replaceAll)->Unit(benchmark::kMillisecond)->Iterations(10);
BENCHMARK(commentAllAndUndo)->Unit(benchmark::kMillisecond)->Iterations(10);
BENCHMARK(markMatches)->Unit(benchmark::kMillisecond)->Iterations(10);
