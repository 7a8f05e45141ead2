#include "modra/module/test/every_getter.h"
#include "modra/test/test_module.h"

#include <optional>

using com::get;
using testing::ElementsAre;

namespace {

// Tells whether a module is still there, by an object that only its global scope holds.
class Watch {
public:
    explicit Watch(const TestModule& m) { com::check(m.global()->put_Context(Variant(witness_.get()))); }
    bool isAlive() const { return witness_->AddRef(), witness_->Release() > 1; }

private:
    Ref<IKvValue> witness_ = com::make<CKvValue>();
};

Ref<IKvType> pointIn(const TestModule& m) {
    const auto type = resultOf(*m.types, &IKvTypeMgr::GetNamedType, EKvType_Struct, Bstr("point"), Bstr("point"));
    type.as<IKvStructType>()->AddMember(Bstr("x"), m.simple(EKvType_Int32).get(), 0, nullptr);
    return type;
}

// Everything that keeps a value.
void addConstants(const TestModule& m) {
    const auto value = m.number(300);
    resultOf(*m.constants, &IKvConstMgr::CreateConstItem, nullptr, Bstr("limit"), value.get())->put_Value(value.get());
    m.constants->CreateRData(value.get(), nullptr);
    const auto colours = resultOf(*m.types, &IKvTypeMgr::GetNamedType, EKvType_Enum, Bstr("colour"), Bstr("colour"));
    colours.as<IKvEnumType>()->AddMember(Bstr("red"), 1, nullptr);
    const auto function = m.function("f", EKvType_Void, {EKvType_Int16});
    get(*function, &IKvFunction::get_ArgumentDefaultValueList)->Add(value.get());
    m.declare(function).as<IKvFunctionDecl>()->AddArgumentDecl(Bstr("a"), nullptr, value.get(), nullptr, nullptr);
}

}

TEST(Lifetime, AnItemKeepsItsModuleAndThatOfItsType) {
    for (bool clears : {false, true}) {
        std::optional<TestModule> header(std::in_place), m(std::in_place);
        const Watch headerWatch(*header), watch(*m);
        m->import(*header);
        addConstants(*m);
        Ref<IKvVariable> item = m->variable("origin", pointIn(*header));
        m->declare(item, EKvDecl_Definition, 7);
        if (clears) m->module->Clear(), header->module->Clear();
        header.reset();
        m.reset();

        EXPECT_TRUE(watch.isAlive() && headerWatch.isAlive());
        EXPECT_EQ(get(*item, &IKvSrcItem::get_FullName), "origin");
        EXPECT_EQ(get(*get(*item, &IKvSrcItem::get_Type), &IKvType::get_Signature), "?Spoint");
        EXPECT_EQ(get(*get(*item, &IKvVariable::get_Address), &IKvAddress::get_Tag), "?V:origin");
        EXPECT_EQ(get(*get(*item, &IKvVariable::get_Scope), &IKvScope::get_Module),
                  get(*item, &IKvSrcItem::get_Module));
        EXPECT_EQ(get(*get(*get(*item, &IKvSrcItem::get_Definition), &IKvDecl::get_SrcPos), &IKvSrcPos::get_Line), 7);
        EXPECT_GT(askEveryGetter(item), 20u);
        item = nullptr;
        EXPECT_FALSE(watch.isAlive() || headerWatch.isAlive());
    }
}

TEST(Lifetime, ValuesAndListsForTheCallerKeepTheirModule) {
    std::optional<TestModule> m(std::in_place);
    const Watch watch(*m);
    m->define("x");
    Ref<IKvValue> value = m->number(-2), zero = get(*m->constants, &IKvConstMgr::get_Zero);
    Ref<IKvDeclList> list = get(*m->global(), &IKvScope::get_DeclListEx, EKvSrcItem_Variable);
    m->module->Clear();
    m.reset();
    EXPECT_EQ(describe(std::exchange(zero, nullptr)), "i1: 00");
    EXPECT_THAT(namesIn(std::exchange(list, nullptr)), ElementsAre("x"));
    EXPECT_EQ(askEveryGetter(value), 2u);
    EXPECT_EQ(describe(std::exchange(value, nullptr)), "i1: FE");
    EXPECT_FALSE(watch.isAlive());
}

