// All that a watch costs at a stop, beside its reads: it is created, compiled, prepared and evaluated.

#include "testing/code/watches.h"
#include "interfaces/basko.h"
#include "testing/projects/project_copy.h"

#include <benchmark/benchmark.h>

static Ref<IKvModule> builtDatabase() {
    const ProjectCopy project("tests/watches/basic");
    if (const process::Result result = make(project.file()); result.exitCode) throw std::runtime_error(result.output);
    const auto file = com::create<IKvObjFile>(CLSID_KvObjFile);
    const auto module = com::create<IKvModule>(CLSID_KvModule);
    com::check(file->Load(Bstr(project.database())));
    com::check(module->Load(file.get()));
    return module;
}

static void watch(benchmark::State& state, const char* expression) {
    static constexpr BYTE zeros[8] = {};
    const Ref<IKvModule> database = builtDatabase();
    const auto types = com::get(*database, &IKvModule::get_TypeMgr);
    const auto formatter = com::create<IKvLangFormatter>(CLSID_KvBasicLangFormatter);
    const auto reader = com::make<LateReader>();
    for (auto _ : state) {
        const auto watch = com::create<IKvWatch>(CLSID_KvWatch);
        const auto compiler = com::create<IKvWatchCompiler>(CLSID_KvBasicWatchCompiler);
        const auto sink = com::make<WatchSink>();
        watch->put_LangFormatter(formatter.get());
        com::check(compiler->Compile(Bstr(expression), types.get(), watch.as<IKvWatchProgram>().get()));
        com::call(*watch, &IKvWatch::Prepare, database.get(), 0);
        watch->Fetch(reader.get(), sink.get());
        while (!reader->pending.empty())
            reader->answer(zeros);
        if (!sink->value) return state.SkipWithError("no value");
    }
}
BENCHMARK_CAPTURE(watch, variable, "total")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(watch, enumerator, "state = STATE_LOST")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(watch, computed, "shapes(b(hidden)).corners(1).y + m(hidden, 2) * sys.timer")
    ->Unit(benchmark::kMicrosecond);
