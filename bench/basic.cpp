#include "bench/basic_program.h"
#include "bevo/compiler.h"
#include "common/tools/memory.h"
#include "testing/files/temporary_folder.h"

#include <benchmark/benchmark.h>

static const bool asInTheProgram = (growInLargePieces(), true);

static void countLines(benchmark::State& state, int functions) {
    state.counters["lines"] = benchmark::Counter(functions * 10, benchmark::Counter::kIsIterationInvariantRate);
}

static void readTokens(benchmark::State& state) {
    const std::string source = basicProgram(int(state.range()));
    for (auto _ : state) {
        CPreProcessor preprocessor(false);
        preprocessor.Push("program.kbs", source);
        while (preprocessor.GetToken().kind != tokenEnd) {
        }
    }
    countLines(state, int(state.range()));
}
BENCHMARK(readTokens)->Arg(7'200)->Unit(benchmark::kMillisecond);

static void compile(benchmark::State& state) {
    const TemporaryFolder folder;
    CompilerOptions options;
    options.input = folder / "program.kbs";
    options.output = folder / "program.obj";
    options.codeBits = 24;
    options.dataBits = 32;
    files::replace(options.input, basicProgram(int(state.range())));
    for (auto _ : state)
        CBasicCompiler(options).CompileBasicFile();
    countLines(state, int(state.range()));
}
BENCHMARK(compile)->Arg(7'200)->Arg(100'000)->Unit(benchmark::kMillisecond);
