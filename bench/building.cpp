// How long a project's developer waits: for a build that finds nothing to do, and for one that compiles everything.

#include "testing/projects/workshop.h"

#include <benchmark/benchmark.h>

#include <sys/resource.h>

namespace {

Workshop& projectOf(int sourceCount) {
    static Workshop workshop;
    workshop.useRealTools();
    workshop.write("plat/P1/p.kph", "Event(1) start()\n");
    workshop.write("demo/common.kbh", "Const k = 3\n");
    std::vector<std::string> items;
    for (int number = 0; number < sourceCount; ++number) {
        const std::string name = "source" + std::to_string(number) + ".kbs";
        workshop.write("demo/" + name,
                       text::format("include \"common.kbh\"\nSub Count%d(n As Long)\nn = n + k\nEnd Sub\n", number));
        items.push_back("path=" + name + "\ntype=basic\n");
    }
    workshop.project("", items);
    return workshop;
}

void nothingChanged(benchmark::State& state) {
    Workshop& workshop = projectOf(int(state.range(0)));
    workshop.build();
    for (auto _ : state)
        if (!workshop.build().ends_with("No relevant changes found.\n")) state.SkipWithError("something was rebuilt");
}

double childrenSeconds() {
    rusage used;
    getrusage(RUSAGE_CHILDREN, &used);
    return double(used.ru_utime.tv_sec + used.ru_stime.tv_sec) +
           double(used.ru_utime.tv_usec + used.ru_stime.tv_usec) * 1e-6;
}

// `busy`: how many processors were at work on average
void everythingCompiled(benchmark::State& state) {
    Workshop& workshop = projectOf(int(state.range(0)));
    const double before = childrenSeconds();
    for (auto _ : state)
        if (workshop.build({"-r"})[0] != '0') state.SkipWithError("the build failed");
    state.counters["busy"] = benchmark::Counter(childrenSeconds() - before, benchmark::Counter::kIsRate);
}

}

BENCHMARK(nothingChanged)->Arg(1000)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(everythingCompiled)->Arg(1000)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
