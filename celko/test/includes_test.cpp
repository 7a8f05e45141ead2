#include "celko/test/parsing.h"
#include "system/path.h"
#include "testing/code/include_stand_in.h"
#include "testing/files/temporary_folder.h"
#include "testing/parsing/agreement.h"

namespace {

struct Includes : testing::Test {
    Includes() {
        std::filesystem::create_directory(folder / "inc");
        com::check(manager->folders->Add(Bstr(folder / "inc")));
    }

    void addText(const std::string& name, std::string_view text) { files::replace(folder / name, text); }
    void addModule(const std::string& name, std::string_view text) {
        addText(name, "not read");
        manager->modules[folder / name] = parse(text, name).module;
    }

    Parsing parse(std::string_view text, const std::string& name = "main.kc") {
        Parsing parsing(nullptr, folder / name);
        com::check(parsing.parser->put_IncludeMgr(manager.get()));
        com::check(parsing.parser->put_Browser(browser.get()));
        return parsing.parse(text);
    }

    static Words listedBy(const Parsing& parsing) {
        Words names =
            itemsOf(com::get(*com::get(*parsing.module, &IKvModule::get_FileMgr), &IKvFileMgr::get_IncFileNameList));
        for (std::string& name : names)
            name.erase(0, name.rfind('/') + 1);
        return names;
    }

    const TemporaryFolder folder;
    const Ref<IncludeStandIn> manager = com::make<IncludeStandIn>();
    Ref<BasicBrowserStandIn> browser = com::make<BasicBrowserStandIn>();
};

TEST_F(Includes, AreFoundBesideTheirFileOnlyWhenQuoted) {
    addText("a.kh", "int beside;");
    addText("only.kh", "int only;");
    addText("inc/a.kh", "#include \"only.kh\"");
    addText("inc/only.kh", "int inFolder;");
    addText("here.kh", "");
    const Parsing parsing =
        parse("#include \"a.kh\"\n#include <a.kh>\n#include <here.kh>\n#include \"here.kh\"\nint last;");
    EXPECT_EQ(parsing.outcome(), "int beside; int inFolder; int last; ! 2:9+9");
    EXPECT_EQ(listedBy(parsing), (Words{"a.kh", "a.kh", "only.kh", "here.kh"}));
    EXPECT_EQ(Parsing(nullptr, folder / "main.kc").parse("#include \"a.kh\"\nint b;").outcome(), "int b; ! 0:9+6");
}

TEST_F(Includes, AreReadWhereTheyStandAndOnceIfTheySaySo) {
    addText("values.kh", "1, 2,");
    addText("once.kh", "#pragma once\nint once; WORD elsewhere;");
    addText("self.kh", "#include \"self.kh\"\nint self;");
    EXPECT_EQ(parse("int a[] = {\n#include \"values.kh\"\n#include \"values.kh\"\n};\n"
                    "#include \"once.kh\"\n#include \"once.kh\"\nvoid f() {\n#include \"self.kh\"\nself = 1; }")
                  .outcome(),
              "int a[4]; int once; int elsewhere; void f();");
}

TEST_F(Includes, ThatLackTheirEndMarkNoOtherFile) {
    addText("open.kh", "int f()\n");
    EXPECT_EQ(parse("#include \"open.kh\"\nint a;").outcome(), "int f(); int a;");
    EXPECT_EQ(parse("int a\n#include \"open.kh\"\n;").outcome(), "int a; int f(); ! 0:4+1");
}

TEST_F(Includes, OfAModuleImportItWithItsMacros) {
    browser->projectDefines = "/dSETTING=5";
    addModule("m.kh", "#define M(a,b) (a * b)\ntypedef long T[SETTING];");
    EXPECT_EQ(parse("#include \"m.kh\"\nT t; int a[M(2, 3)];").outcome(), "long t[5]; int a[6];");
    const auto macros =
        com::get(*com::get(*manager->modules.begin()->second, &IKvModule::get_MacroMgr), &IKvMacroMgr::get_Macros);
    EXPECT_EQ(itemsOf(macros).size(), 1u); // neither the project's nor the language's
}

TEST_F(Includes, CompleteAStructureThatAnotherModuleOnlyNames) {
    addModule("names.kh", "struct S; typedef struct S T; T* get();");
    addModule("body.kh", "#include \"names.kh\"\nstruct S { long member; };");
    const std::string uses = "T t; char a[sizeof t], b[sizeof(struct S)], c[sizeof get()->member];";
    for (const std::string body : {"#include \"body.kh\"\n", "struct S { long member; };"})
        EXPECT_THAT(parse("#include \"names.kh\"\n" + body + uses).outcome(),
                    testing::EndsWith("struct S t; char a[4]; char b[4]; char c[4];"));
}

TEST_F(Includes, MeanWhatTheyMeanWhereTheyStand) {
    addModule("s.kh", "struct S { char c; long l; };");
    addModule("members.kh", "int x; int y;");
    for (const auto& [name, text] :
         {std::pair{"s.kh", "struct S { char c; long l; };"}, {"members.kh", "int x; int y;"}})
        addText(name, text);
    EXPECT_EQ(parse("#pragma pack(1)\n#include \"s.kh\"\nchar a[sizeof(struct S)];").outcome(), "char a[5];");
    EXPECT_EQ(parse("struct M {\n#include \"members.kh\"\n}; char a[sizeof(struct M)];").outcome(),
              "struct M; char a[4];");
}

TEST_F(Includes, OfDirectivesOnlyDefineMacros) {
    addText("text.kbh", "Dim x As Byte\n#define TWO 2");
    addText("text.kh", "int y;\n#define THREE 3");
    const Parsing parsing = parse("#includepp \"text.kbh\"\n#includepp \"text.kh\"\nint a[TWO][THREE] = {{y}};");
    EXPECT_EQ(parsing.outcome(), "int a[2][3]; ! 2:22+1");
    EXPECT_EQ(listedBy(parsing), Words{});
}

TEST_F(Includes, OfBasicAreParsedAsBasicOnceAndSeeEachOther) {
    addText("a.kbh", "#define LENGTH 8\nType Point\n x As Short\nEnd Type");
    addText("b.kbh", "Type Line\n ends(2) As Point\n name As String(LENGTH)\nEnd Type");
    const std::string text = "#includeb \"a.kbh\"\n#includeb \"b.kbh\"\n#includeb \"A.kbh\"\n"
                             "Line l; struct Point p; char a[sizeof l.name + sizeof l.ends[0].x][LENGTH];";
    const Parsing parsing = parse(text);
    EXPECT_EQ(parsing.outcome(), "structb Line l; structb Point p; char a[12][8];");
    EXPECT_EQ(itemsOf(com::get(*parsing.module, &IKvModule::get_ImportList)).size(), 2u);
    browser = nullptr;
    EXPECT_THAT(parse(text).marks(), testing::StartsWith("3:0+4"));
}

TEST_F(Includes, ThatTheManagerFailsEndTheParseWithItsError) {
    struct FailingManager : IncludeStandIn {
        HRESULT Include(EKvLang, BSTR, IKvModule**, IKvBuffer**) override { return E_OUTOFMEMORY; }
    };
    addText("a.kh", "");
    const std::string text = "#include \"a.kh\"";
    Parsing parsing(nullptr, folder / "main.kc");
    com::check(parsing.parser->put_IncludeMgr(com::make<FailingManager>().get()));
    EXPECT_EQ(parsing.parser->Parse(EKvParse_Module, Bstr(parsing.path), text.data(), text.size()), E_OUTOFMEMORY);
}

}
