// Forms in the IDE. Run it with QT_QPA_PLATFORM=offscreen, or on a display.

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

// Over this process and all below it.
double sumOverProcesses(const std::function<double(const std::string& folder)>& value, const std::string& id = "self") {
    const std::string folder = "/proc/" + id + "/";
    double sum = value(folder);
    for (const std::string& task : files::list(folder + "task"))
        for (const std::string& child : text::split(files::readText(folder + "task/" + task + "children"), ' '))
            if (!child.empty()) sum += sumOverProcesses(value, child);
    return sum;
}

double megabytes() {
    return sumOverProcesses([](const std::string& folder) {
        const std::string sizes = files::readText(folder + "smaps_rollup");
        return double(text::leadingNumber(sizes.substr(sizes.find("Pss:") + 4))) / 1024;
    });
}

double processorSeconds() {
    return sumOverProcesses([](const std::string& folder) {
        const std::vector<std::string> fields = text::split(files::readText(folder + "stat"), ' ');
        return double(std::stol(fields.at(13)) + std::stol(fields.at(14))) / double(sysconf(_SC_CLK_TCK));
    });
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
    state.counters["engines_before"] = (mapped.find("WebEngine") != mapped.npos) + (mapped.find("Qt6Qml") != mapped.npos);
    const double before = megabytes();
    for (auto _ : state)
        sign.showConstants("a.constants.xtxt");
    state.counters["MB"] = megabytes() - before;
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

// Of a page that holds so many objects of data, and has changed one.
void call(benchmark::State& state) {
    startQt();
    Forms forms;
    forms.addHandler("many", "function Encode() {} function Decode(t) { return Array.from(t, (c, i) => ({i, c})); }",
                     "<script>data = external.Data</script>");
    forms.openProject({{"a.many.xtxt", std::string(size_t(state.range()), 'x')}});
    CXTextDoc& form = forms.show("a.many.xtxt");
    constexpr int calls = 50;
    while (state.KeepRunningBatch(calls))
        forms.inPage(form, text::format("for (let i = 0; i < %d; ++i) ++data[i].i, external.Modified = true", calls));
}
BENCHMARK(call)->Arg(1000)->Arg(10000)->Iterations(50)->UseRealTime()->Unit(benchmark::kMillisecond);

void idle(benchmark::State& state) {
    startQt();
    Sign sign;
    sign.showConstants("a.constants.xtxt");
    const auto pass = [](std::chrono::seconds time) {
        QEventLoop loop;
        QTimer::singleShot(time, &loop, &QEventLoop::quit);
        loop.exec();
    };
    pass(std::chrono::seconds(2));
    const double before = processorSeconds();
    for (auto _ : state)
        pass(std::chrono::seconds(5));
    state.counters["per_cent"] = (processorSeconds() - before) / 5 * 100;
}
BENCHMARK(idle)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

}
