// What the debugger does with a program database: loading it, and finding its way at each stop.

#include "bench/basic_program.h"
#include "bench/peak_memory.h"
#include "interfaces/modra.h"
#include "system/process.h"
#include "system/properties.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"

#include <benchmark/benchmark.h>

class Database {
public:
    explicit Database(int functions) {
        files::replace(source(), basicProgram(functions));
        files::replace(folder_ / "p.kph", "");
        run({programPath("bevo"), source(), "-oa.obj", "-v1.0", "-pp.kph", "-c24", "-a32"});
        run({programPath("bindo"), "a.obj"});
    }

    std::string source() const { return folder_ / "a.kbs"; }
    Ref<IKvModule> load() const {
        const auto file = com::create<IKvObjFile>(CLSID_KvObjFile);
        const auto module = com::create<IKvModule>(CLSID_KvModule);
        com::check(file->Load(Bstr(folder_ / "output.pdb")));
        com::check(module->Load(file.get()));
        return module;
    }

private:
    void run(const std::vector<std::string>& command) const {
        if (process::Result result = process::run(command, folder_ / ""); result.exitCode)
            throw std::runtime_error(result.output);
    }

    const TemporaryFolder folder_;
};

static void load(benchmark::State& state) {
    const Database database(int(state.range()));
    const PeakMemory peak;
    for (auto _ : state)
        database.load();
    state.counters["MB"] = peak.megabytes();
}
BENCHMARK(load)->Arg(10'000)->UseRealTime()->Unit(benchmark::kMillisecond);

// From a breakpoint's line to its address, and from there to the line, the scope, a local and a global.
static void lookUp(benchmark::State& state) {
    const LONG functions = LONG(state.range());
    const Database database(functions);
    const Ref<IKvModule> module = database.load();
    const auto lines = com::get(*module, &IKvModule::get_LineInfoMgr);
    const auto decls = com::get(*module, &IKvModule::get_DeclMgr);
    const Bstr source = database.source(), local = "i", global = "total";
    Ref<IKvLineInfo> line;
    Ref<IKvDecl> decl;
    LONG function = 0;
    for (auto _ : state) {
        function = (function + 37) % functions;
        lines->FindLineInfoBySrcPos(source, function * 10 + 7, 0, line.put());
        const ULONG_PTR address = com::get(*line, &IKvLineInfo::get_Address);
        if (lines->FindLineInfoByAddress(address, line.put()) != S_OK ||
            decls->FindDeclByAddress(local, address, VARIANT_FALSE, decl.put()) != S_OK ||
            decls->FindDeclByAddress(global, address, VARIANT_FALSE, decl.put()) != S_OK)
            return state.SkipWithError("not found");
    }
}
BENCHMARK(lookUp)->Arg(100)->Arg(10'000);
