// What the user waits for in the whole IDE, and what it takes of the computer. Off screen, unless QT_QPA_PLATFORM says
// otherwise.

#include "vexa/rooms.h"
#include "vexa/testing/demo.h"

#include <Qsci/qsciscintillabase.h>
#include <benchmark/benchmark.h>
#include <fstream>
#include <malloc.h>

using namespace vexa;

namespace {

using Clock = std::chrono::steady_clock;
double secondsSince(Clock::time_point start) { return std::chrono::duration<double>(Clock::now() - start).count(); }

// A number from the status of a process: "VmRSS:   1234 kB".
double megabytesOf(int process, const std::string& field) {
    std::ifstream status(text::format("/proc/%d/status", process));
    double kilobytes = 0;
    for (std::string word; status >> word && word != field;) {
    }
    return status >> kilobytes, kilobytes / 1024;
}

double processorSecondsOf(int process) {
    clockid_t clock;
    timespec time{};
    if (clock_getcpuclockid(process, &clock) == 0) clock_gettime(clock, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

// This program is started again as one of these two, and ends when a key has been painted.
[[noreturn]] void typeAndEnd(QsciScintillaBase& editor) {
    (void)QTest::qWaitForWindowExposed(editor.window());
    const long length = editor.SendScintilla(QsciScintillaBase::SCI_GETLENGTH);
    QTest::keyClick(&editor, ' ');
    QApplication::processEvents();
    _exit(editor.SendScintilla(QsciScintillaBase::SCI_GETLENGTH) == length);
}

[[noreturn]] void beEmptyWindow() {
    QsciScintillaBase editor;
    editor.showMaximized();
    typeAndEnd(editor);
}

[[noreturn]] void beIde() {
    CVEXAApp application({}, userAtTheWindows());
    application.InitInstance(allRooms());
    application.openFirstProject();
    typeAndEnd(*GetActiveEditor());
}

// A home folder in which a sample was open when the IDE ended.
struct LastSession {
    LastSession() {
        settings::useFolder(ide.home / ".config/kavor");
        unsetenv("XDG_CONFIG_HOME");
        ide.quit();
        ide.start();
        Ide::open(ide.copyOf("samples/counter"));
        ide.quit();
    }
    Ide ide{{allRooms().begin(), allRooms().end()}};
};

void start(benchmark::State& state) {
    const LastSession last;
    const auto timeOf = [&](const char* role) {
        const auto start = Clock::now();
        if (process::run({files::programPath(), role}).exitCode) state.SkipWithError("The key did not arrive.");
        return secondsSince(start);
    };
    double empty = 0, ide = 0;
    for (auto _ : state) {
        empty += timeOf("empty");
        const double time = timeOf("ide");
        state.SetIterationTime(time);
        ide += time;
    }
    state.counters["times_an_empty_window"] = ide / empty;
}
BENCHMARK(start)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(10);

// The program itself, three seconds after its start.
void nothingHappens(benchmark::State& state) {
    const LastSession last;
    for (auto _ : state) {
        process::Child vexa({programPath("vexa")});
        std::this_thread::sleep_for(std::chrono::seconds(3));
        const double before = processorSecondsOf(vexa.id());
        std::this_thread::sleep_for(std::chrono::seconds(5));
        state.counters["per_cent_of_a_core"] = (processorSecondsOf(vexa.id()) - before) / 5 * 100;
        state.counters["resident_MB"] = megabytesOf(vexa.id(), "VmRSS:");
        state.counters["own_MB"] = megabytesOf(vexa.id(), "RssAnon:");
        vexa.stop();
        vexa.wait();
    }
}
BENCHMARK(nothingHappens)->Unit(benchmark::kSecond)->UseRealTime()->Iterations(1);

void changeTheSource() { pressOnLine(1, "Space"); }

void runAfterAChange(benchmark::State& state) {
    Demo demo(allRooms());
    Ide::open(demo.ide.copyOf("samples/counter"));
    app().project->setTargetAddress(demo.simulator.mac());
    app().projects->setDebugMode(true);
    for (auto _ : state) {
        changeTheSource();
        const auto start = Clock::now();
        press("F5");
        if (!Ide::waitFor(State::running)) state.SkipWithError("The sample does not run.");
        state.SetIterationTime(secondsSince(start));
    }
}
BENCHMARK(runAfterAChange)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(10);

constexpr const char* counting = "Dim n As Word\nSub on_sys_init()\nDim m As Long\nDim s As String\nWhile True\n"
                                 "n = n + 1\nm = m + n\ns = str(n)\nWend\nEnd Sub\n";

void stepOnce(benchmark::State& state) {
    press("F10");
    if (lineOfNextStop() < 0) state.SkipWithError("The step does not end.");
    QApplication::processEvents();
}

// Watches, locals and call stack can all be seen.
void step(benchmark::State& state) {
    Demo demo(allRooms());
    demo.open(counting);
    pressOnLine(6, "F9");
    press("F5");
    lineOfNextStop();
    watch("n, m, s, sys.timer, n + 1");
    app().frame().addDockWidget(Qt::RightDockWidgetArea, &app().frame().pane(Command::localsPane));
    app().frame().addDockWidget(Qt::RightDockWidgetArea, &app().frame().pane(Command::callStackPane));
    for (auto _ : state)
        stepOnce(state);
}
BENCHMARK(step)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(200);

void debugPrint(benchmark::State& state) {
    Demo demo(allRooms());
    demo.open();
    Listening listening;
    int printed = 0, awaited = 0;
    app().session.stateChanged.listen(listening, [&](State old) { printed += old == State::runningTrace; });
    press("F5");
    eventually([&] { return printed > 0; });
    for (auto _ : state)
        if (++awaited; !eventually([&] { return printed > awaited; })) state.SkipWithError("Nothing is printed.");
}
BENCHMARK(debugPrint)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(2000);

// A thousand edits with a build each, then a thousand steps.
void longDay(benchmark::State& state) {
    Demo demo(allRooms());
    demo.open(counting);
    pressOnLine(6, "F9");
    const auto work = [&](int count) {
        for (int round = 0; round < count; ++round) {
            changeTheSource();
            press("F7");
            if (!Ide::waitFor(State::built)) state.SkipWithError("The build has failed.");
        }
        press("F5");
        lineOfNextStop();
        for (int round = 0; round < count; ++round)
            stepOnce(state);
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    };
    work(20);
    const double heap = double(mallinfo2().uordblks), resident = megabytesOf(getpid(), "VmRSS:");
    for (auto _ : state)
        work(1000);
    state.counters["kept_KB"] = (double(mallinfo2().uordblks) - heap) / 1024;
    state.counters["more_resident_MB"] = megabytesOf(getpid(), "VmRSS:") - resident;
}
BENCHMARK(longDay)->Unit(benchmark::kSecond)->UseRealTime()->Iterations(1);

}

int main(int count, char** arguments) {
    const std::string_view role = count > 1 ? arguments[1] : "";
    const bool isChild = role == "empty" || role == "ide";
    if (!isChild) hasOwnNetwork();
    setenv("QT_QPA_PLATFORM", "offscreen", false);
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) {});
    const QApplication qt(count, arguments);
    if (isChild) role == "ide" ? beIde() : beEmptyWindow();
    benchmark::Initialize(&count, arguments);
    benchmark::RunSpecifiedBenchmarks();
}
