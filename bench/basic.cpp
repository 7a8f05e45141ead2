#include "bevo/compiler.h"
#include "bevo/memory.h"
#include "testing/temporary_folder.h"

#include <benchmark/benchmark.h>

static const bool asInTheProgram = (growInLargePieces(), true);

// A program of small functions, as people write them: ten lines each.
static std::string program(int functions) {
    std::string source = "Const LIMIT = 10\nDim total As Word\n";
    for (int index = 0; index < functions; ++index)
        source += text::format("' Adds up what is due for slot %d.\n"
                               "Function Sum%d(first As Word, count As Byte) As Word\n"
                               "  Dim i As Word\n"
                               "  For i = first To first + count\n"
                               "    If i Mod 3 = 0 And total < LIMIT * 100 Then\n"
                               "      total = total + i * 2\n"
                               "    End If\n"
                               "  Next\n"
                               "  Sum%d = total\n"
                               "End Function\n",
                               index, index, index);
    return source;
}

static void countLines(benchmark::State& state, int functions) {
    state.counters["lines"] = benchmark::Counter(functions * 10, benchmark::Counter::kIsIterationInvariantRate);
}

static void readTokens(benchmark::State& state) {
    const std::string source = program(int(state.range()));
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
    files::replace(options.input, program(int(state.range())));
    for (auto _ : state)
        CBasicCompiler(options).CompileBasicFile();
    countLines(state, int(state.range()));
}
BENCHMARK(compile)->Arg(7'200)->Arg(100'000)->Unit(benchmark::kMillisecond);
