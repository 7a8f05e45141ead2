#include "common/model/excluded_files.h"
#include "common/model/file_name_list.h"
#include "modra/test/test_module.h"

using testing::ElementsAre;

namespace {

struct SuperModule : testing::Test {
    Ref<IKvSuperModule> project = com::create<IKvSuperModule>(CLSID_KvSuperModule);
    int paths = 0;

    void add(const TestModule& source) {
        com::check(source.module->put_FilePath(Bstr(text::format("%d.kc", ++paths))));
        com::check(project->AddModule(source.module.get()));
    }
    void remove(const TestModule& source) { EXPECT_EQ(project->RemoveModule(source.module.get()), S_OK); }

    Ref<IKvSrcItem> find(const char* name) { return resultOf(*project, &IKvSuperModule::FindGlobalItem, Bstr(name)); }
    Ref<IKvModule> moduleOf(const char* name) { return com::get(*find(name), &IKvSrcItem::get_Module); }
    Ref<IKvSrcItemList> items() { return com::get(*project, &IKvSuperModule::get_GlobalItemList); }
    EKvSrcItemUsage usageOf(const Ref<IKvSrcItem>& item) {
        com::check(project->Update());
        return com::get(*item, &IKvSrcItem::get_Usage);
    }
};

Ref<IKvFunction> declared(const TestModule& source, const char* name, EKvDecl kind = EKvDecl_Definition) {
    const Ref<IKvFunction> function = source.function(name);
    source.declare(function, kind);
    return function;
}

Ref<IKvFunction> method(const TestModule& source, const char* objectName, const char* name) {
    const auto object = resultOf(*source.functions, &IKvFunctionMgr::CreateObject, Bstr(objectName));
    source.declare(object);
    const Ref<IKvFunction> function = source.function(name);
    com::check(object->AddMember(function.get()));
    return function;
}

void call(const TestModule& source, const Ref<IKvFunction>& caller, const Ref<IKvFunction>& callee) {
    com::check(caller->AddCallee(callee.get()));
    com::check(source.module->Use(callee.get()));
}

Ref<IKvFunctionList> callersOf(const Ref<IKvSrcItem>& item) {
    return com::get(*item.as<IKvFunction>(), &IKvFunction::get_CallerList);
}
Ref<IKvFunctionList> calleesOf(const Ref<IKvSrcItem>& item) {
    return com::get(*item.as<IKvFunction>(), &IKvFunction::get_CalleeList);
}

}

TEST_F(SuperModule, JoinsDeclarationDefinitionAndCall) {
    const TestModule header, library, program;
    program.import(header);
    const Ref<IKvFunction> main = declared(program, "main");
    call(program, main, declared(header, "close", EKvDecl_Declaration));
    call(program, main, method(header, "sock", "close"));
    declared(library, "close");
    add(header), add(library), add(program);

    EXPECT_THAT(namesIn(items()), ElementsAre("close", "sock", "main"));
    EXPECT_EQ(moduleOf("close"), library.module);
    EXPECT_EQ(usageOf(find("close")), EKvSrcItemUsage_External);
    EXPECT_EQ(usageOf(find("main")), EKvSrcItemUsage_None);
    EXPECT_THAT(itemsOf(callersOf(find("close"))), ElementsAre(find("main").as<IKvFunction>()));
    EXPECT_EQ(itemsOf(calleesOf(find("main"))).at(0), find("close").as<IKvFunction>());
    EXPECT_FALSE(find("Close"));

    const Ref<IKvSrcItem> before = find("close");
    remove(library), remove(program);
    EXPECT_EQ(moduleOf("close"), header.module);
    EXPECT_EQ(countOf(callersOf(find("close"))), 0u);
    EXPECT_THAT(namesIn(callersOf(before)), ElementsAre("main")) << "what was handed out stays";
}

TEST_F(SuperModule, PrefersTheLatestDefinitionUnlessItIsAMistakenHandler) {
    const struct {
        LONG event;
        EKvType result;
        std::initializer_list<EKvType> arguments;
        bool wins;
    } cases[] = {
        {3, EKvType_Int8, {EKvType_UInt8}, true},
        {3, EKvType_Int8, {EKvType_UInt16}, false},
        {3, EKvType_Int8, {}, false},
        {3, EKvType_Void, {EKvType_UInt8}, false},
        {3, EKvType_Bool, {EKvType_UInt8}, false},
        {-1, EKvType_Void, {}, true},
    };
    const TestModule first;
    first.declare(first.function("on_key", EKvType_Int8, {EKvType_UInt8}));
    add(first);
    for (const auto& [event, result, arguments, wins] : cases) {
        const TestModule second;
        const Ref<IKvFunction> handler = second.function("on_key", result, arguments);
        com::check(handler->put_Event(event));
        second.declare(handler);
        add(second);
        EXPECT_EQ(moduleOf("on_key"), wins ? second.module : first.module) << paths;
        remove(second);
    }
}

