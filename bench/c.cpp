// The C compiler as the make utility starts it: the time includes loading its components and writing the object file.

#include "interfaces/celko.h"
#include "interfaces/sybra.h"
#include "system/process.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"

#include <benchmark/benchmark.h>
#include <sys/resource.h>

// What basicProgram is for BASIC: ten lines for each function.
static std::string cProgram(int functions) {
    std::string source = "#define LIMIT 10\nunsigned total;\n";
    for (int index = 0; index < functions; ++index)
        source += text::format("// Adds up what is due for slot %d.\n"
                               "unsigned Sum%d(unsigned first, unsigned char count) {\n"
                               "  unsigned i;\n"
                               "  for (i = first; i <= first + count; i++) {\n"
                               "    if (i %% 3 == 0 && total < LIMIT * 100) {\n"
                               "      total = total + i * 2;\n"
                               "    }\n"
                               "  }\n"
                               "  return total;\n"
                               "}\n",
                               index, index);
    return source;
}

static void compile(benchmark::State& state, const char* compiler, const std::string& source) {
    const TemporaryFolder folder;
    files::replace(folder / "source", source);
    const std::string platform = "-p" + sourcePath("platforms/simulator/simulator.kph");
    for (auto _ : state) {
        const process::Result result =
            process::run({programPath(compiler), "source", "-osource.obj", "-c24", "-a32", platform}, folder / "");
        if (result.exitCode) state.SkipWithError(result.output.c_str());
    }
}

static void functions(benchmark::State& state) {
    compile(state, "cevo", cProgram(int(state.range())));
    rusage compilers{}; // of which this was the largest so far
    getrusage(RUSAGE_CHILDREN, &compilers);
    state.counters["MB"] = double(compilers.ru_maxrss) * 1024 / 1e6;
    state.counters["lines"] =
        benchmark::Counter(double(state.range() * 10), benchmark::Counter::kIsIterationInvariantRate);
}
BENCHMARK(functions)->Arg(1'000)->Arg(8'000)->Arg(32'000)->UseRealTime()->Unit(benchmark::kMillisecond);

// The same text through the language service.
static void parse(benchmark::State& state) {
    const std::string source = cProgram(int(state.range()));
    for (auto _ : state) {
        const auto parser = com::create<IKvParser>(CLSID_KvCParser);
        com::check(parser->put_Module(com::create<IKvModule>(CLSID_KvModule).get()));
        com::check(parser->Parse(EKvParse_Module, Bstr("source"), source.data(), source.size()));
    }
}
BENCHMARK(parse)->Arg(1'000)->Arg(8'000)->Arg(32'000)->Unit(benchmark::kMillisecond);

// Every source of every build pays this.
BENCHMARK_CAPTURE(compile, oneLineOfC, "cevo", "int a;\n")->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(compile, oneLineOfBasic, "bevo", "Dim a As Short\n")->UseRealTime()->Unit(benchmark::kMillisecond);
