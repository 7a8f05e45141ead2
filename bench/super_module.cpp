#include "interfaces/modra.h"
#include "system/properties.h"
#include "system/text.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int moduleCount = 100, functionsInEach = 100;

// Functions with two arguments and a local, each of which calls the one before it and one of the header.
Ref<IKvModule> makeModule(int number, IKvModule* header) {
    const auto module = com::create<IKvModule>(CLSID_KvModule);
    const Bstr path(text::format("file%d.kbs", number));
    com::check(module->put_FilePath(path));
    const auto types = com::get(*module, &IKvModule::get_TypeMgr);
    const auto functions = com::get(*module, &IKvModule::get_FunctionMgr);
    const auto variables = com::get(*module, &IKvModule::get_VariableMgr);
    const auto decls = com::get(*module, &IKvModule::get_DeclMgr);
    const auto global = com::get(*com::get(*module, &IKvModule::get_ScopeMgr), &IKvScopeMgr::get_GlobalScope);

    const auto word = com::get(*types, &IKvTypeMgr::GetSimpleType, EKvType_Word);
    const auto draft = com::get(*types, &IKvTypeMgr::CreateFunctionType);
    draft->put_ReturnType(word.get());
    draft->AddArgumentType(word.get());
    draft->AddArgumentType(word.get());
    const auto type = com::get(*types, &IKvTypeMgr::RegisterType, draft.get()).as<IKvFunctionType>();

    Ref<IKvFunctionList> imported;
    if (header) {
        com::check(module->Import(header));
        imported = com::get(*com::get(*header, &IKvModule::get_FunctionMgr), &IKvFunctionMgr::get_FunctionList);
    }
    Ref<IKvFunction> previous;
    for (int index = 0; index < functionsInEach; ++index) {
        Ref<IKvFunction> function;
        const Bstr name(text::format("Sum%d", number * functionsInEach + index));
        com::check(functions->CreateFunction(name, type.get(), function.put()));
        com::check(decls->CreateDecl(EKvDecl_Definition, EKvLang_Basic, function.get(), global.get(), path, index * 10,
                                     0, nullptr, nullptr));
        Ref<IKvVariable> local;
        com::check(variables->CreateVariable(EKvVariable_Local, Bstr("i"), word.get(), global.get(), local.put()));
        com::check(function->AddLocal(local.get()));
        for (const auto& callee :
             {previous, header ? com::get(*imported, &IKvFunctionList::get_Item, index) : nullptr}) {
            if (!callee) continue;
            com::check(function->AddCallee(callee.get()));
            com::check(module->Use(callee.get()));
        }
        previous = function;
    }
    return module;
}

struct Project {
    Project() {
        for (int number = 0; number < moduleCount; ++number) {
            modules.push_back(makeModule(number, number ? modules.front().get() : nullptr));
            com::check(index->AddModule(modules.back().get()));
        }
        com::check(index->Update());
    }

    const Ref<IKvSuperModule> index = com::create<IKvSuperModule>(CLSID_KvSuperModule);
    std::vector<Ref<IKvModule>> modules;
};

void replaceOneModule(benchmark::State& state) {
    Project project;
    Ref<IKvModule> old = project.modules[50], fresh = makeModule(50, project.modules.front().get());
    for (auto _ : state) {
        com::check(project.index->RemoveModule(old.get()));
        com::check(project.index->AddModule(fresh.get()));
        com::check(project.index->Update());
        std::swap(old, fresh);
    }
}
BENCHMARK(replaceOneModule)->Unit(benchmark::kMillisecond);

void searchAllNames(benchmark::State& state) {
    const Project project;
    for (auto _ : state) {
        Ref<IKvSrcItemList> found;
        com::check(project.index->Search(Bstr("M99"), EKvSearch_CaseInsensitive | EKvSearch_Substring, 0, found.put()));
    }
}
BENCHMARK(searchAllNames)->Unit(benchmark::kMillisecond);

}