TEST_F(SuperModule, TakesEachModuleAndEachPathOnce) {
    const TestModule first, second;
    first.define("x");
    add(first);
    com::check(second.module->put_FilePath(Bstr("1.kc")));
    EXPECT_EQ(project->AddModule(second.module.get()), E_INVALIDARG);
    com::check(first.module->put_FilePath(Bstr("renamed.kc")));
    EXPECT_EQ(project->AddModule(first.module.get()), E_INVALIDARG);
    EXPECT_EQ(project->RemoveModule(second.module.get()), S_FALSE);
    EXPECT_THAT(itemsOf(com::get(*project, &IKvSuperModule::get_ModuleList)), ElementsAre(first.module));

    com::check(first.module->Clear());
    remove(first);
    EXPECT_FALSE(find("x"));
    second.define("y");
    EXPECT_EQ(project->AddModule(second.module.get()), S_OK);
    com::check(project->Clear());
    EXPECT_EQ(countOf(items()) + countOf(com::get(*project, &IKvSuperModule::get_ModuleList)), 0u);
}

TEST_F(SuperModule, KeepsCountOfUsesWhileTheDeclarationIsAway) {
    const TestModule header, user, owner;
    const auto variable = com::get(*header.define("count"), &IKvDecl::get_SrcItem);
    com::check(user.module->Use(variable.get()));
    add(user);
    EXPECT_FALSE(find("count"));
    EXPECT_EQ(countOf(items()), 0u);
    add(header);
    EXPECT_EQ(usageOf(variable), EKvSrcItemUsage_External);
    remove(user);
    EXPECT_EQ(usageOf(variable), EKvSrcItemUsage_None);

    const auto ownVariable = com::get(*owner.define("count"), &IKvDecl::get_SrcItem);
    com::check(owner.module->Use(ownVariable.get()));
    add(owner);
    EXPECT_EQ(usageOf(ownVariable), EKvSrcItemUsage_Internal);
    remove(header), add(header);
    EXPECT_EQ(usageOf(variable), EKvSrcItemUsage_External);
}

TEST_F(SuperModule, MarksTheMemberOfTheNewestUse) {
    const TestModule oldHeader, newHeader, oldUser, newUser;
    const Ref<IKvFunction> oldSend = method(oldHeader, "ser", "send"), newSend = method(newHeader, "ser", "send");
    com::check(oldUser.module->Use(oldSend.get()));
    com::check(newUser.module->Use(newSend.get()));
    add(oldHeader), add(oldUser);
    EXPECT_EQ(usageOf(oldSend), EKvSrcItemUsage_External);
    remove(oldHeader), add(newHeader), add(newUser), remove(oldUser);
    EXPECT_EQ(usageOf(newSend), EKvSrcItemUsage_External);
    remove(newUser);
    EXPECT_EQ(usageOf(newSend), EKvSrcItemUsage_None);
}

TEST_F(SuperModule, SearchesByKindAndPartOfTheName) {
    const TestModule source;
    declared(source, "SendAll");
    method(source, "ser", "send");
    source.define("resend");
    source.define("send");
    add(source);
    constexpr LONG anyCase = EKvSearch_CaseInsensitive;
    const std::tuple<const char*, LONG, ULONG_PTR, std::vector<std::string>> cases[] = {
        {"send", 0, 0, {"send", "send"}},
        {"SEND", anyCase | EKvSearch_Variable, 0, {"send"}},
        {"se", EKvSearch_Prefix | EKvSearch_Substring, 0, {"ser", "send", "send"}},
        {"sen", anyCase | EKvSearch_Prefix, 0, {"SendAll", "send", "send"}},
        {"sen", anyCase | EKvSearch_Prefix, 2, {"SendAll", "send"}},
        {"sen", anyCase | EKvSearch_Prefix | EKvSearch_Function, 0, {"SendAll"}},
        {"sen", anyCase | EKvSearch_Prefix | EKvSearch_Function | EKvSearch_Members, 0, {"SendAll", "send"}},
        {"send", EKvSearch_Substring | EKvSearch_Variable, 0, {"resend", "send"}},
        {"DA", anyCase | EKvSearch_Substring, 0, {"SendAll"}},
        {"sender", EKvSearch_Prefix, 0, {}},
        {"", EKvSearch_Substring | EKvSearch_Object, 0, {"ser"}},
    };
    for (const auto& [text, flags, limit, expected] : cases)
        EXPECT_EQ(namesIn(resultOf(*project, &IKvSuperModule::Search, Bstr(text), flags, limit)), expected)
            << text << " " << flags;
}

