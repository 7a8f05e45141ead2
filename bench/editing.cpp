// The editor in a source of 20,000 lines. Run it with QT_QPA_PLATFORM=offscreen, or on a display.

#include "vexa/editor/control/source_edit_ctrl.h"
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
    explicit OpenSource(const std::string& text = longSource()) {
        ide.open(ide.newProject({{"main.kbs", text}}));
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

// The component alone, which reports nothing: the peer of the three cases above.
template <void (*work)(CScintillaCtrl&)> void bare(benchmark::State& state) {
    const OpenSource ide("");
    const std::string text = longSource();
    CScintillaCtrl component;
    component.resize(1200, 800);
    component.show();
    for (auto _ : state) {
        state.PauseTiming();
        component.SetText(text);
        state.ResumeTiming();
        work(component);
        ide.paint();
    }
}

// The hit is the component's target.
void forEachHit(CScintillaCtrl& component, std::string_view wanted, const std::function<void(TextRange)>& work) {
    component.send(CScintillaCtrl::SCI_SETSEARCHFLAGS, 0);
    for (long from = 0;; from = component.send(CScintillaCtrl::SCI_GETTARGETEND)) {
        component.send(CScintillaCtrl::SCI_SETTARGETRANGE, from, component.GetLength());
        const int hit = int(component.send(CScintillaCtrl::SCI_SEARCHINTARGET, long(wanted.size()), wanted.data()));
        if (hit < 0) return;
        work({hit, hit + int(wanted.size())});
    }
}

void replacing(CScintillaCtrl& component) {
    forEachHit(component, "' ", [&](TextRange) { component.send(CScintillaCtrl::SCI_REPLACETARGET, 3, "'--"); });
}

void commenting(CScintillaCtrl& component) {
    {
        const UndoGroup oneStep(component);
        for (int line = 0; line < component.GetLineCount(); ++line)
            component.send(CScintillaCtrl::SCI_INSERTTEXT, component.PositionFromLine(line), "'");
    }
    component.send(CScintillaCtrl::SCI_UNDO);
}

void marking(CScintillaCtrl& component) {
    forEachHit(component, "x", [&](TextRange hit) { component.IndicatorFillRange(indicator::match, hit); });
}

// The key waits for the parser, which may have the rest of a block to offer.
void enter(benchmark::State& state) {
    OpenSource source;
    source->MoveCaret(source->GetLineEndPosition(19'998));
    for (auto _ : state) {
        QTest::keyClick(GetActiveEditor(), Qt::Key_Return);
        source.paint();
        state.PauseTiming();
        source->Undo();
        source.paint();
        state.ResumeTiming();
    }
}

// From the key to the painted list of 10,000 names.
void openList(benchmark::State& state) {
    std::string text;
    for (int index = 0; index < 10'000; ++index)
        text += text::format("Dim name_%d As Byte\n", index * 7919 % 10'000);
    OpenSource source(text + "Sub s()\ndisplay.enabled = \nEnd Sub\n");
    source->MoveCaret(source->GetLineEndPosition(10'001));
    source.paint();
    for (auto _ : state) {
        source.ide.run(Command::autoCompleteList);
        if (!eventually([] { return sourceEditorOf(app().documents.GetActiveDocument())->isCompleting(); }))
            return state.SkipWithError("no list");
        source.paint();
        QTest::keyClick(GetActiveEditor(), Qt::Key_Escape);
    }
}

}

BENCHMARK(showFile)->Unit(benchmark::kMillisecond)->Iterations(10);
BENCHMARK(key)->ArgsProduct({{0, 19'999}, {false, true}})->Unit(benchmark::kMillisecond)->Iterations(1000);
BENCHMARK(replaceAll)->Unit(benchmark::kMillisecond)->Iterations(10);
BENCHMARK(commentAllAndUndo)->Unit(benchmark::kMillisecond)->Iterations(10);
BENCHMARK(markMatches)->Unit(benchmark::kMillisecond)->Iterations(10);
BENCHMARK(bare<replacing>)->Unit(benchmark::kMillisecond)->Iterations(10);
BENCHMARK(bare<commenting>)->Unit(benchmark::kMillisecond)->Iterations(10);
BENCHMARK(bare<marking>)->Unit(benchmark::kMillisecond)->Iterations(10);
BENCHMARK(enter)->Unit(benchmark::kMillisecond)->Iterations(50);
BENCHMARK(openList)->Unit(benchmark::kMillisecond)->Iterations(20);
