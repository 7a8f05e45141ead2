#include "interfaces/mofa.h"
#include "system/bytes.h"
#include "system/files.h"
#include "system/process.h"
#include "system/text.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// Links objects that the BASIC compiler has made of one-line programs.
class Linking : public testing::Test {
protected:
    void compile(const std::string& source, const std::string& object, const std::vector<std::string>& options = {}) {
        files::replace(folder / "p.kph", platformHeader);
        files::replace(folder / (object + ".kbs"), source);
        std::vector<std::string> command{programPath("bevo"), object + ".kbs", "-o" + object, "-v1.0", "-pp.kph"};
        command.insert(command.end(), options.begin(), options.end());
        const process::Result result = process::run(command, folder / "");
        ASSERT_EQ(result.exitCode, 0) << result.output;
    }
    std::string link(std::vector<std::string> arguments) {
        arguments.insert(arguments.begin(), programPath("bindo"));
        process::Result result = process::run(arguments, folder / "");
        return std::to_string(result.exitCode) + "\n" + result.output;
    }
    uint64_t size(const char* name) { return files::size(folder / name); }

    const TemporaryFolder folder;
    std::string platformHeader = "Event(1) start()\n";
};

TEST_F(Linking, ChecksTheDevicesSizes) {
    compile("Dim b As Word\nSub Main()\nb = 1\nEnd Sub\n", "a.obj");
    const std::string report = link({"a.obj", "-m", "-v"});
    ASSERT_EQ(report, text::format("0\nApplication file size: %d bytes\n"
                                   "Required variable memory (RAM) size: 2 bytes\n"
                                   "Stack size: 0 bytes\nTDL count: 0\n",
                                   size("output.kpc")));
    const std::string image = std::to_string(size("output.kpc"));
    files::remove(folder / "output.kpc");
    files::remove(folder / "output.pdb");
    EXPECT_EQ(link({"a.obj", "-r1"}), "-4\nYour project requires more variable memory (RAM) than available on "
                                      "currently selected target (required: 2 bytes, available: 1 bytes)\n");
    EXPECT_EQ(link({"a.obj", "-a8"}), "-5\nCompiled binary file is too large to fit on currently selected target "
                                      "(required: " +
                                          image + " bytes, available: 8 bytes)\n");
    EXPECT_TRUE(files::exists(folder / "output.kpc"));
    EXPECT_FALSE(files::exists(folder / "output.pdb"));
    EXPECT_EQ(link({"a.obj", "-r2", "-a" + image}), "0\n");
    EXPECT_EQ(link({"a.obj", "-r0", "-ax"}), "0\n");
}

TEST_F(Linking, TellsWhatCopiesOfWaitingProceduresTakeUp) {
    platformHeader += "Syscall(1) !doevents()\nSyscall(2) !gotohtml(place As Word)\n"
                      "Syscall(3) !finalgotohtml(place As Word)\n";
    compile("Public Dim b As Word\nPublic Sub put()\nb = 1\nDoEvents\nEnd Sub\nPublic Sub more()\nput()\nEnd Sub\n",
            "shared.obj");
    for (const char* page : {"1.obj", "2.obj", "3.obj"})
        compile("<? Declare Sub more()\nmore() ?>", page, {"-h"});
    const std::vector<uint8_t> bytes = files::read(folder / "shared.obj");
    ByteReader object(bytes);
    object.skip(sizeof(MOFA_HEADER));
    const DWORD codeSize = object.read<MOFA_SECTION_DESCRIPTOR>().m_dwSize;
    const std::string copies = text::format("\n%d bytes of that are copies of procedures that wait: ", 2 * codeSize);
    EXPECT_THAT(link({"shared.obj", "1.obj", "2.obj", "3.obj", "-a8"}), HasSubstr(copies));
    EXPECT_THAT(link({"shared.obj", "1.obj", "-a8"}), Not(HasSubstr("copies")));
}

// The device keeps a mailbox for the debugger behind them.
TEST_F(Linking, CountsWhatADebugImageNeedsBesidesItsVariables) {
    compile("Dim b As Word\nSub Main()\nb = 1\nEnd Sub\n", "a.obj");
    EXPECT_EQ(link({"a.obj", "-d", "-r259"}), "0\n");
    EXPECT_EQ(link({"a.obj", "-d", "-r258"}),
              "-4\nYour project requires more variable memory (RAM) than available on "
              "currently selected target (required: 259 bytes, available: 258 bytes)\n");
}

TEST_F(Linking, RefusesVariablesOutOfReachOfShortAddresses) {
    platformHeader += "Syscall(1) !initobj(ByRef item, ByRef layout)\n";
    compile("Dim a(20000) As Word\nDim b(20000) As Word\nSub Main()\nEnd Sub\n", "a.obj");
    for (const char* ram : {"-r0", "-r100000"})
        EXPECT_EQ(link({"a.obj", ram}), "-4\nYour project requires more variable memory (RAM) than available on "
                                        "currently selected target (required: 80008 bytes, available: 65536 bytes)\n");
}

TEST_F(Linking, FindsTheLibrariesThatObjectsAskFor) {
    compile("Sub More()\nEnd Sub\n", "more.obj");
    compile("Library \"extra.tdl\"\nLibrary \"more.obj\"\nSub Main()\nEnd Sub\n", "a.obj");
    files::makeFolders(folder / "first");
    files::makeFolders(folder / "second");
    EXPECT_EQ(link({"a.obj", "-lfirst", "-lsecond"}), "-3\nUnable to find library 'extra.tdl'\n");
    files::replace(folder / "second/extra.tdl", "library");
    EXPECT_EQ(link({"a.obj", "-lfirst", "-lsecond", "-v"}), "0\nTDL count: 2\n");
}

TEST_F(Linking, SaysWhatIsWrong) {
    files::replace(folder / "page.txt", "text");
    EXPECT_EQ(link({"-bpage.txt", "-oa.kpc", "-pa.pdb"}), "0\n");
    EXPECT_GT(size("a.kpc"), 0u);
    EXPECT_EQ(link({"none.obj"}), "-3\nLinker error: unable to open file 'none.obj'\n");
    EXPECT_EQ(link({"-bnone.txt"}), "-3\nLinker error: unable to open file 'none.txt'\n");
    EXPECT_THAT(link({"page.txt"}), StartsWith("-3\nLinker error: "));
    EXPECT_THAT(link({"-bpage.txt", "-onone/a.kpc"}), StartsWith("-3\nLinker error: "));
    EXPECT_THAT(link({"-d"}), StartsWith("-2\nKavor Linker v5.04.50 (x86)\n"));
}

TEST_F(Linking, NoOutputTakesThePlaceOfAnotherFile) {
    compile("Sub Main()\nEnd Sub\n", "a.obj");
    files::replace(folder / "page.txt", "text");
    EXPECT_EQ(link({"a.obj", "-pa.obj"}),
              "-3\nLinker error: unable to write 'a.obj': it is one of the files to link\n");
    EXPECT_THAT(link({"a.obj", "-bpage.txt", "-o./page.txt"}), StartsWith("-3\nLinker error: unable to write"));
    EXPECT_EQ(link({"a.obj", "-ox", "-p./x"}),
              "-3\nLinker error: unable to write 'x': it is the program database too\n");
    EXPECT_EQ(files::readText(folder / "page.txt"), "text");
    EXPECT_EQ(link({"a.obj"}), "0\n");
}
