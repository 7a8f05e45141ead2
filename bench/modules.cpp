#include "bench/peak_memory.h"
#include "interfaces/modra.h"
#include "system/properties.h"
#include "system/text.h"

#include <benchmark/benchmark.h>

using com::check;
using com::get;

namespace {

// Does for the program of basic.cpp what a parser does, without the parsing.
class Filler {
public:
    Filler() {
        check(types->GetSimpleType(EKvType_Word, word.put()));
        check(types->GetSimpleType(EKvType_Byte, byte.put()));
        Ref<IKvValue> ten;
        Ref<IKvConstItem> limit;
        const Ref<IKvConstMgr> constants = get(*module, &IKvModule::get_ConstMgr);
        check(constants->CreateIntValue(10, ten.put()));
        check(constants->CreateConstItem(nullptr, limitName, ten.get(), limit.put()));
        declare(limit.get(), global.get(), 0);
        define(EKvVariable_Global, total, word.get(), global.get(), 1);
    }

    void addFunction(int index, BSTR name) {
        const LONG line = 3 + index * 10;
        Ref<IKvFunction> function;
        lookUp(*global, {name});
        check(functions->CreateFunction(name, functionType().get(), function.put()));
        const auto decl = declare(function.get(), global.get(), line, comment).as<IKvFunctionDecl>();
        check(decl->AddArgumentDecl(first, word.get(), nullptr, nullptr, nullptr));
        check(decl->AddArgumentDecl(count, byte.get(), nullptr, nullptr, nullptr));

        const Ref<IKvScope> body = begin(line);
        check(function->put_Scope(body.get()));
        define(EKvVariable_Arg, first, word.get(), body.get(), line);
        define(EKvVariable_Arg, count, byte.get(), body.get(), line);
        define(EKvVariable_RetVal, name, word.get(), body.get(), line);
        define(EKvVariable_Local, i, word.get(), body.get(), line + 1);
        lookUp(*begin(line + 2), {i, first, first, count, i, total, limitName});
        lookUp(*begin(line + 3), {total, total, i});
        end(line + 5);
        end(line + 6);
        lookUp(*body, {name, total});
        end(line + 8);
        check(variables->ClearLocals());
    }

    void addLines(int functionCount) {
        for (int line = 0; line < functionCount * 10; ++line)
            check(lines->CreateLineInfo(path, line, 0, line * 8, nullptr));
    }

    const Bstr path = "/home/user/projects/sums/program.kbs";
    const Ref<IKvModule> module = com::create<IKvModule>(CLSID_KvModule);
    const Ref<IKvScopeMgr> scopes = get(*module, &IKvModule::get_ScopeMgr);
    const Ref<IKvLineInfoMgr> lines = get(*module, &IKvModule::get_LineInfoMgr);
    const Ref<IKvScope> global = get(*scopes, &IKvScopeMgr::get_GlobalScope);

private:
    Ref<IKvFunctionType> functionType() {
        Ref<IKvFunctionType> draft;
        Ref<IKvType> registered;
        check(types->CreateFunctionType(draft.put()));
        check(draft->put_ReturnType(word.get()));
        check(draft->AddArgumentType(word.get()));
        check(draft->AddArgumentType(byte.get()));
        check(types->RegisterType(draft.get(), registered.put()));
        return registered.as<IKvFunctionType>();
    }
    Ref<IKvDecl> declare(IKvSrcItem* item, IKvScope* scope, LONG line, BSTR text = nullptr) {
        Ref<IKvDecl> decl;
        check(decls->CreateDecl(EKvDecl_Definition, EKvLang_Basic, item, scope, path, line, 0, text, decl.put()));
        return decl;
    }
    void define(EKvVariable kind, BSTR name, IKvType* type, IKvScope* scope, LONG line) {
        Ref<IKvVariable> variable;
        check(variables->CreateVariable(kind, name, type, scope, variable.put()));
        declare(variable.get(), scope, line);
    }
    void lookUp(IKvScope& scope, std::initializer_list<BSTR> names) {
        for (BSTR name : names) {
            Ref<IKvDecl> decl;
            if (check(scope.FindDeclNoCase(name, VARIANT_TRUE, decl.put())) == S_OK)
                check(module->Use(get(*decl, &IKvDecl::get_SrcItem).get()));
        }
    }
    Ref<IKvScope> begin(LONG line) {
        Ref<IKvScope> scope;
        check(scopes->BeginScope(path, line, 0, scope.put()));
        return scope;
    }
    void end(LONG line) { check(scopes->EndScope(path, line, 0, nullptr)); }

