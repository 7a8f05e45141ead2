#include "cevo/test/workbench.h"
#include "common/container/file.h"

namespace {

using testing::ElementsAre;

class ObjectFile : public Workbench {
protected:
    std::string section(MOFA_SECTIONS number, const std::string& name = "t.obj") {
        container::File file;
        file.load(files::read(folder / name));
        return {file.bytes(number).begin(), file.bytes(number).end()};
    }
    LONG number(HRESULT (IMofaFileBase::*getter)(LONG*)) { return com::get(*object(), getter); }
    std::vector<std::string> names(HRESULT (IMofaFile::*count)(LONG*), HRESULT (IMofaFile::*item)(LONG, BSTR*)) {
        const Ref<IMofaFile> file = object();
        std::vector<std::string> all;
        for (LONG index = 0; index < com::get(*file, count); ++index)
            all.push_back(shortened(com::get(*file, item, index)));
        return all;
    }
};

}

TEST_F(ObjectFile, HeaderHasWidthsVersionAndSizes) {
    ASSERT_EQ(compile("void f() { }", {"-z", "-c24", "-a32", "-vX1"}), "0 ");
    EXPECT_EQ(section(MOFA_SECTION_CODE), "\x1F");
    EXPECT_EQ(section(MOFA_SECTION_INIT), "");
    EXPECT_EQ(number(&IMofaFile::get_Flags), 0x0F);
    EXPECT_EQ(com::get(*object(), &IMofaFile::get_FirmwareVer), "X1");

    ASSERT_EQ(compile("long __syscall(1) s(long a, char b); char g[5]; void f(long a) { static int n; } "
                      "void h() { char c; { int i; } { long l; } }",
                      {"-c20", "-a24"}),
              "0 ");
    EXPECT_EQ(number(&IMofaFile::get_Flags), 0);
    EXPECT_EQ(number(&IMofaFile::get_PlatformAllocSize), 7);
    EXPECT_EQ(number(&IMofaFile::get_GlobalAllocSize), 7);
    EXPECT_EQ(number(&IMofaFile::get_LocalAllocSize), 5);
}

TEST_F(ObjectFile, PlatformSizeIsTheLargestOfAllThatWasDeclared) {
    write("small.kbh", "Syscall(1) small(a As Word)\n");
    write("large.kbh", "Syscall(2) large(a As Long, b As Long)\n");
    const std::pair<const char*, LONG> cases[] = {
        {"#includeb \"small.kbh\"\n#includeb \"large.kbh\"\n", 8},
        {"#includeb \"large.kbh\"\n#includeb \"small.kbh\"\n", 8},
        {"void __syscall(3) own(long a);\n#includeb \"small.kbh\"\n", 4},
        {"property p { char __syscall(3) get(); void __syscall(4) set(string<9> text); }", 11},
    };
    for (const auto& [source, size] : cases) {
        ASSERT_EQ(compile(source), "0 ");
        EXPECT_EQ(number(&IMofaFile::get_PlatformAllocSize), size) << source;
    }
}

TEST_F(ObjectFile, NamesWhatItWasMadeOfAndWhatItNeeds) {
    write("a.kh", "");
    write("b.kbh", "Include \"inner.kbh\"\n");
    write("inner.kbh", "Const INNER = 1\n");
    write("c.kbh", "Dim x As Byte\n#define N 3\n");
    ASSERT_EQ(compile("#include \"a.kh\"\n#includeb \"b.kbh\"\n#includepp \"c.kbh\"\n#include \"c.kbh\"\n"
                      "#includeb \"B.KBH\"\n#include \"a.kh\"\n#define __cfgstr \"<FD>\" x 12 ;\n"
                      "void __syscall(1, \"always.kdl\" +) a(), __syscall(2, \"used.kdl\") b(), "
                      "__syscall(3, \"unused.kdl\") c(); void f() { b(); } char x[N + INNER];"),
              "0 ");
    EXPECT_THAT(names(&IMofaFile::get_IncNameCount, &IMofaFile::get_IncName),
                ElementsAre("a.kh", "b.kbh", "c.kbh", "inner.kbh"));
    EXPECT_THAT(names(&IMofaFile::get_LibNameCount, &IMofaFile::get_LibName), ElementsAre("always.kdl", "used.kdl"));
    EXPECT_EQ(com::get(*object(), &IMofaFile::get_ConfigString), "<FD>x12");
}

