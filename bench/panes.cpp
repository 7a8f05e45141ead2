// The output window, the search in files, the project's browser and the hex editor, with more than users give them. Run
// it with QT_QPA_PLATFORM=offscreen, or on a display.

#include "bench/heap.h"
#include "system/process.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/room.h"
#include "vexa/editor/views/active_editor.h"
#include "vexa/panes/browsers/project_browser.h"
#include "vexa/panes/browsers/project_tree.h"
#include "vexa/panes/hex/binary_document.h"
#include "vexa/panes/output/output_window.h"
#include "vexa/panes/room.h"
#include "vexa/panes/searching/find_in_files.h"
#include "vexa/project/room.h"
#include "vexa/testing/ide.h"

#include <benchmark/benchmark.h>

using namespace vexa;

namespace {

using Files = std::vector<std::pair<std::string, std::string>>;

struct Workplace {
    explicit Workplace(const Files& files) {
        ide.open(ide.newProject(files));
        app().frame().resize(1600, 1000);
        app().frame().pane(Command::outputPane).ShowPane(true);
        paint();
    }
    static void paint() {
        app().commands.isEnabled(Command::nextResult); // which shows what waits
        QApplication::processEvents();
    }

    int argumentCount = 1;
    char* arguments[1] = {const_cast<char*>("bench")};
    QApplication application{argumentCount, arguments};
    Ide ide{{installProject, installEditor, installPanes}};
};

// 14 MB, and one hit in each file.
Files thousandSources() {
    Files files;
    for (int file = 0; file < 1000; ++file) {
        std::string source;
        for (int line = 0; line < 280; ++line)
            source += line == 200 ? "' the Needle\n" : "' Then send the next line and return its length.  \n";
        files.emplace_back(text::format("part%d.kbs", file), source);
    }
    return files;
}

void findInFiles(benchmark::State& state) {
    Workplace place(thousandSources());
    for (auto _ : state) {
        CFindInFilesDlg::Search("needle", {}, "*.kbs");
        place.paint();
    }
    state.counters["lines"] = outputWindow().GetLineCount();
}

void grepInFiles(benchmark::State& state) {
    Workplace place(thousandSources());
    for (auto _ : state)
        process::run({"/usr/bin/grep", "-rni", "needle", place.ide.home / "demo"});
}

// Events are handled in between, as they are during a build.
void printWarnings(const Workplace& place, int64_t count) {
    const std::string path = place.ide.home / "demo/main.kbs";
    for (int line = 1; line <= count; ++line) {
        app().output->Print(text::format("%s(%d): warning C1006: preprocessor redefinition of 'A'\n", path, line),
                            OutputCategory::warning);
        if (line % 50 == 0) QApplication::processEvents();
    }
    place.paint();
}

void printLines(benchmark::State& state) {
    Workplace place(Files{{"main.kbs", "\n"}});
    for (auto _ : state) {
        state.PauseTiming();
        app().output->Clear();
        malloc_trim(0); // or only the smaller case would find memory that it has touched before
        state.ResumeTiming();
        printWarnings(place, state.range(0));
    }
}

// One more line, until it is painted.
void printBehind(benchmark::State& state) {
    Workplace place(Files{{"main.kbs", "\n"}});
    printWarnings(place, state.range(0));
    for (auto _ : state)
        printWarnings(place, 1);
}

void showShortPath(benchmark::State& state) {
    Workplace place(Files{{"main.kbs", "\n"}});
    printWarnings(place, 100'000);
    for (auto _ : state) {
        app().commands.run(Command::showShortPath, &outputWindow());
        place.paint();
    }
}

Files tenThousandItems() {
    std::string source;
    for (int index = 0; index < 5000; ++index)
        source += text::format("Dim value%d As Byte\nSub step%d()\nDim x As Byte\nx = value%d\nEnd Sub\n", index, index,
                               index);
    return {{"items.kbs", source}, {"main.kbs", "\n"}};
}

void showGroups(CBrowserViewTree& tree) {
    tree.expandToDepth(2);
    Workplace::paint();
}

void fillBrowser(benchmark::State& state) {
    Workplace place(tenThousandItems());
    CBrowserViewTree& tree = projectBrowserView().tree();
    for (auto _ : state) {
        tree.Clear();
        tree.Build();
        showGroups(tree);
    }
}

void fillBrowserAfterEdit(benchmark::State& state) {
    Workplace place(tenThousandItems());
    showGroups(projectBrowserView().tree());
    app().documents.OpenDocumentByPath("main.kbs");
    for (int count = 0; auto _ : state) {
        state.PauseTiming();
        GetActiveEditor()->edit([&] { GetActiveEditor()->SetText(text::format("Dim value%d_ As Byte\n", ++count)); });
        app().browser->Wait(-1, nullptr);
        state.ResumeTiming();
        app().viewsDue();
        place.paint();
    }
}

Files sixteenMegabytes() { return {{"data.bin", std::string(16 << 20, 'x')}}; }

CBinaryView& showBytes() {
    auto* view = static_cast<CBinaryView*>(app().documents.OpenDocumentByPath("data.bin")->view());
    Workplace::paint();
    return *view;
}

void openBytes(benchmark::State& state) {
    Workplace place(sixteenMegabytes());
    for (auto _ : state) {
        const double before = megabytesInUse();
        showBytes();
        state.counters["MB"] = megabytesInUse() - before;
        app().documents.closeWithoutAsking();
    }
}

void typeByte(benchmark::State& state) {
    Workplace place(sixteenMegabytes());
    CBinaryView& view = showBytes();
    for (auto _ : state) {
        QTest::keyClick(&view, '7');
        place.paint();
    }
}

void missBytes(benchmark::State& state) {
    Workplace place(sixteenMegabytes());
    showBytes().with([&](HexBuffer& bytes) {
        const bool isBackwards = state.range(0);
        bytes.SetFindPattern({'a', 'b', 'c'}, false);
        bytes.moveCaret(isBackwards ? HexBuffer::Key::end : HexBuffer::Key::start, HexBuffer::Move::plain);
        for (auto _ : state)
            isBackwards ? bytes.FindPrevious() : bytes.FindNext();
    });
}

}

BENCHMARK(openBytes)->Unit(benchmark::kMillisecond);
BENCHMARK(typeByte)->Unit(benchmark::kMillisecond)->Iterations(200);
BENCHMARK(missBytes)->Arg(false)->Arg(true)->Unit(benchmark::kMillisecond);
BENCHMARK(findInFiles)->Unit(benchmark::kMillisecond);
BENCHMARK(grepInFiles)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(printLines)->Arg(100'000)->Arg(400'000)->Unit(benchmark::kMillisecond);
BENCHMARK(printBehind)->Arg(100)->Arg(400'000)->Unit(benchmark::kMillisecond)->Iterations(100);
BENCHMARK(showShortPath)->Unit(benchmark::kMillisecond);
BENCHMARK(fillBrowser)->Unit(benchmark::kMillisecond);
BENCHMARK(fillBrowserAfterEdit)->Unit(benchmark::kMillisecond);
