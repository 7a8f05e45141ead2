#include "common/c/scanner.h"
#include "common/kpp/preprocessor.h"

#include <benchmark/benchmark.h>

// Small functions as people write them: ten lines each, with three uses of macros.
static std::string program(int lines) {
    std::string source = "#define LIMIT 10\n#define MAX(a, b) ((a) > (b) ? (a) : (b))\nunsigned total;\n";
    for (int index = 0; index < lines / 10; ++index)
        source += text::format("// Adds up what is due for slot %d.\n"
                               "unsigned sum%d(unsigned first, char count) {\n"
                               "    unsigned i;\n"
                               "    for (i = first; i <= first + count; i++) {\n"
                               "        if (i %% 3 == 0 && total < LIMIT * 100)\n"
                               "            total = MAX(total + i * 2, LIMIT);\n"
                               "    }\n"
                               "    return total;\n"
                               "}\n\n",
                               index, index);
    return source;
}

static std::string oneLine(int bytes) {
    std::string source;
    while (source.size() < size_t(bytes))
        source += "total = total + 1b1b; ";
    return source;
}

static std::string manyMacros(int count) {
    std::string source;
    for (int index = 0; index < count; ++index)
        source += text::format("#define NAME_%d (%d + 1)\nNAME_%d;\n", index, index, index / 2);
    return source;
}

static void preprocess(benchmark::State& state, std::string (*make)(int size)) {
    const std::string source = make(int(state.range()));
    for (auto _ : state) {
        kpp::CPreProcessor preprocessor(kc::compilerScanner, kc::GetCompilerTokenName, true);
        preprocessor.PushSource("program.kc", source);
        while (!preprocessor.GetToken().IsLast())
            preprocessor.NextToken();
        if (preprocessor.GetToken().code == kpp::tokenFailure) state.SkipWithError("the text has an error");
    }
    state.SetBytesProcessed(state.iterations() * int64_t(source.size()));
}
BENCHMARK_CAPTURE(preprocess, lines, program)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(preprocess, oneLine, oneLine)->Arg(1 << 17)->Arg(1 << 20)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(preprocess, macros, manyMacros)->Arg(5'000)->Arg(50'000)->Unit(benchmark::kMillisecond);
