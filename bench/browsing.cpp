// How long the editor waits for the code browser, and how long the browser keeps the editor's thread busy.

#include "testing/code/browsed_project.h"
#include "testing/projects/project_copy.h"

#include <benchmark/benchmark.h>

#include <malloc.h>
#include <poll.h>
#include <sys/resource.h>
#include <unistd.h>

namespace {

constexpr int fileCount = 100, procedureLines = 10;

const char* extension(const benchmark::State& state) { return state.range(0) == EKvLang_C ? ".kc" : ".kbs"; }

std::string sourceText(const benchmark::State& state, int file, int lines) {
    constexpr std::string_view basic = "Function sum%d_%d(count As Word) As Long\n"
                                       "    Dim i As Word\n"
                                       "    Dim total As Long\n"
                                       "    For i = 1 To count\n"
                                       "        If i Mod limit = 0 Then total = total + i * 3\n"
                                       "    Next i\n"
                                       "    If total > 1000 Then total = sys.timer\n"
                                       "    sum%d_%d = total\n"
                                       "End Function\n\n";
    constexpr std::string_view c = "long sum%d_%d(unsigned int count) {\n"
                                   "    unsigned int i;\n"
                                   "    long total = 0;\n"
                                   "    for (i = 1; i <= count; i++) {\n"
                                   "        if (i %% limit == 0) total = total + i * 3;\n"
                                   "    }\n"
                                   "    if (total > 1000) total = sys.timer;\n"
                                   "    return total;\n"
                                   "}\n\n";
    const bool isC = state.range(0) == EKvLang_C;
    std::string text = isC ? "#include \"common.kh\"\n" : "Include \"common.kbh\"\n";
    for (int number = 0; number < lines / procedureLines; ++number)
        text += text::format(isC ? c : basic, file, number, file, number);
    return text;
}

struct Project : BrowsedProject {
    Project(const benchmark::State& state, int count, int lines) {
        usePlatform();
        add("common.kbh", "Const limit = 7\n");
        add("common.kh", "#define limit 7\n");
        std::string description = "[project]\nplatform=simulator\noutput=big.kpc\n";
        for (int number = 0; number < count; ++number) {
            const std::string name = text::format("file%d%s", number, extension(state));
            text = sourceText(state, number, lines);
            last = add(name, text);
            description += text::format("[file%d]\npath=%s\ntype=%s\n", number + 1, name,
                                        state.range(0) == EKvLang_C ? "c" : "basic");
        }
        write("big.kpr", description);
    }

    Ref<IKvBrowserFile> last;
    std::string text; // of the last file
};

double milliseconds(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) * 1e-6;
}

void firstParse(benchmark::State& state) {
    std::optional<Project> project;
    for (auto _ : state) {
        state.PauseTiming();
        project.emplace(state, fileCount, 500);
        state.ResumeTiming();
        project->settle();
    }
    if (com::get(*project->last, &IKvBrowserFile::get_ErrorList)) state.SkipWithError("the source has marks");
}

// What the first parse is compared with.
void fullBuild(benchmark::State& state) {
    const Project project(state, fileCount, 500);
    const auto childrensTime = [] {
        rusage used;
        getrusage(RUSAGE_CHILDREN, &used);
        return double(used.ru_utime.tv_sec + used.ru_stime.tv_sec) * 1e3 +
               double(used.ru_utime.tv_usec + used.ru_stime.tv_usec) * 1e-3;
    };
    const double before = childrensTime();
    for (auto _ : state)
        if (const process::Result result = make(project.folder / "big.kpr", {"-r"}); result.exitCode != 0)
            state.SkipWithError(
                result.output.substr(result.output.size() - std::min<size_t>(300, result.output.size())).c_str());
    state.counters["cpu_ms"] = benchmark::Counter(childrensTime() - before, benchmark::Counter::kAvgIterations);
}

// The timer starts the work, and a loop like the IDE's serves it.
void backgroundParse(benchmark::State& state) {
    Project project(state, fileCount, 500);
    loop::MessageLoop& messages = loop::MessageLoop::current();
    double longest = 0;
    for (auto _ : state) {
        project.events.clear();
        project.browser->InvalidateAllFiles();
        while (std::ranges::count(project.events, "complete") == 0) {
            pollfd due{messages.descriptor(), POLLIN, 0};
            poll(&due, 1, -1);
            const double start = milliseconds(CLOCK_THREAD_CPUTIME_ID);
            messages.dispatchWaiting();
            longest = std::max(longest, milliseconds(CLOCK_THREAD_CPUTIME_ID) - start);
        }
    }
    state.counters["longest_busy_ms"] = longest;
}

// In the last procedure of 10,000 lines, after an edit there or at the top.
void complete(benchmark::State& state, bool hasReparsePoints) {
    Project project(state, 1, 10'000);
    project.settle();
    project.browser->put_MaxThreadCount(0);
    const size_t dot = project.text.rfind("sys.") + 4;
    const Caret caret(project.text, "", dot);
    project.last->put_Reader(com::make<EditorText>(project.text).get());
    project.last->Invalidate(hasReparsePoints ? caret.line : 0);
    for (auto _ : state) {
        const Ref<IKvAutoComplete> members = completionAt(*project.last, caret);
        if (!members || !com::get(*members, &IKvAutoComplete::get_Object)) state.SkipWithError("no members");
    }
}
void completion(benchmark::State& state) { complete(state, true); }
void completionFromTheTop(benchmark::State& state) { complete(state, false); }

double residentKilobytes() {
    malloc_trim(0);
    return std::stod(text::split(files::readText("/proc/self/statm"), ' ').at(1)) * double(getpagesize()) / 1024;
}

// Each edit is followed by a completion and a parse.
void edits(benchmark::State& state) {
    Project project(state, 10, 500);
    const auto editor = com::make<EditorText>("");
    project.last->put_Reader(editor.get());
    const Caret caret(project.text, "", project.text.rfind("sys.") + 4);
    int count = 0;
    const auto edit = [&] {
        const char* declaration = state.range(0) == EKvLang_C ? "long added%d[%d];\n" : "Dim added%d(%d) As Long\n";
        ++count;
        editor->text = project.text + text::format(declaration, count, count);
        project.last->Invalidate(caret.line);
        completionAt(*project.last, caret);
        project.settle();
    };
    while (count < 200)
        edit();
    const double before = residentKilobytes();
    for (auto _ : state)
        edit();
    state.counters["growth_kb"] = residentKilobytes() - before;
}

void inBothLanguages(benchmark::internal::Benchmark* run) {
    run->ArgName("c")
        ->Arg(EKvLang_Basic)
        ->Arg(EKvLang_C)
        ->Unit(benchmark::kMillisecond)
        ->MeasureProcessCPUTime()
        ->UseRealTime();
}

}

BENCHMARK(firstParse)->Apply(inBothLanguages)->Iterations(5);
BENCHMARK(fullBuild)->Apply(inBothLanguages)->Iterations(2);
BENCHMARK(backgroundParse)->Apply(inBothLanguages)->Iterations(2);
BENCHMARK(completion)->Apply(inBothLanguages);
BENCHMARK(completionFromTheTop)->Apply(inBothLanguages);
BENCHMARK(edits)->Apply(inBothLanguages)->Iterations(1000);
