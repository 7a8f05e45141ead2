#include "interfaces/mofa.h"
#include "modra/test/test_module.h"

using com::get;
using testing::ElementsAre;

namespace {

struct Functions : testing::Test, TestModule {};

// "f:0 ?A:f:0 -1": its name, its tag and its address.
std::vector<std::string> slotsOf(const Ref<IKvFunction>& function) {
    auto slots = itemsOf(get(*function, &IKvFunction::get_ArgumentList));
    if (const auto result = get(*function, &IKvFunction::get_RetVal)) slots.push_back(result);
    std::vector<std::string> texts;
    for (const auto& slot : slots) {
        const auto address = get(*slot, &IKvVariable::get_Address);
        texts.push_back(text::format("%s %s %d", nameOf(slot), get(*address, &IKvAddress::get_Tag),
                                     LONG(get(*address, &IKvAddress::get_Address))));
    }
    return texts;
}

}

TEST_F(Functions, GetVariablesForTheirArgumentsAndTheirResult) {
    const auto f = function("f", EKvType_Int32, {EKvType_Int16, EKvType_Int8});
    EXPECT_THAT(slotsOf(f), ElementsAre("f:0 ?A:f:0 -1", "f:1 ?A:f:1 -1", "f:3 ?A:f:3 -1"));
    EXPECT_EQ(get(*get(*f, &IKvFunction::get_Address), &IKvAddress::get_Tag), "?F:f");
    EXPECT_EQ(get(*get(*get(*f, &IKvFunction::get_RetVal), &IKvSrcItem::get_Type), &IKvType::get_Signature), "?Ri4");
    EXPECT_THAT(slotsOf(function("g")), ElementsAre());

    const auto s = function("s", EKvType_Int8, {EKvType_Int16, EKvType_Int8, EKvType_Int32}, EKvCallConv_Syscall);
    EXPECT_THAT(slotsOf(s), ElementsAre("s:0  0", "s:1  2", "s:2  3", "s:4  7"));
    EXPECT_EQ(get(*s, &IKvFunction::get_StackFrameSize), 9u);
    EXPECT_FALSE(get(*s, &IKvFunction::get_Address));
}

TEST_F(Functions, TheResultTakesADataAddressInTheFrame) {
    const auto file = com::create<IKvObjFile>(CLSID_KvObjFile);
    get(*file, &IKvObjFile::get_Header)->put_Flags(MOFA_FLAG_DATA32);
    ASSERT_EQ(module->Load(file.get()), S_OK);
    EXPECT_EQ(get(*function("f", EKvType_Int8, {EKvType_Int16}), &IKvFunction::get_StackFrameSize), 6u);
}

TEST_F(Functions, TheLatestOfANameIsFound) {
    function("main");
    const auto second = function("main");
    EXPECT_EQ(resultOf(*functions, &IKvFunctionMgr::FindFunctionByName, Bstr("main")), second);
    EXPECT_FALSE(resultOf(*functions, &IKvFunctionMgr::FindFunctionByName, Bstr("Main")));
    EXPECT_EQ(resultOf(*functions, &IKvFunctionMgr::FindFunctionByNameNoCase, Bstr("Main")), second);
    EXPECT_EQ(countOf(get(*functions, &IKvFunctionMgr::get_FunctionList)), 2u);
}