    const Bstr limitName = "LIMIT", total = "total", first = "first", count = "count", i = "i";
    const Bstr comment = "Adds up what is due for slot 1234.";
    const Ref<IKvTypeMgr> types = get(*module, &IKvModule::get_TypeMgr);
    const Ref<IKvVariableMgr> variables = get(*module, &IKvModule::get_VariableMgr);
    const Ref<IKvFunctionMgr> functions = get(*module, &IKvModule::get_FunctionMgr);
    const Ref<IKvDeclMgr> decls = get(*module, &IKvModule::get_DeclMgr);
    Ref<IKvType> word, byte;
};

std::vector<Bstr> functionNames(int64_t count) {
    std::vector<Bstr> names;
    for (int index = 0; index < count; ++index)
        names.emplace_back(text::format("Sum%d", index));
    return names;
}

void fill(Filler& filler, const std::vector<Bstr>& names) {
    for (size_t index = 0; index < names.size(); ++index)
        filler.addFunction(int(index), names[index]);
}

void makeModule(benchmark::State& state) {
    const std::vector<Bstr> names = functionNames(state.range());
    for (auto _ : state) {
        const PeakMemory peak;
        Filler filler;
        fill(filler, names);
        state.counters["MB"] = peak.megabytes();
    }
}
BENCHMARK(makeModule)->Arg(10'000)->Unit(benchmark::kMillisecond);

void makeEmptyModule(benchmark::State& state) {
    for (auto _ : state)
        com::create<IKvModule>(CLSID_KvModule);
}
BENCHMARK(makeEmptyModule)->Unit(benchmark::kMicrosecond);

// Asks about functions all over the program, one after the other and far apart. The same hundred stay in the
// processor's cache, as those of a small program do; with all of them, each question waits for the memory.
void sizes(benchmark::internal::Benchmark* benchmark) {
    benchmark->ArgNames({"", "asked"})->Args({100, 100})->Args({10'000, 100})->Args({10'000, 10'000});
}

template <class Question> void ask(benchmark::State& state, Question question) {
    const std::vector<Bstr> names = functionNames(state.range());
    Filler filler;
    fill(filler, names);
    filler.addLines(int(names.size()));
    const size_t asked = size_t(state.range(1)), distance = names.size() / asked;
    size_t turn = 0;
    for (auto _ : state) {
        turn = (turn + 7919) % asked;
        const size_t index = turn * distance;
        if (question(filler, LONG(index * 10 + 7), names[index]) != S_OK) state.SkipWithError("not found");
    }
}

void findName(benchmark::State& state) {
    ask(state, [](Filler& filler, LONG, BSTR name) {
        return filler.global->FindDeclNoCase(name, VARIANT_TRUE, Ref<IKvDecl>().put());
    });
}
BENCHMARK(findName)->Apply(sizes);

void findScope(benchmark::State& state) {
    ask(state, [](Filler& filler, LONG line, BSTR) {
        return filler.scopes->FindScopeBySrcPos(filler.path, line, 0, Ref<IKvScope>().put());
    });
}
BENCHMARK(findScope)->Apply(sizes);

void findLineByNumber(benchmark::State& state) {
    ask(state, [](Filler& filler, LONG line, BSTR) {
        return filler.lines->FindLineInfoBySrcPos(filler.path, line, 0, Ref<IKvLineInfo>().put());
    });
}
BENCHMARK(findLineByNumber)->Apply(sizes);

void findLineByAddress(benchmark::State& state) {
    ask(state, [](Filler& filler, LONG line, BSTR) {
        return filler.lines->FindLineInfoByAddress(line * 8, Ref<IKvLineInfo>().put());
    });
}
BENCHMARK(findLineByAddress)->Apply(sizes);

}
