#include "modra/test/test_module.h"

using com::get;
using testing::ElementsAre;
using testing::IsEmpty;

TEST(Module, NamesItsFile) {
    const TestModule m;
    void* units = nullptr;
    m.module->get__FilePath(&units);
    EXPECT_EQ(std::u16string(static_cast<char16_t*>(units)), u"");
    for (auto [path, name] : {std::pair{"C:\\work\\main.kc", "main.kc"},
                              {"/work/a.b/ser.kbs", "ser.kbs"},
                              {"C:alone", "alone"},
                              {"work\\", ""}}) {
        m.module->put_FilePath(Bstr(path));
        EXPECT_EQ(get(*m.module, &IKvModule::get_FilePath), path);
        EXPECT_EQ(get(*m.module, &IKvModule::get_FileName), name);
    }
}

TEST(Module, FindsAndDropsReparsePoints) {
    const TestModule m;
    for (LONG line : {5, 12, 40})
        m.module->AddReparsePoint(line);
    for (auto [line, found] : {std::pair{0, 0}, {4, 0}, {5, 5}, {11, 5}, {12, 12}, {1000, 40}})
        EXPECT_EQ(get(*m.module, &IKvModule::FindReparsePoint, line), found) << line;
    const auto points = get(*m.module, &IKvModule::get_ReparsePointList);
    m.module->ClearReparsePoints(12);
    EXPECT_THAT(itemsOf(points), ElementsAre(5, 12));
    m.module->ClearReparsePoints(4);
    EXPECT_THAT(itemsOf(points), IsEmpty());
}

TEST(Module, MarksItsOwnItemsAsUsedAndListsForeignOnesOnce) {
    const TestModule header, m;
    m.import(header);
    const auto mine = m.function("mine"), foreign = header.function("foreign");
    EXPECT_EQ(m.module->Use(mine.get()), S_OK);
    EXPECT_EQ(m.module->Use(foreign.get()), S_OK);
    EXPECT_EQ(m.module->Use(foreign.get()), S_FALSE);
    EXPECT_EQ(get(*mine, &IKvSrcItem::get_Usage), EKvSrcItemUsage_Internal);
    EXPECT_EQ(get(*foreign, &IKvSrcItem::get_Usage), EKvSrcItemUsage_None);
    EXPECT_THAT(namesIn(get(*m.module, &IKvModule::get_UsedImportList)), ElementsAre("foreign"));
}

TEST(Module, ExportsWhatAnObjectFileNeeds) {
    const TestModule header, m;
    header.function("declared");
    get(*header.function("called"), &IKvFunction::get_Address)->CreateFixup(EKvFixup_Code, 1, nullptr);
    header.function("system", EKvType_Void, {EKvType_Int8}, EKvCallConv_Syscall)->put_Syscall(7);
    header.functions->CreateObject(Bstr("ser"), nullptr);
    const auto buffer = get(*header.variable("buffer", header.ofSize(8)), &IKvVariable::get_Address);
    get(*buffer, &IKvAddress::get_Offset, 4)->CreateFixup(EKvFixup_Code, 2, nullptr);
    const auto block = resultOf(*header.addresses, &IKvAddressMgr::CreateAddress, EKvAddress_Code, Bstr("!block"));
    get(*block, &IKvAddress::get_Offset, 1)->CreateFixup(EKvFixup_Code, 3, nullptr);
    const auto data = resultOf(*header.constants, &IKvConstMgr::CreateRData, header.number(1).get());
    get(*data, &IKvRData::get_Address)->CreateFixup(EKvFixup_Code, 4, nullptr);
    get(*header.files, &IKvFileMgr::get_IncFileNameList)->Add(Bstr("ser.kh"));
    get(*header.files, &IKvFileMgr::get_LibFileNameList)->Add(Bstr("ser.lib"));
    get(*m.files, &IKvFileMgr::get_IncFileNameList)->Add(Bstr("SER.KH"));

    ASSERT_EQ(header.module->Export(m.module.get()), S_OK);

    std::vector<std::string> tags;
    for (const auto& address : itemsOf(get(*m.addresses, &IKvAddressMgr::get_MasterAddressList)))
        tags.push_back(get(*address, &IKvAddress::get_Tag));
    EXPECT_THAT(tags, ElementsAre("?F:called", "?V:buffer", "?V:buffer+4", "!block+1"));
    EXPECT_THAT(namesIn(get(*m.functions, &IKvFunctionMgr::get_FunctionList)), ElementsAre("called", "system"));
    EXPECT_THAT(namesIn(get(*m.functions, &IKvFunctionMgr::get_ObjectList)), ElementsAre("ser"));
    EXPECT_FALSE(resultOf(*m.functions, &IKvFunctionMgr::FindObject, Bstr("ser")));
    EXPECT_THAT(itemsOf(get(*m.files, &IKvFileMgr::get_IncFileNameList)), ElementsAre("SER.KH"));
    EXPECT_THAT(itemsOf(get(*m.files, &IKvFileMgr::get_LibFileNameList)), ElementsAre("ser.lib"));
}

