#include "modra/test/test_module.h"

#include <mutex>
#include <thread>

using com::get;

// As in the code browser: parsers on several threads, one that links their modules, and the editor that searches.
TEST(Threads, FillModulesThatShareAnImportWhileTheSuperModuleIsChangedAndSearched) {
    constexpr int parserCount = 8, rounds = 30, typeCount = 20;
    const TestModule platform;
    for (int i = 0; i < typeCount; ++i)
        platform.declare(platform.variable(text::format("shared%d", i), platform.ofSize(i + 1)));
    platform.declare(platform.function("print"));
    const auto project = com::create<IKvSuperModule>(CLSID_KvSuperModule);
    project->AddModule(platform.module.get());

    const auto parse = [&](int parser, int round) {
        const TestModule m;
        m.module->put_FilePath(Bstr(text::format("file%d.kc", parser)));
        m.import(platform);
        const auto shared = get(*m.find(text::format("shared%d", (parser + round) % typeCount)), &IKvDecl::get_SrcItem);
        m.module->Use(shared.get());
        Ref<IKvType> type = get(*shared, &IKvSrcItem::get_Type);
        for (int depth = 0; depth <= round; ++depth)
            type = get(*type, &IKvType::Modify, EKvModifyType_Address);
        m.declare(m.variable(text::format("pointer%d", parser), type));
        const auto function = m.function(text::format("function%d", parser));
        function->AddCallee(get(*m.find("print"), &IKvDecl::get_SrcItem).as<IKvFunction>().get());
        m.declare(function);
        return m.module;
    };

    std::mutex lock;
    Ref<IKvModule> parsed[parserCount];
    std::atomic<int> running = parserCount;
    {
        std::vector<std::jthread> threads;
        for (int parser = 0; parser < parserCount; ++parser)
            threads.emplace_back([&, parser] {
                for (int round = 0; round < rounds; ++round) {
                    const Ref<IKvModule> module = parse(parser, round);
                    const std::scoped_lock guard(lock);
                    parsed[parser] = module;
                }
                --running;
            });
        threads.emplace_back([&] {
            Ref<IKvModule> linked[parserCount];
            for (bool isLast = false; !isLast;) {
                isLast = running == 0;
                for (int parser = 0; parser < parserCount; ++parser) {
                    const Ref<IKvModule> module = (void(std::scoped_lock(lock)), parsed[parser]);
                    if (module == linked[parser]) continue;
                    if (linked[parser]) project->RemoveModule(linked[parser].get());
                    EXPECT_EQ(project->AddModule(module.get()), S_OK);
                    linked[parser] = module;
                    platform.module->AddReparsePoint(parser);
                }
                project->Update();
            }
        });
        threads.emplace_back([&] {
            while (running)
                for (const auto& item :
                     itemsOf(resultOf(*project, &IKvSuperModule::Search, Bstr(""), EKvSearch_Prefix, 0))) {
                    EXPECT_NE(get(*get(*item, &IKvSrcItem::get_Type), &IKvType::get_Signature), "");
                    EXPECT_LE(get(*item, &IKvSrcItem::get_Usage), EKvSrcItemUsage_External);
                }
        });
    }
    const auto print = resultOf(*project, &IKvSuperModule::FindGlobalItem, Bstr("print")).as<IKvFunction>();
    EXPECT_EQ(countOf(get(*print, &IKvFunction::get_CallerList)), size_t(parserCount));
}
