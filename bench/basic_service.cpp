// What the language service needs for a text, beside what the compiler needs for the same.

#include "bench/basic_program.h"
#include "bevo/compiler.h"
#include "common/tools/memory.h"
#include "interfaces/basko.h"
#include "interfaces/sybra.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"

#include <benchmark/benchmark.h>

static const bool asInTheCompiler = (growInLargePieces(), true);

// So many lines; 0 is the platform header.
static std::string textOf(const benchmark::State& state) {
    return state.range() ? basicProgram(int(state.range() / 10))
                         : files::readText(sourcePath("platforms/simulator/simulator.kph"));
}

static void parse(benchmark::State& state) {
    const std::string text = textOf(state);
    const Bstr path("program.kbs");
    for (auto _ : state) {
        const auto parser = com::create<IKvParser>(CLSID_KvBasicParser);
        com::check(parser->put_Module(com::create<IKvModule>(CLSID_KvModule).get()));
        com::check(parser->Parse(EKvParse_Module, path, text.data(), text.size()));
    }
}
BENCHMARK(parse)->Arg(0)->Arg(10'000)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

static void compile(benchmark::State& state) {
    const TemporaryFolder folder;
    CompilerOptions options;
    options.input = folder / "program.kbs";
    options.output = folder / "program.obj";
    options.codeBits = 24;
    options.dataBits = 32;
    files::replace(options.input, state.range() ? textOf(state) : "");
    if (!state.range()) options.platformHeaders = {sourcePath("platforms/simulator/simulator.kph")};
    for (auto _ : state)
        CBasicCompiler(options).CompileBasicFile();
}
BENCHMARK(compile)->Arg(0)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