TEST(Module, ClearEmptiesListsAndTablesButKeepsThePath) {
    const TestModule header, m;
    header.declare(header.function("!round"));
    m.import(header);
    m.module->put_FilePath(Bstr("main.kc"));
    m.define("x");
    m.function("f");
    m.begin(1);
    m.lines->CreateLineInfo(Bstr("a.kc"), 1, 0, 0, nullptr);
    m.macros->AddMacro(Bstr("X"), Bstr("1"));
    m.files->CreateResFile(EKvResFile_Res, Bstr("a.txt"), nullptr);
    m.module->AddReparsePoint(3);
    get(*m.module, &IKvModule::get_AllocInfo)->put_StackSize(9);
    ASSERT_TRUE(get(*m.functions, &IKvFunctionMgr::get_StdFunction, EKvStdFunc_ftoi));

    ASSERT_EQ(m.module->Clear(), S_OK);

    EXPECT_EQ(get(*m.module, &IKvModule::get_FileName), "main.kc");
    EXPECT_TRUE(get(*m.scopes, &IKvScopeMgr::get_IsGlobalScope));
    EXPECT_FALSE(m.find("x"));
    EXPECT_FALSE(resultOf(*m.functions, &IKvFunctionMgr::FindFunctionByName, Bstr("f")));
    EXPECT_FALSE(get(*m.functions, &IKvFunctionMgr::get_StdFunction, EKvStdFunc_ftoi));
    EXPECT_FALSE(resultOf(*m.lines, &IKvLineInfoMgr::FindLineInfoBySrcPos, Bstr("a.kc"), 1, 0));
    EXPECT_EQ(get(*m.functions, &IKvFunctionMgr::get_PropertyReadWriteAddress), 0u);
    EXPECT_THAT((std::vector{countOf(get(*m.module, &IKvModule::get_ImportList)),
                             countOf(get(*m.module, &IKvModule::get_ReparsePointList)),
                             countOf(get(*m.variables, &IKvVariableMgr::get_VariableList)),
                             countOf(get(*m.decls, &IKvDeclMgr::get_DeclList)),
                             countOf(get(*m.addresses, &IKvAddressMgr::get_MasterAddressList)),
                             countOf(get(*m.macros, &IKvMacroMgr::get_Macros)),
                             countOf(get(*m.files, &IKvFileMgr::get_ResFileList))}),
                testing::Each(0u));
}

TEST(Module, PartsAnswerForThemselvesAndListsRefuseWhatIsBeyondThem) {
    const TestModule m;
    const auto object = resultOf(*m.functions, &IKvFunctionMgr::CreateObject, Bstr("ser"));
    EXPECT_EQ(object.as<IKvSrcItem>().as<IKvObject>(), object);
    EXPECT_FALSE(object.as<IKvModule>());
    EXPECT_NE(object.as<IUnknown>(), m.module.as<IUnknown>());

    const auto members = get(*object, &IKvObject::get_MemberList);
    IKvSrcItem* member = object.get();
    EXPECT_EQ(members->get_Head(&member), S_FALSE);
    EXPECT_EQ(member, nullptr);
    EXPECT_EQ(members->get_Item(0, &member), E_INVALIDARG);
    EXPECT_EQ(members->get_Count(nullptr), E_POINTER);
}

TEST(Files, AreListedByKind) {
    const TestModule m;
    const auto library = resultOf(*m.files, &IKvFileMgr::CreateResFile, EKvResFile_Lib, Bstr("a.lib"));
    const auto other = resultOf(*m.files, &IKvFileMgr::CreateResFile, EKvResFile(7), Bstr("a.txt"));
    EXPECT_THAT(itemsOf(get(*m.files, &IKvFileMgr::get_LibFileList)), ElementsAre(library));
    EXPECT_THAT(itemsOf(get(*m.files, &IKvFileMgr::get_ResFileList)), ElementsAre(other));
    get(*other, &IKvResFile::get_Data)->Write("abc", 3);
    EXPECT_EQ(get(*get(*other, &IKvResFile::get_Data), &IKvBuffer::get_Size), 3u);
}

static std::vector<std::string> definitionsIn(const Ref<IKvMacroList>& macros) {
    std::vector<std::string> texts;
    for (const auto& macro : itemsOf(macros))
        texts.push_back(get(*macro, &IKvMacro::get_Name) + "=" + get(*macro, &IKvMacro::get_Value));
    return texts;
}

TEST(Macros, AreAddedUnlessInForce) {
    const TestModule header, m;
    for (const char* value : {"1", "1", "2", "1"})
        header.macros->AddMacro(Bstr("X"), Bstr(value));
    header.macros->AddMacro(Bstr("x"), Bstr("1"));
    const auto list = get(*header.macros, &IKvMacroMgr::get_Macros);
    EXPECT_THAT(definitionsIn(list), ElementsAre("X=1", "X=2", "X=1", "x=1"));

    m.macros->AddMacro(Bstr("X"), Bstr("1"));
    EXPECT_THAT(definitionsIn(resultOf(*m.macros, &IKvMacroMgr::GetNonRecentlyAddedMacros, list.get())),
                ElementsAre("X=2", "x=1"));
    m.macros->AddMacros(list.get());
    EXPECT_THAT(definitionsIn(get(*m.macros, &IKvMacroMgr::get_Macros)), ElementsAre("X=1", "X=2", "X=1", "x=1"));
}
