#include "testing/files/locations.h"
#include "testing/projects/workshop.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <thread>

using testing::HasSubstr;
using testing::StartsWith;

namespace {

// Tools that print each argument as <argument>.
void useEchoingTools(const Workshop& workshop) {
    for (const char* name : {"bevo", "cevo", "bindo"})
        workshop.tool(name, "line=; for a; do line=\"$line <$a>\"; done; echo \"${0##*/}:$line\"");
}

}

TEST(Forj, TellsTheToolsWhatToDo) {
    Workshop workshop;
    useEchoingTools(workshop);
    workshop.write("demo/main.kbs", "");
    workshop.write("demo/logo.bmp", "");
    workshop.write("demo/demo.kpr", "[project]\nplatform=P1\nname=My Demo\nsrc_lib_ver=1.2\n"
                                    "output=bin/$(Platform)-$(Configuration).kpc\ndebug=ON\n"
                                    "defines=/dNAME=\\\"a\\\" /dX=1\n"
                                    "[file1]\npath=main.kbs\ntype=Basic\n"
                                    "[file2]\npath=logo.bmp\ntype=graphics\n"
                                    "[file4]\npath=more.kbs\ntype=basic\n");
    const std::string ofItsOwn =
        "is left out: each file needs a section [file1], [file2] ... of its own, with its type\n";
    EXPECT_EQ(workshop.build(),
              "0\n/w/demo/demo.kpr(0): warning: 'more.kbs' " + ofItsOwn +
                  "Compiling main.kbs...\n"
                  "bevo: </w/demo/main.kbs> <-otmp/main.kbs.obj> <-v1.0> <-c24> <-a32> <-b/w/bin> <-ttmp> "
                  "<-i/w/plat/P1/inc> <-i/w/plat/src/1.2> <-i/w/demo> <-p/w/plat/P1/p.kph> "
                  "<-dSRC_LIB_VER=66048> <-z> <-dDEBUG=1> </dPLAT=1> </dNAME=\"a\"> </dX=1>\n"
                  "Linking...\n"
                  "bindo: <-obin/P1-Debug.kpc> <-ptmp/database.pdb> <-l/w/plat/P1/lib> <-l/w/plat//lib> "
                  "<-r49152> <-a1048576> <-t1.0> <-nMy Demo> <-d> <tmp/main.kbs.obj> "
                  "<-b/w/demo/logo.bmp>\n");
}

TEST(Forj, ChoosesCompilerAndSwitchesByItemAndOption) {
    Workshop workshop;
    useEchoingTools(workshop);
    workshop.project("", {"path=a.html\ntype=HTML\n", "path=b.html\ntype=htmlc\n", "path=c.kc\ntype=c\n",
                          "path=d.kh\ntype=cheader\n"});
    const std::string output = workshop.build({"-j1", "-m", "-v", "-w", "-l2.0"});
    EXPECT_THAT(output, HasSubstr("\nbevo: </w/demo/a.html> "));
    EXPECT_THAT(output, HasSubstr("\ncevo: </w/demo/b.html> "));
    EXPECT_THAT(output, HasSubstr("\ncevo: </w/demo/c.kc> "));
    EXPECT_THAT(output, HasSubstr("<-p/w/plat/P1/p.kph> <-dSRC_LIB_VER=131072> <-w> </dPLAT=1> <-h>\n"));
    EXPECT_THAT(output, HasSubstr("<-p/w/plat/P1/p.kph> <-dSRC_LIB_VER=131072> <-w> </dPLAT=1>\n"));
    // Without a project name no other argument may be taken for it.
    EXPECT_THAT(output, HasSubstr("<-t1.0> <-m> <-v> <tmp/a.html.obj> <tmp/b.html.obj> <tmp/c.kc.obj>\n"));
}

