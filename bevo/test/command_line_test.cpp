#include "interfaces/mofa.h"
#include "system/process.h"
#include "system/properties.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"

#include <gtest/gtest.h>

namespace {

class CommandLine : public testing::Test {
protected:
    process::Result run(std::vector<std::string> arguments) {
        arguments.insert(arguments.begin(), programPath("bevo"));
        return process::run(arguments, folder_ / "");
    }
    Ref<IMofaFile> object(const std::string& name) {
        const auto file = com::create<IMofaFile>(u"mofa.mofafile");
        com::check(file->Load(Bstr(folder_ / name)));
        return file;
    }

    TemporaryFolder folder_;
};

}

TEST_F(CommandLine, UsageWithoutInput) {
    const process::Result result = run({"-y"});
    EXPECT_EQ(result.exitCode, -2);
    EXPECT_TRUE(result.output.starts_with("Kavor Basic Compiler v5.04.50 (x86)\nUsage: bevo <input>")) << result.output;
    EXPECT_EQ(std::count(result.output.begin(), result.output.end(), '\n'), 15);
}

TEST_F(CommandLine, ListingAndLines) {
    files::replace(folder_ / "f.kbs", "Dim x As Short\nSub Main()\n  For x = 1 To 3\n  Next\nEnd Sub\n");
    const process::Result result = run({"f.kbs", "-of.obj", "-y"});
    EXPECT_EQ(result.exitCode, 0);
    std::string listing;
    for (const std::string& line : text::split(result.output, '\n'))
        listing += std::string(line.substr(0, line.find_last_not_of(' ') + 1)) + "\n";
    EXPECT_EQ(listing, R"(Disassemblying f.obj...
Firmware version.......DV170-1.10
Platform alloc size....0
Global alloc size......0
Local alloc size.......0
Code bits..............16
Data bits..............16
?F:Main
    @0000    LOA8I      imm 1 (0x01)
    @0002    STO16      @0000 x
!for@Main
    @0005    LOA16      @0000 x
    @0008    LOB8I      imm 3 (0x03)
    @000a    CMP
    @000b    JG         @0000 ?F:Main
    @000e    LOA16      @0000 x
    @0011    LOB8I      imm 1 (0x01)
    @0013    ADD
    @0014    STO16      @0000 x
    @0017    JMP        @0005 !for@Main
!false_jmp@Main
    @001a    RET

)");

    const Ref<IMofaFile> file = object("f.obj");
    std::string lines;
    for (LONG index = 0; index < com::get(*file, &IMofaFile::get_LineInfoCount); ++index) {
        const Ref<IMofaLineInfo> line = com::get(*file, &IMofaFile::get_LineInfo, index);
        lines += text::format("(%d,%d)", com::get(*line, &IMofaLineInfo::get_Line),
                              com::get(*line, &IMofaLineInfo::get_Address));
    }
    EXPECT_EQ(lines, "(3,0)(4,14)(5,26)");
}

TEST_F(CommandLine, OptionsReachTheObjectFile) {
    files::makeFolders(folder_ / "dir");
    files::replace(folder_ / "dir/a.kbs", "#if DEBUG = 2\n#define __cfgstr \"ports=4\"\n#endif");
    files::replace(folder_ / "dir/page.html", "<b>hello</b>");
    const auto describe = [&](const std::string& name) {
        const Ref<IMofaFile> file = object(name);
        const std::string source = com::get(*file, &IMofaFile::get_SrcFilePath);
        EXPECT_TRUE(source.starts_with(folder_ / "dir/")) << source;
        std::string page;
        if (com::get(*file, &IMofaFile::get_ResourceFileCount))
            page = com::get(*com::get(*file, &IMofaFile::get_ResourceFile, 0).as<IMofaLinkedFile>(),
                            &IMofaLinkedFile::GetFileName);
        return text::format("%d %s %s %s", com::get(*file, &IMofaFile::get_Flags),
                            com::get(*file, &IMofaFile::get_FirmwareVer), com::get(*file, &IMofaFile::get_ConfigString),
                            page);
    };
    struct Case {
        std::vector<std::string> arguments;
        std::string file, description;
    };
    for (const Case& each : std::vector<Case>{
             {{"dir/a.kbs"}, "a.obj", "0 DV170-1.10  "},
             {{"dir/a.kbs", "-c", "24", "-a32", "-z", "-vX-2"}, "a.obj", "15 X-2  "},
             {{"dir/a.kbs", "-c32", "-a24", "-z", "-dDEBUG=2", "-oA.obj"}, "a.obj", "1 DV170-1.10 ports=4 "},
             {{"./dir/page.html", "-h", "-obelow.obj"}, "below.obj", "0 DV170-1.10  dir/page.html"},
             {{folder_ / "dir/page.html", "-h"}, "page.obj", "0 DV170-1.10  page.html"},
         }) {
        EXPECT_EQ(run(each.arguments).output, "");
        EXPECT_EQ(describe(each.file), each.description) << each.arguments.back();
    }
}

TEST_F(CommandLine, FailuresAreToldAndLeaveNoObject) {
    files::replace(folder_ / "empty.kbs", "");
    files::makeFolders(folder_ / "taken");
    for (const std::vector<std::string>& arguments : std::vector<std::vector<std::string>>{
             {"empty.kbs", "-onone/x.obj"}, {"empty.kbs", "-otaken"}, {"empty.kbs", "-o"}, {"none.kbs"}, {"taken"}}) {
        const process::Result result = run(arguments);
        EXPECT_EQ(result.exitCode, -1) << arguments.back();
        EXPECT_GT(result.output.size(), 10u) << arguments.back();
    }
    EXPECT_EQ(files::list(folder_ / ""), (std::vector<std::string>{"empty.kbs", "taken/"}));
    EXPECT_EQ(run({"none.kbs"}).output, "none.kbs(0): error C1024: unable to find include file 'none.kbs'\n");
    EXPECT_EQ(run({"empty.kbs"}).exitCode, 0);
}

TEST_F(CommandLine, ASourceIsNeverTheOutput) {
    files::replace(folder_ / "a.kbs", "Dim x As Byte\n");
    const process::Result result = run({"a.kbs", "-oA.kbs"});
    EXPECT_EQ(result.exitCode, -1);
    EXPECT_EQ(result.output, "A.kbs: error F0183: Cannot create a file when that file already exists.\n");
    files::replace(folder_ / "b.kbs", "Include \"a.kbs\"\n");
    EXPECT_EQ(run({"b.kbs", "-oa.kbs"}).exitCode, -1);
    EXPECT_EQ(files::readText(folder_ / "a.kbs"), "Dim x As Byte\n");
}
