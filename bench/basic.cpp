#include "bevo/preprocessor.h"
#include "platform/text.h"

#include <benchmark/benchmark.h>

// A program of small functions, as people write them.
static std::string program(int functions) {
    std::string source = "Const LIMIT = 10\nDim total As Long\n";
    for (int index = 0; index < functions; ++index)
        source += text::format("' Adds up what is due for slot %d.\n"
                               "Function Sum%d(first As Word, count As Byte) As Long\n"
                               "  Dim i As Word\n"
                               "  For i = first To first + count\n"
                               "    If i Mod 3 = 0 And total < 100000 Then\n"
                               "      total = total + i * 2\n"
                               "    End If\n"
                               "  Next\n"
                               "  Sum%d = total\n"
                               "End Function\n",
                               index, index, index);
    return source;
}

static void readTokens(benchmark::State& state) {
    const std::string source = program(100'000);
    for (auto _ : state) {
        CPreProcessor preprocessor(false);
        preprocessor.Push("program.kbs", source);
        while (preprocessor.GetToken().kind != tokenEnd) {}
    }
    state.counters["lines"] = benchmark::Counter(1e6, benchmark::Counter::kIsIterationInvariantRate);
}
BENCHMARK(readTokens)->Unit(benchmark::kMillisecond);