TEST_F(Functions, TheFrameSpansThePlacedLocalsThatAreNotStatic) {
    struct Local {
        ULONG_PTR address, size;
        bool isStatic = false;
    };
    const struct {
        std::vector<Local> locals;
        ULONG_PTR base, size;
    } cases[] = {
        {{{10, 2}, {12, 4}}, 10, 6},
        {{{12, 4}, {10, 2}}, 10, 6},
        {{{0, 2}, {2, 4}}, 0, 6},
        {{{10, 2}, {0, 2}, {4, 2}}, 0, 12},
        {{{1, 2, true}, {10, 2}, {KV_NONE, 8}, {90, 2, true}}, 10, 2},
    };
    for (const auto& [locals, base, size] : cases) {
        const auto f = function("f");
        for (const Local& local : locals) {
            const auto added = variable("local", ofSize(local.size), EKvVariable_Local);
            get(*added, &IKvVariable::get_Address)->put_Address(local.address);
            added->put_IsStatic(local.isStatic);
            f->AddLocal(added.get());
        }
        EXPECT_EQ(get(*f, &IKvFunction::get_StackFrameBase), base);
        EXPECT_EQ(get(*f, &IKvFunction::get_StackFrameSize), size);
        EXPECT_EQ(countOf(get(*f, &IKvFunction::get_LocalList)), locals.size());
    }
}

TEST_F(Functions, StandardOnesAreWhatThePlatformDeclares) {
    const TestModule platform;
    const auto round = platform.function("!round");
    platform.declare(round, EKvDecl_Declaration);
    platform.define("val");
    import(platform);
    EXPECT_EQ(get(*functions, &IKvFunctionMgr::get_StdFunction, EKvStdFunc_ftoi), round);
    EXPECT_FALSE(get(*functions, &IKvFunctionMgr::get_StdFunction, EKvStdFunc_val));
    EXPECT_FALSE(get(*functions, &IKvFunctionMgr::get_StdFunction, EKvStdFunc_fadd));
    EXPECT_EQ(functions->get_StdFunction(EKvStdFunc(-1), Ref<IKvFunction>().put()), E_INVALIDARG);
    for (auto [which, name] : {std::pair{EKvStdFunc_fval, "strtof"},
                               {EKvStdFunc_str2bin, "!strtobin"},
                               {EKvStdFunc_fcmp, "!fcmp"},
                               {EKvStdFunc__Count, "?"}})
        EXPECT_EQ(get(*functions, &IKvFunctionMgr::get_StdFunctionName, which), name);
}

TEST_F(Functions, AccessorsAreNamedThroughTheirPropertyAndObject) {
    const auto getter = function("g", EKvType_Int16, {}, EKvCallConv_Syscall);
    const auto baud = resultOf(*functions, &IKvFunctionMgr::CreateProperty, Bstr("Baud"), getter.get(), nullptr);
    const auto ser = resultOf(*functions, &IKvFunctionMgr::CreateObject, Bstr("ser"));
    ser->AddMember(baud.get());
    EXPECT_EQ(get(*getter, &IKvSrcItem::get_FullName), "ser.Baud.g");
    EXPECT_EQ(get(*get(*baud, &IKvSrcItem::get_Type), &IKvType::get_Signature), "?Y{?FSi2(),}");
    EXPECT_FALSE(get(*baud, &IKvProperty::get_Setter));
    EXPECT_FALSE(resultOf(*ser, &IKvObject::FindMember, Bstr("baud")));
    EXPECT_EQ(resultOf(*ser, &IKvObject::FindMemberNoCase, Bstr("baud")).as<IKvProperty>(), baud);
    EXPECT_EQ(resultOf(*functions, &IKvFunctionMgr::FindPropertyNoCase, Bstr("BAUD")), baud);
    EXPECT_EQ(resultOf(*functions, &IKvFunctionMgr::FindObjectNoCase, Bstr("SER")), ser);
    EXPECT_EQ(ser->put_Parent(getter.get()), E_INVALIDARG);
}

TEST_F(Functions, PropertiesAreReadBehindAllData) {
    const auto sizes = get(*TestModule().module, &IKvModule::get_AllocInfo);
    sizes->put_PlatformSize(16), sizes->put_GlobalSize(100), sizes->put_LocalSize(30), sizes->put_StackSize(64);
    get(*module, &IKvModule::get_AllocInfo)->Copy(sizes.get());
    EXPECT_EQ(get(*functions, &IKvFunctionMgr::get_PropertyReadWriteAddress), 210u);
}