TEST(Lifetime, OneOfTwoLinkFunctionsThatCallEachOtherKeepsTheirModules) {
    std::optional<TestModule> a(std::in_place), b(std::in_place);
    const Watch watches[] = {Watch(*a), Watch(*b)};
    auto project = com::create<IKvSuperModule>(CLSID_KvSuperModule);
    const auto add = [&](const TestModule& m, const char* name, const char* calleeName) {
        const auto function = m.function(name, EKvType_Int16, {EKvType_Int8}), callee = m.function(calleeName);
        get(*function, &IKvFunction::get_ArgumentDefaultValueList)->Add(m.number(3).get());
        function->AddCallee(callee.get());
        m.declare(function);
        m.declare(callee, EKvDecl_Declaration);
        m.module->put_FilePath(Bstr(name));
        project->AddModule(m.module.get());
    };
    add(*a, "ping", "pong");
    add(*b, "pong", "ping");
    auto ping = resultOf(*project, &IKvSuperModule::FindGlobalItem, Bstr("ping")).as<IKvFunction>();
    project->Clear();
    a->module->Clear();
    project = nullptr, a.reset(), b.reset();

    {
        const auto pong = itemsOf(get(*ping, &IKvFunction::get_CalleeList)).at(0);
        EXPECT_THAT(itemsOf(get(*pong, &IKvFunction::get_CallerList)), ElementsAre(ping));
        EXPECT_THAT(itemsOf(get(*pong, &IKvFunction::get_CalleeList)), ElementsAre(ping));
        EXPECT_EQ(get(*get(*pong, &IKvSrcItem::get_Module), &IKvModule::get_FilePath), "pong");
    }
    EXPECT_EQ(get(*get(*ping, &IKvSrcItem::get_Type), &IKvType::get_Signature), "?FPi2(i1)");
    EXPECT_EQ(get(*get(*ping, &IKvSrcItem::get_PrimaryDecl), &IKvDecl::get_Comment), "a comment");
    EXPECT_THAT(namesIn(get(*ping, &IKvFunction::get_ArgumentList)), ElementsAre("ping:0"));
    EXPECT_EQ(describe(itemsOf(get(*ping, &IKvFunction::get_ArgumentDefaultValueList)).at(0)), "i1: 03");
    EXPECT_GT(askEveryGetter(ping), 20u);
    ping = nullptr;
    for (const Watch& watch : watches)
        EXPECT_FALSE(watch.isAlive());
}

TEST(Lifetime, ModulesNeverHoldEachOtherInACircle) {
    std::optional<TestModule> a(std::in_place), b(std::in_place), c(std::in_place);
    const Watch watches[] = {Watch(*a), Watch(*b), Watch(*c)};
    a->import(*b);
    b->import(*c);
    const auto refuses = [&](const TestModule& m) {
        const auto function = a->function("system", EKvType_Void, {}, EKvCallConv_Syscall);
        function->put_Syscall(1);
        const size_t imports = countOf(get(*m.module, &IKvModule::get_ImportList));
        const size_t functions = countOf(get(*m.functions, &IKvFunctionMgr::get_FunctionList));
        m.import(*a);
        EXPECT_EQ(a->module->Export(m.module.get()), S_OK);
        EXPECT_EQ(m.functions->ImportFunction(function.get()), S_OK);
        EXPECT_EQ(countOf(get(*m.module, &IKvModule::get_ImportList)), imports);
        EXPECT_EQ(countOf(get(*m.functions, &IKvFunctionMgr::get_FunctionList)), functions);
    };
    refuses(*a);
    refuses(*b);
    refuses(*c);
    a.reset(), b.reset(), c.reset();
    for (const Watch& watch : watches)
        EXPECT_FALSE(watch.isAlive());
}

TEST(Lifetime, AModuleHoldsThoseWhosePartsItLists) {
    std::optional<TestModule> other(std::in_place);
    const TestModule m;
    m.functions->ImportFunction(other->function("foreign").get());
    const Watch watch(*other);
    other.reset();
    EXPECT_TRUE(watch.isAlive());
    EXPECT_THAT(namesIn(get(*m.functions, &IKvFunctionMgr::get_FunctionList)), ElementsAre("foreign"));
}

