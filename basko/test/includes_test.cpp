#include "basko/test/parsing.h"
#include "testing/code/include_stand_in.h"
#include "testing/files/temporary_folder.h"

namespace {

struct Includes : testing::Test {
    Includes() {
        for (const char* name : {"inc1", "inc2"}) {
            files::makeFolders(folder / name);
            includes->folders->Add(Bstr(folder / name));
        }
        parsing.parser->put_IncludeMgr(includes.get());
    }

    void parseAsModule(const std::string& name) {
        includes->modules[folder / name] = Parsing(nullptr, folder / name).parse(files::readText(folder / name)).module;
    }

    const TemporaryFolder folder;
    const Ref<IncludeStandIn> includes = com::make<IncludeStandIn>();
    Parsing parsing{nullptr, folder / "main.kbs"};
};

}

TEST_F(Includes, AreFoundBesideTheirFileAndThenInTheFolders) {
    files::replace(folder / "a.kbh", "const a = 1");
    files::replace(folder / "inc1/a.kbh", "const a = 2");
    files::replace(folder / "inc1/c.kbh", "const c = 3");
    files::replace(folder / "inc2/b.kbh", "const b = 4\ninclude \"c.kbh\"");
    files::replace(folder / "inc2/c.kbh", "const c = 5");
    files::replace(folder / "inc2/a.kbh", "const a = 7");
    EXPECT_EQ(parsing.parse("\ninclude \"A.KBH\"\ninclude \"b.kbh\"\nconst d = 6").globals(),
              "a = 1; b = 4; c = 5; d = 6");
    const auto files = com::get(*parsing.module, &IKvModule::get_FileMgr);
    EXPECT_EQ(itemsOf(com::get(*files, &IKvFileMgr::get_IncFileNameList)),
              (Words{folder / "a.kbh", folder / "inc2/b.kbh", folder / "inc2/c.kbh"}));
    EXPECT_EQ(itemsOf(com::get(*parsing.module, &IKvModule::get_ReparsePointList)), (std::vector<LONG>{1, 2, 3}));
}

TEST_F(Includes, AreReadInPlace) {
    files::replace(folder / "local.kbh", "dim inner as nosuch");
    files::replace(folder / "empty.kbh", "");
    files::replace(folder / "remark.kbh", "' nothing");
    files::replace(folder / "self.kbh", "const once = 1\ninclude \"self.kbh\"");
    parsing.parse("sub s\ninclude \"local.kbh\"\ninner = 1\nend sub\n"
                  "include \"empty.kbh\" include \"remark.kbh\" include \"self.kbh\" const last = 2");
    EXPECT_EQ(parsing.globals() + parsing.marks(), "sub s(); once = 1; last = 2");
}

TEST_F(Includes, OfALineAreKnownBehindIt) {
    files::replace(folder / "shared.kbh", "const five = 5\ndeclare total as byte\n");
    parsing.parse("sub s(a as byte)\nif a then include \"shared.kbh\"\ntotal = five\nend sub");
    EXPECT_EQ(parsing.globals() + parsing.marks(), "sub s(a as byte)");
}

TEST_F(Includes, ThatAreMissingAreMarkedAtTheirName) {
    const char* const text = "include \"nosuch.kbh\"\ninclude x\nincludepp \"\"\nconst a = 1";
    EXPECT_EQ(parsing.parse(text).marks(), "0:8+12 2:10+2");
    EXPECT_EQ(parsing.globals(), "a = 1");
    files::replace(folder / "a.kbh", "");
    EXPECT_EQ(Parsing(nullptr, parsing.path).ask(EKvCodeAssist_QuickInfo, "include \"a.|kbh\""),
              "cannot find include file 'a.kbh' @0:8-0:15");
}

TEST_F(Includes, ThatAreModulesComeWithTheirMacros) {
    files::replace(folder / "a.kbh", "#define BITS (1 Shl 3)\n#define ON True\nconst a = 1");
    parseAsModule("a.kbh");
    parsing.parse("include \"a.kbh\"\nconst b = BITS\nconst c = a\nconst d = Not ON");
    EXPECT_EQ(parsing.globals() + parsing.marks(), "b = 8; c = 1; d = 0");
}

TEST_F(Includes, OfAProcedureAreItsOwn) {
    files::replace(folder / "local.kbh", "dim inner as word");
    parseAsModule("local.kbh");
    parsing.parse("sub s\ninclude \"local.kbh\"\ninner = 1\nend sub\nconst size = sizeof(inner)");
    EXPECT_EQ(parsing.marks(), "4:20+5");
}

TEST_F(Includes, OfMacrosDeclareNothing) {
    files::replace(folder / "text.kh", "int a;\nconst b = 1 #define N 3\n#pragma once");
    files::replace(folder / "module.kbh", "#define M 4\nconst c = 1");
    parseAsModule("module.kbh");
    parsing.parse("includepp \"text.kh\"\nincludepp \"module.kbh\"\nconst d = N * M\nconst e = b + c");
    EXPECT_EQ(parsing.globals(), "d = 12; e = none");
    EXPECT_EQ(parsing.marks(), "3:10+1 3:14+1");
}