TEST(Forj, SaysWhatKeepsAProjectFromBeingBuilt) {
    struct {
        const char *settings, *item, *expected;
    } cases[] = {
        {"", "path=a.txt\ntype=text\n", "-1\nUnable to open '/w/demo/a.txt'\n"},
        {"", "path=a.kbs\n",
         "-3\n/w/demo/demo.kpr(0): warning: 'a.kbs' is left out: each file needs a section [file1], [file2] ... of its "
         "own, with its type\nCannot build empty project\n"},
        {"", "path=a.kh\ntype=cheader\n", "-3\nCannot build empty project\n"},
        {"", "path=a.kbs\ntype=basic\ncondition=NO\n",
         "-3\nExcluding a.kbs (condition 'NO' is 'false')...\nCannot build empty project\n"},
        {"", "type=basic\n", "-3\ninvalid item in section [file1]\n"},
        {"[project]\nplatform=None\n", "path=a.kbs\ntype=basic\n",
         "-1\n/w/demo/demo.kpr referes to invalid platform None\n"},
        {"[project]\nplatform=../plat/P1\n", "path=a.kbs\ntype=basic\n",
         "-1\n/w/demo/demo.kpr referes to invalid platform ../plat/P1\n"},
        {"[project]\nplatform=P1\noutput=A.kbs\n", "path=a.kbs\ntype=basic\n",
         "-5\nunable to write 'A.kbs': it belongs to the project\n"},
        {"[project]\nplatform=P2\n", "path=a.kbs\ntype=basic\n",
         "-2\n/w/demo/demo.kpr referes to invalid platform P2\n"},
    };
    Workshop workshop;
    workshop.write("plat/P2/p.kp", "[platform]\nversion=1.0\nram=\nrom=1M\n");
    workshop.write("plat/P2/p.kph", "");
    for (const auto& wrong : cases) {
        workshop.write("demo/demo.kpr", std::string(*wrong.settings ? wrong.settings : "[project]\nplatform=P1\n") +
                                            "[file1]\n" + wrong.item);
        EXPECT_EQ(workshop.build(), wrong.expected);
    }
    workshop.write("demo/demo.kpr", "[project]\nplatform=P1\noutput=x/a.kpc\n[file1]\npath=a.kbs\ntype=basic\n");
    workshop.write("demo/x", "");
    EXPECT_THAT(workshop.build(), StartsWith("0\nunable to create folder 'x': The system cannot find the path"));
    EXPECT_EQ(workshop.build({"-j0"}), "-2\ninvalid job count: 0\n");
    EXPECT_EQ(workshop.run({programPath("forj"), "none.kpr"}), "-3\nunable to open file '/w/demo/none.kpr'\n");
    EXPECT_THAT(workshop.run({programPath("forj"), "-b/w/bin"}), StartsWith("-2\nKavor Make Utility v5.04.50 (x86)\n"));
}

TEST(Forj, FindsTheToolsBesideItAlsoThroughALink) {
    Workshop workshop;
    workshop.project("", {"path=a.kbs\ntype=basic\n"});
    workshop.write("demo/a.kbs", "");
    std::filesystem::create_symlink(programPath("forj"), workshop.path("forj"));
    EXPECT_EQ(workshop.run({workshop.path("forj"), "demo.kpr", "-p" + workshop.path("plat")}),
              "0\nCompiling a.kbs...\nLinking...\n");
}

