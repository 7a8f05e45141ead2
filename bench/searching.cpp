// The search bar in a project of 10,000 items, and the reader of the search service's replies. Run it with
// QT_QPA_PLATFORM=offscreen, or on a display.

#include "vexa/assistant/answers/json_reader.h"
#include "vexa/assistant/room.h"
#include "vexa/editor/room.h"
#include "vexa/project/room.h"
#include "vexa/testing/ide.h"

#include <QListView>
#include <QToolBar>
#include <benchmark/benchmark.h>

using namespace vexa;

namespace {

std::vector<std::pair<std::string, std::string>> manyItems() {
    std::vector<std::pair<std::string, std::string>> sources;
    for (int file = 0; file < 50; ++file) {
        std::string source;
        for (int item = file * 100; item < (file + 1) * 100; ++item)
            source +=
                text::format("Public Dim level_%d As Word\nSub step_%d(x As Word, s As String)\nEnd Sub\n", item, item);
        sources.emplace_back(text::format("part%d.kbs", file), source);
    }
    return sources;
}

// Two texts in turn, each until its results are painted.
void key(benchmark::State& state, const char* first, const char* second) {
    int argumentCount = 1;
    char* arguments[] = {const_cast<char*>("bench")};
    QApplication application(argumentCount, arguments);
    Ide ide({installProject, installEditor, installAssistant});
    ide.open(ide.newProject(manyItems()));
    app().documents.OpenDocumentByPath("part0.kbs");
    app().frame().activateWindow();
    VARIANT_BOOL isIdle;
    app().browser->Wait(-1, &isIdle);
    (void)QTest::qWaitForWindowActive(&app().frame());
    app().searchBar->focus();
    for (auto _ : state) {
        std::swap(first, second);
        app().searchBar->setText(first);
        QApplication::processEvents();
    }
    const auto* results = app().frame().searchBar().findChild<QListView*>();
    if (results->model()->rowCount() <= 3) state.SkipWithError("Nothing was found.");
}

void readJson(benchmark::State& state, const char* start, const char* part, const char* end) {
    std::string json = start;
    while (std::ssize(json) < state.range(0))
        json += part;
    json += end;
    for (auto _ : state)
        if (!JsonReader(json).Parse()) state.SkipWithError("The text is no JSON.");
    state.SetBytesProcessed(state.iterations() * std::ssize(json));
}

}

BENCHMARK_CAPTURE(key, mostItems, "s", "e")->Unit(benchmark::kMillisecond)->Iterations(100);
BENCHMARK_CAPTURE(key, fewItems, "step_123", "step_124")->Unit(benchmark::kMillisecond)->Iterations(100);
BENCHMARK_CAPTURE(readJson, oneString, "[\"", "some text\\n", "\"]")->Range(1 << 12, 1 << 21);
BENCHMARK_CAPTURE(readJson, objects, "[", R"({"a": 1.5, "b": "c"}, )", "0]")->Range(1 << 12, 1 << 21);
