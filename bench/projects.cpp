// How long the IDE takes to open a project, how much of that is the parse, and whether closing gives all memory back.

#include "system/properties.h"
#include "vexa/project/room.h"
#include "vexa/testing/ide.h"

#include <QApplication>
#include <benchmark/benchmark.h>
#include <malloc.h>

namespace {

using namespace vexa;

Ide newIde() {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) {});
    static int count = 0;
    [[maybe_unused]] static auto* application = new QApplication(count, nullptr); // too late to end at exit
    return Ide({installProject});
}

// With no editor to open.
std::string sample(const Ide& ide) {
    const std::string project = ide.copyOf("samples/counter");
    files::replace(project + "usr", "");
    return project;
}

void openAndClose(benchmark::State& state, const std::string& project) {
    const auto round = [&] {
        if (!Ide::open(project)) state.SkipWithError("The project did not open.");
        app().projects->CloseProject();
        QApplication::processEvents();
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    };
    round();
    const size_t before = mallinfo2().uordblks;
    for (auto _ : state)
        round();
    state.counters["kept_KB"] = (double(mallinfo2().uordblks) - double(before)) / 1024;
}

void openSample(benchmark::State& state) {
    const Ide ide = newIde();
    openAndClose(state, sample(ide));
}
BENCHMARK(openSample)->Iterations(100)->UseRealTime()->Unit(benchmark::kMillisecond);

// What the code browser alone has to do for it.
void parseSample(benchmark::State& state) {
    const Ide ide = newIde();
    const Bstr header(sourcePath("platforms/simulator/simulator.kph")),
        source(path::join(path::folderOf(sample(ide)), "main.kbs"));
    IKvBrowser& browser = *app().browser;
    for (auto _ : state) {
        Ref<IKvBrowserFile> file;
        browser.AddFile(EKvLang_Basic, header, EKvBrowserFileFlag_NoInvalidate, file.put());
        browser.put_PlatformModule(com::get(*file, &IKvBrowserFile::get_Module).get());
        browser.AddFile(EKvLang_Basic, source, 0, file.put());
        com::get(browser, &IKvBrowser::Wait, -1);
        browser.Reset();
    }
}
BENCHMARK(parseSample)->Iterations(100)->UseRealTime()->Unit(benchmark::kMillisecond);

void openManySources(benchmark::State& state) {
    const Ide ide = newIde();
    std::vector<std::pair<std::string, std::string>> sources;
    for (int64_t number = 0; number < state.range(); ++number)
        sources.emplace_back(text::format("source%d.kbs", number),
                             text::format("Public Sub work%d()\n    sys.debugprint(\"x\")\nEnd Sub\n", number));
    openAndClose(state, ide.newProject(sources));
}
BENCHMARK(openManySources)->Arg(250)->Arg(1000)->Arg(4000)->Iterations(3)->UseRealTime()->Unit(benchmark::kMillisecond);

}