TEST_F(SuperModule, FindsALocalBeforeAGlobal) {
    const TestModule source, other;
    source.begin(10, 0, "1.kc");
    const auto local = com::get(*source.define("x"), &IKvDecl::get_SrcItem);
    source.end(20, 0, "1.kc");
    const auto global = com::get(*other.define("x"), &IKvDecl::get_SrcItem);
    add(source), add(other);
    const auto at = [&](const char* path, LONG line, const char* name = "x") {
        return resultOf(*project, &IKvSuperModule::FindItem, Bstr(path), line, 0, Bstr(name));
    };
    EXPECT_EQ(at("1.kc", 15), local);
    EXPECT_EQ(at("1.kc", 25), global);
    EXPECT_EQ(at("unknown.kc", 15), global);
    EXPECT_FALSE(at("1.kc", 15, "y"));
}

// `static int level` of one file, and a name that BASIC spells in two ways.
TEST_F(SuperModule, TakesForOneItemWhatTheLinkerDoes) {
    const auto declare = [](const TestModule& source, const Ref<IKvSrcItem>& item, EKvDecl kind, const char* path,
                            EKvLang language = EKvLang_C) {
        com::check(source.decls->CreateDecl(kind, language, item.get(), source.current().get(), Bstr(path), 0, 0,
                                            nullptr, nullptr));
    };
    const TestModule owner, program, user;
    const Ref<IKvFunction> shared = owner.function("reset");
    const auto level = owner.variable("Level", owner.simple(EKvType_Int16));
    declare(owner, shared, EKvDecl_Definition, "owner.kbs", EKvLang_Basic);
    declare(owner, level, EKvDecl_Definition, "owner.kbs", EKvLang_Basic);

    const Ref<IKvFunction> own = program.function("reset"), start = program.function("start");
    com::check(own->put_IsStatic(VARIANT_TRUE));
    const auto ownLevel = program.variable("level", program.simple(EKvType_Int16));
    com::check(ownLevel->put_IsStatic(VARIANT_TRUE));
    for (const Ref<IKvSrcItem>& item : {Ref<IKvSrcItem>(own), Ref<IKvSrcItem>(start), Ref<IKvSrcItem>(ownLevel)})
        declare(program, item, EKvDecl_Definition, "program.kc");
    call(program, start, own);

    const Ref<IKvFunction> declaredReset = user.function("reset"), stop = user.function("stop");
    const auto declaredLevel = user.variable("level", user.simple(EKvType_Int16));
    declare(user, declaredReset, EKvDecl_Declaration, "user.kc");
    declare(user, declaredLevel, EKvDecl_Declaration, "user.kc");
    declare(user, stop, EKvDecl_Definition, "user.kc");
    call(user, stop, declaredReset);
    com::check(user.module->Use(declaredLevel.get()));
    add(owner), add(program), add(user);

    EXPECT_THAT(namesIn(items()), ElementsAre("reset", "Level", "reset", "start", "level", "stop"));
    EXPECT_EQ(moduleOf("reset"), owner.module);
    EXPECT_EQ(moduleOf("level"), owner.module);
    EXPECT_EQ(moduleOf("LEVEL"), owner.module);
    EXPECT_THAT(namesIn(callersOf(find("reset"))), ElementsAre("stop"));
    EXPECT_THAT(namesIn(callersOf(itemsOf(items()).at(2))), ElementsAre("start"));
    EXPECT_EQ(usageOf(level), EKvSrcItemUsage_External);
    EXPECT_EQ(usageOf(ownLevel), EKvSrcItemUsage_None);
    const auto atTop = [&](const char* path) {
        return com::get(*resultOf(*project, &IKvSuperModule::FindItem, Bstr(path), 0, 0, Bstr("reset")),
                        &IKvSrcItem::get_Module);
    };
    EXPECT_EQ(atTop("2.kc"), program.module);
    EXPECT_EQ(atTop("3.kc"), owner.module);
}

TEST_F(SuperModule, PrefersAFileThatIsBuilt) {
    const TestModule first, second;
    first.define("count"), second.define("count");
    add(first), add(second);
    for (const auto& [excluded, expected] : {std::pair{"2.kc", first.module}, {"1.kc", second.module}}) {
        const auto files = com::make<CKvFileNameList>();
        com::check(files->Add(Bstr(excluded)));
        com::check(project.as<IKvExcludedFiles>()->put_ExcludedFileList(files.get()));
        EXPECT_EQ(moduleOf("count"), expected);
    }
}