TEST_F(ObjectFile, FunctionsHaveTheirEventsAndFlags) {
    ASSERT_EQ(compile("void tick() { doevents; } void __event(9) own(); void __event(9) own() { } static void s() { }",
                      {"-pp.kph"}),
              "0 ");
    const std::string table = section(MOFA_SECTION_FUNCTIONS);
    std::vector<std::pair<int, int>> found;
    for (ByteReader reader(bytesOf(table)); reader.left();) {
        const auto entry = reader.read<MOFA_FUNCTION_ENTRY>();
        found.emplace_back(int(entry.m_Flags), int16_t(entry.m_nEventIdx));
    }
    EXPECT_THAT(found, ElementsAre(std::pair(MOFA_FUN_EVENT | MOFA_FUN_DOEVENTS, 2), std::pair(int(MOFA_FUN_EVENT), 9),
                                   std::pair(int(MOFA_FUN_STATIC), -1)));
}

TEST_F(ObjectFile, LinesAreInTheOrderOfTheCode) {
    ASSERT_EQ(compile("int g = 1;\n"
                      "void f() {\n"
                      "  for (int i = 0;\n"
                      "       i < 3;\n"
                      "       i++) {\n"
                      "    g = i;\n"
                      "  }\n"
                      "  for (;; g++)\n"
                      "    if (g) break;\n"
                      "  while (g)\n"
                      "    if (g > 1) g--;\n"
                      "    else { g = 0; }\n"
                      "  if (g) {\n"
                      "    switch (g) {\n"
                      "    case 1: g = 2; break;\n"
                      "    }\n"
                      "  } else\n"
                      "    g = 3;\n"
                      "}\n",
                      {"-pp.kph"}),
              "0 ");
    const std::string table = section(MOFA_SECTION_LINE_INFO);
    ByteReader reader(bytesOf(table));
    std::vector<DWORD> lines(reader.read<MOFA_SRC_FILE_ENTRY>().m_nLineCount);
    for (DWORD& line : lines)
        line = reader.read<MOFA_LINE_INFO_ENTRY>().m_dwLine;
    EXPECT_THAT(lines, ElementsAre(3, 4, 6, 7, 9, 8, 10, 11, 12, 11, 13, 14, 15, 16, 18, 19));
}

TEST_F(ObjectFile, APageIsAFileWithMarkers) {
    write("web/index.html", "a~<? write(\"x\"); ?>b");
    ASSERT_EQ(run({"web/index.html", "-h", "-ot.obj", "-pp.kph", "-c24"}), "0 ");
    EXPECT_EQ(section(MOFA_SECTION_FILE_DATA), "a&#126;~000000b");
    const std::string directory = section(MOFA_SECTION_RES_FILE_DIR);
    const auto entry = ByteReader(bytesOf(directory)).read<MOFA_FILE_DIR_ENTRY>();
    EXPECT_EQ(com::get(*object(), &IMofaFile::get_Symbol, LONG(entry.m_dwFileName)), "index.html");
    EXPECT_EQ(DWORD(entry.m_dwFileSize), 15u);
    EXPECT_TRUE(com::get(*object(), &IMofaFile::FindFunctionByName, Bstr("_html_index.html")));

    ASSERT_EQ(compile("only text", {"-h"}), "0 ");
    EXPECT_EQ(section(MOFA_SECTION_FILE_DATA), "only text");
    EXPECT_EQ(section(MOFA_SECTION_CODE), "");
}
