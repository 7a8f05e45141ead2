#include "cevo/test/workbench.h"

class CommandLine : public Workbench {
    process::Result start(const std::vector<std::string>& command) override {
        return process::run(command, folder / "");
    }
};

using testing::EndsWith, testing::HasSubstr, testing::MatchesRegex, testing::StartsWith;

TEST_F(CommandLine, UsageWithoutArguments) {
    const std::string usage = run({});
    EXPECT_THAT(usage, StartsWith("-1 Kavor C Compiler v5.04.50 (x86)\nUsage: cevo <input> [options]\n"
                                  "  -h            turns on HTML processing mode\r\n"));
    EXPECT_THAT(usage, HasSubstr("\r\n  -v=<version>  specifies platform version\r\n"));
    EXPECT_THAT(usage, EndsWith("  -f=<file>     force-includes C header file\r\n\n"));
}

TEST_F(CommandLine, WhatIsRefused) {
    write("a.kc", "int a;");
    const struct {
        std::vector<std::string> arguments;
        const char* outcome;
    } cases[] = {
        {{"a.kc", "-q"}, "-1 Error parsing command line: unknown switch -q\n"},
        {{"a.kc", "--help"}, "-1 Error parsing command line: unknown switch --help\n"},
        {{"a.kc", "-o", "-p", "x"}, "-1 Error parsing command line: missing value for switch 'o'\n"},
        {{"-y"}, "-1 Error parsing command line: missing source file name\n"},
        {{"a.kc", "-d1X"}, "-2 DEFINE(1) : error C1002: expected 'identifier' before 'integer'\n"},
        {{"a.kc", "-pnone.kph"}, "-2 cannot find include file: 'none.kph'\n"},
        {{"a.kc", "-fnone.kh"}, "-2 cannot find include file: 'none.kh'\n"},
        {{"a.kc", "none.kc"}, "-2 none.kc(0) : error C0002: The system cannot find the file specified.\n"},
        {{"a.kc", "-o./a.kc"}, "-2 ./a.kc: error F0183: Cannot create a file when that file already exists.\n"},
    };
    for (const auto& [arguments, outcome] : cases)
        EXPECT_EQ(run(arguments), outcome);
    EXPECT_EQ(files::readText(folder / "a.kc"), "int a;");
    EXPECT_THAT(run({"a.kc", "-onowhere/a.obj"}), MatchesRegex("-3 .*nowhere/a.obj.*\n"));
}

TEST_F(CommandLine, WritesOnlyWhenAskedAndWithoutError) {
    write("a.kc", "");
    EXPECT_EQ(run({"a.kc"}), "0 ");
    EXPECT_TRUE(files::list(folder / "", "*.obj").empty());

    write("t.obj", "old");
    EXPECT_THAT(compile("void f() { } char* p = \"x\";"), StartsWith("-2 "));
    EXPECT_EQ(files::readText(folder / "t.obj"), "old");
}

TEST_F(CommandLine, TheLineOfTheMakeUtility) {
    write("inc/first.kh", "#define WHO 1\n");
    write("lib/first.kh", "#error the second folder\n");
    write("forced.kh", "typedef int Forced;");
    write("src/main.kc", "#include <first.kh>\nForced a[WHO + NAME + DEBUG + __KAVOR_C_MAJOR__];\n"
                         "void start() { int b; BOTH; write(TEXT); }");
    EXPECT_EQ(run({folder / "src/main.kc", "-o" + folder / "main.obj", "-vSIM 1", "-c24", "-a32", "-b" + binFolder(),
                   "-t" + folder / "tmp", "-i" + folder / "inc", "/i", folder / "lib", "-p" + folder / "p.kph",
                   "-fforced.kh", "-z", "-dDEBUG=1", "-w", "/dNAME=1", "/dTEXT=\"a/b\"", "-dBOTH=b=2"}),
              "0 ");
    EXPECT_EQ(com::get(*object("main.obj"), &IMofaFile::get_GlobalAllocSize), 16);
}

TEST_F(CommandLine, VerboseShowsEachStageTheListingAndTheTime) {
    const std::string output = compile("void f() { }", {"-z", "-c24", "-a32", "-vX1", "-y"});
    const auto dumps = [](const std::string& name) {
        std::string pattern;
        for (const char* stage : {"Hi", "Mid", "Lo"})
            pattern += text::format("%s-level TAC:\n%s\n\\{\n[^}]*}\n\n", stage, name);
        return pattern;
    };
    EXPECT_THAT(output, MatchesRegex("0 f\n\\{\n[^}]*}\n\n" + dumps("f") + dumps(".init") +
                                     "Disassemblying t.obj...\nFirmware version.......X1\n.*Data bits\\.+32\n"
                                     "FUNCTIONS:\n@000000:@00000000:0    f\nINIT:\n\nCODE:\n\\?F:f\n"
                                     "    @000000    RET +\nelapsed: [0-9]+ msec\n"));
}

TEST_F(CommandLine, TheDumpsEndWithTheStageThatFails) {
    const std::string output = compile("void f() { char* p; p = \"x\"; }", {"-y"});
    EXPECT_THAT(output, HasSubstr("Mid-level TAC:"));
    EXPECT_THAT(output, Not(HasSubstr("Lo-level TAC:")));
}
