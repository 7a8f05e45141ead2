// What the HTML UI library costs when it is loaded late: the first page, further ones, calls, templates, and doing
// nothing.

#include "interfaces/wevo.h"
#include "system/dual.h"
#include "system/files.h"
#include "system/properties.h"
#include "system/text.h"

#include <QApplication>
#include <QTimer>
#include <QWidget>
#include <benchmark/benchmark.h>
#include <sstream>

namespace {

class External : public com::Dispatch<External, IDispatch> {
public:
    HRESULT get_Data(VARIANT* value) { return returnVariant(data, value); }
    HRESULT put_Data(VARIANT value) { return VariantCopy(&data, &value); }
    HRESULT Tick() { return ++ticks, S_OK; }

    static std::span<const com::Member<External>> members() {
        static const com::Member<External> table[] = {com::getter<External, &External::get_Data>(1),
                                                      com::setter<External, &External::put_Data>(1),
                                                      com::method<External, &External::Tick>(2)};
        return table;
    }

    void awaitTick() {
        for (const int before = ticks; ticks == before;)
            QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }

    Variant data;
    int ticks = 0;
};

class Form {
public:
    Form(External& external, const std::string& script) {
        const auto site = com::create<IWevoClientSite>(CLSID_WevoClientSite);
        site->SetExternal(&external);
        com::check(site->Install(browser_.get()));
        QWidget* window;
        browser_->get_Window(&window);
        window->show();
        com::check(browser_->ShowHtml(Bstr("<input><script>onload = () => {" + script + "}</script>")));
        external.awaitTick();
    }
    ~Form() {
        browser_ = nullptr;
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

private:
    Ref<IWevoBrowser> browser_ = com::create<IWevoBrowser>(CLSID_WevoBrowser);
};

// The folders in /proc of a process and of all that it has started.
std::vector<std::string> family(const std::string& process = "self") {
    const std::string folder = "/proc/" + process + "/";
    std::vector<std::string> folders{folder};
    for (const std::string& thread : files::list(folder + "task")) {
        std::istringstream children(files::readText(folder + "task/" + thread + "children"));
        for (std::string child; children >> child;)
            std::ranges::copy(family(child), std::back_inserter(folders));
    }
    return folders;
}

double megabytes() {
    double sum = 0;
    for (const std::string& process : family()) {
        const std::string memory = files::readText(process + "smaps_rollup");
        sum += double(text::leadingNumber(memory.substr(memory.find("Pss:") + 4))) / 1024;
    }
    return sum;
}

double processorSeconds(const std::vector<std::string>& processes) {
    double sum = 0;
    for (const std::string& process : processes)
        for (const std::string& thread : files::list(process + "task"))
            sum += double(text::leadingNumber(files::readText(process + "task/" + thread + "schedstat"))) / 1e9;
    return sum;
}

void pass(int milliseconds) {
    QEventLoop loop;
    QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
    loop.exec();
}

Ref<External> externalWithRows(int64_t count) {
    const auto external = com::make<External>();
    const auto script = com::create<IWevoScript>(CLSID_WevoScript);
    com::check(script->AddNamedItem(Bstr("external"), external.get(), VARIANT_FALSE));
    com::check(script->Run(Bstr(text::format(
        "var d = []; for (var i = 0; i < %d; ++i) d.push({name: 'N' + i, value: i, note: ''}); external.Data = d;",
        count))));
    return external;
}

void firstForm(benchmark::State& state) {
    const double memoryBefore = megabytes(), timeBefore = processorSeconds(family());
    const auto external = com::make<External>();
    std::optional<Form> form;
    for (auto _ : state)
        form.emplace(*external, "external.Tick()");
    const std::vector<std::string> processes = family();
    state.counters["all_cpu_s"] = processorSeconds(processes) - timeBefore;
    state.counters["added_MB"] = megabytes() - memoryBefore;
    pass(3000);
    const double rested = processorSeconds(processes);
    pass(5000);
    state.counters["idle_percent"] = (processorSeconds(processes) - rested) / 5 * 100;
}
BENCHMARK(firstForm)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);

void furtherForm(benchmark::State& state) {
    const auto external = com::make<External>();
    for (auto _ : state)
        Form(*external, "external.Tick()");
}
BENCHMARK(furtherForm)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);

void callFromAPage(benchmark::State& state) {
    const Ref<External> external = externalWithRows(state.range());
    const Form form(*external, "for (var d = external.Data;; ++d[0].value) external.Tick()");
    for (auto _ : state)
        external->awaitTick();
}
BENCHMARK(callFromAPage)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(50)->Arg(1)->Arg(1000)->Arg(10'000);

void templateOverData(benchmark::State& state) {
    const Ref<External> external = externalWithRows(state.range());
    const auto processor = com::create<IWevoProcessor>(u"Wevo.Processor");
    processor->AddNamedItem(Bstr("external"), external.get());
    const Bstr html("<?for (var i = 0; i < external.Data.length; ++i) {?><td><?%external.Data[i].name?></td><?}?>");
    for (auto _ : state)
        if (processor->ProcessHtmlEx(html, nullptr, Bstr().put()) != S_OK) state.SkipWithError("It failed.");
}
BENCHMARK(templateOverData)->Unit(benchmark::kMillisecond)->Arg(1)->Arg(1000)->Arg(10'000);

// Without an engine for its language, a run ends when the template is translated.
void translation(benchmark::State& state) {
    const auto processor = com::create<IWevoProcessor>(u"Wevo.Processor");
    processor->put_Language(EWevoLang_VBScript);
    std::string segments;
    for (int64_t i = 0; i < state.range(); ++i)
        segments += "<p><?if (a) {?><?%a?><?}?></p>\n";
    const Bstr html(segments);
    for (auto _ : state)
        processor->ProcessHtmlEx(html, nullptr, Bstr().put());
}
BENCHMARK(translation)->Unit(benchmark::kMillisecond)->Arg(50'000)->Arg(100'000)->Arg(200'000);

}

int main(int count, char** arguments) {
    benchmark::Initialize(&count, arguments);
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(count, arguments);
    benchmark::RunSpecifiedBenchmarks();
}
