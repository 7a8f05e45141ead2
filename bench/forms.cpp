// Forms in the IDE; html_ui.cpp has their memory, calls and rest.
// Run it with QT_QPA_PLATFORM=offscreen, or on a display.

#include "vexa/forms/test/forms.h"

#include <benchmark/benchmark.h>

using namespace vexa;

namespace {

// The browser engine can't start a second time in one process.
void startQt() {
    static int argumentCount = 1;
    static char* arguments[] = {const_cast<char*>("bench")};
    static const auto* application [[maybe_unused]] = new QApplication(argumentCount, arguments);
}

struct Sign : Forms {
    Sign() {
        const std::string settings = files::readText(sourcePath("samples/sign/settings.xtxt"));
        openProject({{"a.constants.xtxt", settings}, {"b.constants.xtxt", settings}, {"main.kbs", ""}});
    }
    static CXTextDoc& showConstants(const std::string& name) {
        CXTextDoc& form = open(name);
        comesToShow(form, "PATTERN");
        return form;
    }
};

void firstForm(benchmark::State& state) {
    startQt();
    Sign sign;
    const std::string mapped = files::readText("/proc/self/maps");
    state.counters["engines_before"] =
        (mapped.find("WebEngine") != mapped.npos) + (mapped.find("Qt6Qml") != mapped.npos);
    for (auto _ : state)
        sign.showConstants("a.constants.xtxt");
}
BENCHMARK(firstForm)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

void furtherForm(benchmark::State& state) {
    startQt();
    Sign sign;
    sign.showConstants("a.constants.xtxt");
    for (auto _ : state)
        app().documents.close(sign.showConstants("b.constants.xtxt"));
}
BENCHMARK(furtherForm)->Iterations(10)->UseRealTime()->Unit(benchmark::kMillisecond);

void dialog(benchmark::State& state) {
    startQt();
    Forms forms;
    forms.addHandler("kv", kvScript, kvPage);
    files::replace(forms.handlerFile("kv/d.html"), "<body onload='external.CloseDialog(1)'>");
    forms.openProject({{"a.kv.xtxt", ""}});
    CXTextDoc& form = forms.show("a.kv.xtxt");
    for (auto _ : state)
        forms.inPage(form, "external.ShowDialog('d.html', '', 0)");
}
BENCHMARK(dialog)->Iterations(10)->UseRealTime()->Unit(benchmark::kMillisecond);

}