TEST(Lifetime, AnImportedModuleLearnsNothingOfItsImporter) {
    const TestModule header;
    const auto event = header.function("on_init");
    const auto object = resultOf(*header.functions, &IKvFunctionMgr::CreateObject, Bstr("ser"));
    {
        const TestModule m;
        m.import(header);
        const auto definition = m.declare(event);
        EXPECT_EQ(m.find("on_init"), definition);
        event->AddCaller(m.function("caller").get());
        event->AddCallee(m.function("callee").get());
        event->put_Scope(m.begin().get());
        m.define("local");
        EXPECT_EQ(get(*m.current(), &IKvScope::get_Function), event);
        object->AddMember(m.function("member").get());
        resultOf(*m.functions, &IKvFunctionMgr::CreateObject, Bstr("mine"))->AddMember(event.get());
    }
    EXPECT_FALSE(get(*event, &IKvSrcItem::get_PrimaryDecl));
    EXPECT_FALSE(get(*event, &IKvSrcItem::get_Parent));
    EXPECT_FALSE(get(*event, &IKvFunction::get_Scope));
    EXPECT_EQ(countOf(get(*event, &IKvFunction::get_LocalList)), 0u);
    EXPECT_EQ(countOf(get(*event, &IKvFunction::get_CallerList)), 0u);
    EXPECT_EQ(countOf(get(*event, &IKvFunction::get_CalleeList)), 0u);
    EXPECT_EQ(countOf(get(*object, &IKvObject::get_MemberList)), 0u);
}

TEST(Lifetime, AnImportedModuleIsGivenNoLinkIntoItsImporter) {
    const TestModule header;
    const auto theirs = header.variable("theirs", header.simple(EKvType_Int16));
    const auto theirAddress = get(*theirs, &IKvVariable::get_Address);
    {
        const TestModule m;
        m.import(header);
        const auto mine = m.variable("mine", m.simple(EKvType_Int16));
        const auto myAddress = get(*mine, &IKvVariable::get_Address);
        header.global()->AddVariable(mine.get());
        header.global()->AddDecl(m.declare(mine).get());
        header.global()->put_Function(m.function("f").get());
        theirs->put_Scope(m.global().get());
        theirs->put_Address(myAddress.get());
        theirAddress->put_Parent(myAddress.get());
        m.scopes->PushScope(header.global().get(), nullptr);
        m.define("intruder");
    }
    EXPECT_EQ(countOf(get(*header.global(), &IKvScope::get_VariableList)), 1u);
    EXPECT_EQ(countOf(get(*header.global(), &IKvScope::get_DeclList)), 0u);
    EXPECT_FALSE(get(*header.global(), &IKvScope::get_Function));
    EXPECT_EQ(get(*theirs, &IKvVariable::get_Scope), header.global());
    EXPECT_EQ(get(*theirs, &IKvVariable::get_Address), theirAddress);
    EXPECT_FALSE(get(*theirAddress, &IKvAddress::get_Parent));
}

TEST(Lifetime, NothingIsMadeOfPartsThatMayGoSooner) {
    const TestModule header, m;
    m.import(header);
    const auto function = m.function("f");
    EXPECT_EQ(header.decls->CreateDecl(EKvDecl_Definition, EKvLang_C, function.get(), nullptr, nullptr, 0, 0, nullptr,
                                       nullptr),
              E_INVALIDARG);
    EXPECT_EQ(header.decls->CloneDeclList(function.get(), function.get()), E_INVALIDARG);
    EXPECT_EQ(header.variables->CreateVariable(EKvVariable_Local, Bstr("x"), nullptr, m.global().get(), nullptr),
              E_INVALIDARG);
    EXPECT_EQ(header.functions->CreateProperty(Bstr("p"), function.get(), nullptr, nullptr), E_INVALIDARG);
    EXPECT_EQ(header.scopes->PushScope(m.global().get(), nullptr), E_INVALIDARG);
}

TEST(Lifetime, AnUnregisteredTypeDoesNotKeepTheModuleThatUsesIt) {
    std::optional<TestModule> m(std::in_place);
    const Watch watch(*m);
    auto function = resultOf(*m->functions, &IKvFunctionMgr::CreateFunction, Bstr("f"),
                             resultOf(*m->types, &IKvTypeMgr::CreateFunctionType).get());
    m.reset();
    EXPECT_EQ(get(*get(*function, &IKvSrcItem::get_Type), &IKvType::get_Signature), "?FPv()");
    function = nullptr;
    EXPECT_FALSE(watch.isAlive());
}

TEST(Lifetime, AnAggregatedModuleCountsItsPartsWithTheOuterObject) {
    struct Outer final : com::Object<IUnknown> {
        Ref<IUnknown> inner = com::create<IUnknown>(CLSID_KvModule, ownUnknown());
    };
    const auto outer = com::make<Outer>();
    const auto scopes = get(*outer->inner.as<IKvModule>(), &IKvModule::get_ScopeMgr);
    outer->AddRef();
    EXPECT_EQ(outer->Release(), 2u);
}