TEST(Forj, StopsAfterAFailure) {
    struct {
        const char *compiler, *linker, *expected;
    } cases[] = {
        {"echo 'a.kbs(1): error 100%s'; exit 253", "",
         "-4\nCompiling a.kbs...\na.kbs(1): error 100%s\nCompilation failed.\n"},
        {"exit 3", "",
         "-4\nCompiling a.kbs...\n(0): error: process terminated abnormally (0x3): \"/w/bin/bevo\" \"/w/demo/a.kbs\""},
        {"kill -SEGV $$", "", "-4\nCompiling a.kbs...\n(0): error: process terminated abnormally (0x10b): "},
        {"rm -f $0.x", "exit 252", "-5\nCompiling a.kbs...\nCompiling b.kbs...\nLinking...\n"},
        {"rm -f $0.x", "exit 1",
         "-5\nCompiling a.kbs...\nCompiling b.kbs...\nLinking...\n"
         "LINK: error: process terminated abnormally (0x1): \"/w/bin/bindo\" "},
    };
    Workshop workshop;
    workshop.project("", {"path=a.kbs\ntype=basic\n", "path=b.kbs\ntype=basic\n"});
    workshop.write("demo/output.kpc", "old");
    for (const auto& wrong : cases) {
        workshop.tool("bevo", wrong.compiler);
        workshop.tool("bindo", wrong.linker);
        EXPECT_THAT(workshop.build({"-j1"}), StartsWith(wrong.expected));
        EXPECT_EQ(files::readText(workshop.path("demo/output.kpc")), "old");
    }
    files::remove(workshop.path("bin/bevo"));
    EXPECT_THAT(workshop.build({"-j1"}),
                StartsWith("-4\nCompiling a.kbs...\n"
                           "unable to start '/w/bin/bevo': The system cannot find the file specified.\n"));
}

TEST(Forj, BuildsWhatItsConditionsInclude) {
    Workshop workshop;
    workshop.tool("bevo", "echo $1 >>log\ncase $1 in -xyes) exit 1;; -xno) exit 0;; -x*) exit 255;; esac");
    auto item = [](const char* name, const char* condition) {
        return text::format("path=%s.kbs\ntype=basic\ncondition=%s\n", name, condition);
    };
    workshop.project("", {item("a", "no"), item("b", "yes"), item("c", "no"), item("d", "yes")});
    EXPECT_EQ(workshop.build({"-j1"}), "0\nExcluding a.kbs (condition 'no' is 'false')...\nCompiling b.kbs...\n"
                                       "Excluding c.kbs (condition 'no' is 'false')...\nCompiling d.kbs...\n"
                                       "Linking...\n");
    std::string calls = files::readText(workshop.path("demo/log"));
    EXPECT_EQ(calls.find("-xyes"), calls.rfind("-xyes"));

    workshop.project("", {item("a", "yes"), item("b", "?")});
    EXPECT_THAT(workshop.build({"-v"}), HasSubstr("b.kbs(0): error C1000: invalid condition: ?\nCommand line: "));
}

// The job that was added last starts first; a compiler's line stays in one piece while others write.
TEST(Forj, RunsJobsSideBySide) {
    Workshop workshop;
    workshop.tool("bevo", "printf 'begin '; sleep 0.1; printf end; sleep 0.1; echo .; printf 'no line end'");
    workshop.project("", {"path=a.kbs\ntype=basic\n", "path=b.kbs\ntype=basic\n", "path=c.kbs\ntype=basic\n"});
    const std::string said = "begin end.\nno line end";
    EXPECT_EQ(workshop.build({"-j1"}), "0\nCompiling a.kbs...\n" + said + "Compiling c.kbs...\n" + said +
                                           "Compiling b.kbs...\n" + said + "Linking...\n");
    const std::string output = workshop.build({"-j3"});
    EXPECT_THAT(output, StartsWith("0\nCompiling a.kbs...\nCompiling b.kbs...\nCompiling c.kbs...\nbegin end.\n"));
    EXPECT_THAT(output, HasSubstr("Linking...\n"));
}

TEST(Forj, LeavesNothingRunningWhenItIsStopped) {
    for (const char* signal : {"TERM", "INT", "KILL"}) {
        SCOPED_TRACE(signal);
        Workshop workshop;
        workshop.project("", {"path=a.kbs\ntype=basic\n"});
        // The compiler's parent works for the process that was started as forj: the fourth word of its status.
        workshop.tool("bevo", text::format("sleep 1000 & printf $! >pid\n"
                                           "kill -s %s $(cut -d ' ' -f 4 /proc/$PPID/stat); wait",
                                           signal));
        workshop.build();
        const std::string sleeper = files::readText(workshop.path("demo/pid"));
        for (int tries = 0; tries < 1000 && isRunning(sleeper); ++tries)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        EXPECT_FALSE(isRunning(sleeper));
    }
}
