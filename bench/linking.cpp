// How fast projects link, from loading the object files to the saved image and database; and how fast the make utility
// looks at the header of an object file.

#include "mofa/faces/file_info.h"
#include "mofa/linking/linker.h"
#include "mofa/linking/relocation.h"
#include "mofa/model/reader.h"
#include "mofa/model/writer.h"
#include "testing/files/temporary_folder.h"

#include <benchmark/benchmark.h>

using namespace mofa;

namespace {

constexpr int functionsPerObject = 50;
constexpr DWORD functionSize = 24;

std::string functionName(int object, int i) { return text::format("?F:module%d.function%d", object, i); }

// Five addresses for each function: its entry, a variable and an element of it, a label, and the function of the object
// before that it calls. Each also has a scope, five lines and a text.
std::vector<uint8_t> makeObject(int number) {
    Model model(std::make_shared<container::File>());
    model.file->flags = MOFA_FLAG_CODE24 | MOFA_FLAG_DATA32;
    model.file->allocation.m_dwPlatformSize = 64;
    model.file->bytes(MOFA_SECTION_CODE).assign(functionsPerObject * functionSize, 0x1F);
    const Index source = model.sourceFile(model.keep(text::format("/home/ada/project/module%d.kbs", number)));
    MOFA_DATA_TYPE type{};
    type.m_Type = MOFA_TYPE_DWORD;

    for (int i = 0; i < functionsPerObject; ++i) {
        const DWORD start = DWORD(i) * functionSize;
        auto add = [&](const std::string& name, BYTE flags, DWORD value, Index base = none) {
            model.addresses.push_back({flags, model.keep(name), value, base, {{MOFA_REF_CODE, start}}});
            return Index(model.addresses.size() - 1);
        };
        const auto function = Index(model.functions.size());
        const std::string name = functionName(number, i), variableName = text::format("?V:module%d.v%d", number, i);
        model.functions.push_back({0, model.keep(name), add(name, MOFA_ADDR_DEFINED | MOFA_ADDR_CODE, start)});
        if (number > 0) {
            const std::string callee = functionName(number - 1, i);
            model.functions[function].callees = {function + 1};
            model.functions.push_back({0, model.keep(callee), add(callee, MOFA_ADDR_CODE, 0)});
        }
        const Index variable = add(variableName, MOFA_ADDR_DEFINED, DWORD(i) * 4);
        model.variables.push_back({0, model.keep(variableName), variable, none, type});
        add(variableName + "+01", MOFA_ADDR_DEFINED, 1, variable);
        add("!end", MOFA_ADDR_DEFINED | MOFA_ADDR_CODE, start + functionSize - 1);

        model.scopes.push_back({{source, 1, 1, start}, {source, 5, 1, start + functionSize}, none, function});
        for (DWORD line = 0; line < 5; ++line)
            model.lines.push_back({source, line, start + line * 4});
        const std::string constant = text::format("Text %d", (number * 7 + i) % 3000);
        std::vector<uint8_t>& data = model.file->bytes(MOFA_SECTION_RDATA);
        model.readOnlyItems.push_back({DWORD(data.size()), DWORD(constant.size()), {{MOFA_REF_CODE, start}}});
        data.insert(data.end(), constant.begin(), constant.end());
    }
    writeTables(model, container::Kind::object);
    return model.file->save(container::Kind::object);
}

}

static void linkProject(benchmark::State& state) {
    const int count = int(state.range(0));
    std::vector<std::vector<uint8_t>> objects;
    for (int i = 0; i < count; ++i)
        objects.push_back(makeObject(i));
    size_t addresses = 0;
    for (auto _ : state) {
        Model output(std::make_shared<container::File>());
        Linker linker(output);
        for (const std::vector<uint8_t>& bytes : objects) {
            auto file = std::make_shared<container::File>();
            file->load(bytes);
            linker.link(readTables(file, "object"));
        }
        relocate(output);
        for (container::Kind kind : {container::Kind::image, container::Kind::database}) {
            writeTables(output, kind);
            benchmark::DoNotOptimize(output.file->save(kind));
        }
        addresses = output.addresses.size();
    }
    state.counters["addresses"] = double(addresses);
    state.SetComplexityN(count);
}
BENCHMARK(linkProject)->Arg(50)->Arg(100)->Arg(200)->Unit(benchmark::kMillisecond)->Complexity();

static void readHeader(benchmark::State& state) {
    const TemporaryFolder folder;
    const std::string path = folder / "header.obj";
    container::File file;
    file.sourcePath = "/home/ada/lamp.kbs";
    file.bytes(MOFA_SECTION_CODE).assign(size_t(state.range(0)), 0x1F);
    files::replace(path, file.save(container::Kind::object));
    auto info = com::make<CMofaFileInfo>();
    for (auto _ : state)
        com::check(info->Load(Bstr(path)));
}
BENCHMARK(readHeader)->Arg(1 << 10)->Arg(1 << 26)->Unit(benchmark::kMicrosecond);
