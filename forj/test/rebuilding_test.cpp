#include "testing/projects/workshop.h"

#include "interfaces/mofa.h"
#include "testing/files/full_disk.h"

#include <gtest/gtest.h>

#include <fstream>
#include <functional>

namespace {

void setDate(const std::string& file, int days) {
    const auto now = std::filesystem::file_time_type::clock::now();
    std::filesystem::last_write_time(file, now + std::chrono::hours(24 * days));
}

// As a power failure leaves it.
void damage(const std::string& file, size_t place) {
    const auto date = std::filesystem::last_write_time(file);
    std::fstream data(file, std::ios::in | std::ios::out);
    const int byte = data.seekg(std::streamoff(place)).get();
    data.seekp(std::streamoff(place)).put(char(~byte));
    data.close();
    std::filesystem::last_write_time(file, date);
}

}

TEST(Rebuilding, MakesWhatAChangeConcernsAndNothingElse) {
    Workshop workshop;
    workshop.useRealTools();
    const std::string platform = "[platform]\nversion=1.0\nram=48K\nrom=1M\n";
    const std::vector<std::string> items{
        "path=a.kbs\ntype=basic\n",
        "path=sub\\b.kbs\ntype=basic\n",
        "path=notes.txt\ntype=text\n",
        "path=logo.bmp\ntype=graphics\n",
    };
    auto touch = [&](const char* name) {
        return [&workshop, name] { workshop.write(name, files::readText(workshop.path(name))); };
    };
    // As file managers, archives and version control leave it.
    auto older = [&](const char* name) { return [&workshop, name] { setDate(workshop.path(name), -1); }; };
    // As `mv` and `cp -p` leave it.
    auto another = [&](const char* name) {
        return [&workshop, name] {
            const std::string file = workshop.path(name), other = workshop.path("other");
            files::replace(other, files::readText(file) + "\n");
            std::filesystem::last_write_time(other, std::filesystem::last_write_time(file));
            std::filesystem::rename(other, file);
        };
    };
    // As a backup brings it back.
    auto ofAnEarlierLink = [&](const char* name) {
        return [&workshop, name] {
            const std::string earlier = files::readText(workshop.path(name));
            workshop.build({"-r"});
            workshop.write(name, earlier);
        };
    };
    auto sign = [&](const char* name) { files::append(workshop.path(name), "my signature"); };
    auto remove = [&](const char* name) { return [&workshop, name] { files::remove(workshop.path(name)); }; };
    auto project = [&](std::string settings, std::vector<std::string> items) {
        return [&workshop, settings, items] { workshop.project(settings, items); };
    };
    workshop.write("plat/P1/p.kp", platform);
    workshop.write("plat/P1/p.kph", "Event(1) start()\n");
    workshop.write("demo/k.kbh", "Const k = 3\n");
    workshop.write("plat/P1/lib/more.tdl", "library");
    workshop.write("plat/P1/inc/board.kbh", "Const inputs = 4\n");
    workshop.write("demo/ring/ring.kbh", "include \"parts/size.kbh\"\n");
    workshop.write("demo/ring/parts/size.kbh", "Const size = 4\n");
    workshop.write("demo/a.kbs", "include \"k.kbh\"\ninclude \"board.kbh\"\ninclude \"ring/ring.kbh\"\n"
                                 "Library \"more.tdl\"\nDim i As Byte\nSub Main()\ni = k\nEnd Sub\n");
    workshop.write("demo/sub/b.kbs", "Sub Other()\nEnd Sub\n");
    workshop.write("demo/notes.txt", "notes");
    workshop.write("demo/logo.bmp", "picture");
    workshop.project("", items);

    const std::string all = "0\nCompiling a.kbs...\nCompiling b.kbs...\nLinking...\n";
    const std::string first = "0\nCompiling a.kbs...\nSkipping b.kbs...\nLinking...\n";
    const std::string onlyLink = "0\nSkipping a.kbs...\nSkipping b.kbs...\nLinking...\n";
    const std::string nothing = "0\nSkipping a.kbs...\nSkipping b.kbs...\nNo relevant changes found.\n";
    struct {
        const char* name;
        std::function<void()> make;
        std::string expected;
    } changes[] = {
        {"first build", [] {}, all},
        {"source", touch("demo/a.kbs"), first},
        {"header", touch("demo/k.kbh"), first},
        {"header of the platform", touch("plat/P1/inc/board.kbh"), first},
        {"header that hides it", [&] { workshop.write("demo/board.kbh", "Const inputs = 5\n"); }, first},
        {"header that hides one in a header's sub-folder",
         [&] { workshop.write("demo/parts/size.kbh", "Const size = 5\n"); }, first},
        {"header beside another source", [&] { workshop.write("demo/sub/board.kbh", ""); }, nothing},
        {"platform header", touch("plat/P1/p.kph"), all},
        {"platform description", touch("plat/P1/p.kp"), nothing},
        {"picture", touch("demo/logo.bmp"), onlyLink},
        {"library", touch("plat/P1/lib/more.tdl"), onlyLink},
        {"database", remove("demo/tmp/database.pdb"), onlyLink},
        {"image", [&] { workshop.write("demo/output.kpc", "garbage"); }, onlyLink},
        {"object", remove("demo/tmp/a.kbs.obj"), first},
        {"platform version", [&] { workshop.write("plat/P1/p.kp", "[platform]\nversion=1.1\nram=48K\nrom=1M\n"); },
         all},
        {"project name", project("name=New", items), nothing},
        {"older source", older("demo/a.kbs"), first},
        {"older header", older("demo/k.kbh"), first},
        {"older picture", older("demo/logo.bmp"), onlyLink},
        {"older library", older("plat/P1/lib/more.tdl"), onlyLink},
        {"older image", older("demo/output.kpc"), nothing},
        {"signed image", [&] { sign("demo/output.kpc"); }, nothing},
        {"newer database", touch("demo/tmp/database.pdb"), nothing},
        {"older object", older("demo/tmp/a.kbs.obj"), first},
        {"older header that hides one",
         [&] {
             workshop.write("old.kbh", "Const size = 6\n");
             setDate(workshop.path("old.kbh"), -1);
             std::filesystem::rename(workshop.path("old.kbh"), workshop.path("demo/size.kbh"));
         },
         first},
        {"source from the future", [&] { setDate(workshop.path("demo/a.kbs"), 1); }, first},
        {"picture from the future", [&] { setDate(workshop.path("demo/logo.bmp"), 1); }, onlyLink},
        {"other source of the same date", another("demo/a.kbs"), first},
        {"other header of the same date", another("demo/k.kbh"), first},
        {"other picture of the same date", another("demo/logo.bmp"), onlyLink},
        {"other library of the same date", another("plat/P1/lib/more.tdl"), onlyLink},
        {"other permissions",
         [&] {
             for (const char* name : {"demo/a.kbs", "demo/k.kbh", "demo/logo.bmp", "plat/P1/lib/more.tdl"})
                 std::filesystem::permissions(workshop.path(name), std::filesystem::perms::owner_all);
         },
         nothing},
        {"earlier image", ofAnEarlierLink("demo/output.kpc"), onlyLink},
        {"earlier database", ofAnEarlierLink("demo/tmp/database.pdb"), onlyLink},
        {"damaged image", [&] { damage(workshop.path("demo/output.kpc"), 200); }, onlyLink},
        {"cut image",
         [&] {
             const auto date = std::filesystem::last_write_time(workshop.path("demo/output.kpc"));
             std::filesystem::resize_file(workshop.path("demo/output.kpc"), 0);
             std::filesystem::last_write_time(workshop.path("demo/output.kpc"), date);
         },
         onlyLink},
        {"damaged database", [&] { damage(workshop.path("demo/tmp/database.pdb"), 200); }, onlyLink},
        {"damaged object",
         [&] {
             damage(workshop.path("demo/tmp/a.kbs.obj"), offsetof(MOFA_HEADER, m_wCheckSum));
             files::remove(workshop.path("demo/output.kpc"));
         },
         "0\nSkipping a.kbs...\nSkipping b.kbs...\nCompiling a.kbs...\nLinking...\n"},
        {"define", project("defines=-dX=1", items), all},
        {"debug mode", project("debug=on", items), all},
        {"removed resource", project("debug=on", {items[0], items[1], items[3]}), onlyLink},
        {"removed source", project("debug=on", {items[0], items[3]}), "0\nSkipping a.kbs...\nLinking...\n"},
    };
    for (const auto& change : changes) {
        SCOPED_TRACE(change.name);
        change.make();
        EXPECT_EQ(workshop.build({"-q"})[0], change.expected == nothing ? '0' : '1'); // and nothing is made
        EXPECT_EQ(workshop.build({"-j4"}), change.expected);
        EXPECT_TRUE(workshop.build({"-j4", "-w"}).ends_with("No relevant changes found.\n"));
    }
}

TEST(Rebuilding, HeadersCanBeNamedByThePlatformAndTheProject) {
    Workshop workshop;
    workshop.useRealTools();
    files::makeFolders(workshop.path("home"));
    std::filesystem::create_directory_symlink("home", workshop.path("demo")); // the compilers name the folder behind it
    workshop.write("plat/P1/p.kp", "[platform]\nversion=1.0\nram=48K\nrom=1M\ndefines=-pkit/board.kbh\n");
    workshop.write("demo/boards/kit/board.kbh", "#define LAMPS 4\n");
    workshop.write("demo/types.kh", "typedef unsigned char U8;\n");
    workshop.write("demo/a.kbs", "#ifndef LAMPS\n#error LAMPS\n#endif\nSub Main()\nEnd Sub\n");
    workshop.write("demo/b.kc", "U8 lamps[LAMPS];\n");
    workshop.write("demo/c.kbs", "#error c");
    workshop.project(
        "defines=/dX -f types.kh /imore \"-iBoards/\"\n",
        {"path=a.kbs\ntype=basic\n", "path=b.kc\ntype=c\n", "path=c.kbs\ntype=basic\ncondition=LAMPS = 5\n"});
    const std::string excluded = "Excluding c.kbs (condition 'LAMPS = 5' is 'false')...\n";
    const std::string all = "0\nCompiling a.kbs...\nCompiling b.kc...\n" + excluded + "Linking...\n";
    EXPECT_EQ(workshop.build({"-j2"}), all);
    EXPECT_TRUE(workshop.build().ends_with("No relevant changes found.\n"));
    workshop.write("demo/boards/kit/board.kbh", "#define LAMPS 3\n");
    EXPECT_EQ(workshop.build({"-j2"}), all);
    workshop.write("demo/types.kh", "typedef unsigned short U8;\n");
    EXPECT_EQ(workshop.build(), "0\nSkipping a.kbs...\nCompiling b.kc...\n" + excluded + "Linking...\n");
    workshop.write("demo/more/kit/board.kbh", "#define LAMPS 2\n"); // is found first
    EXPECT_EQ(workshop.build({"-j2"}), all);
}

// The compiler has read the old text.
TEST(Rebuilding, AFileThatIsSavedDuringABuildIsTakenByTheNext) {
    Workshop workshop;
    workshop.useRealTools();
    workshop.write("demo/h.kbh", "Const k = 3\n");
    workshop.write("demo/logo.bmp", "old");
    workshop.write("demo/a.kbs", "Include \"h.kbh\"\nSub Main()\nEnd Sub\n");
    workshop.project("", {"path=a.kbs\ntype=basic\n", "path=logo.bmp\ntype=graphics\n"});
    for (const char* saved : {"h.kbh", "a.kbs", "logo.bmp"}) {
        SCOPED_TRACE(saved);
        const std::string nextText = files::readText(workshop.path(std::string("demo/") + saved)) + "\n";
        workshop.write("next", nextText);
        for (const char* program : {"bevo", "bindo"})
            workshop.tool(program, text::format("%s \"$@\" && cp %s %s", quotedProgram(program), workshop.path("next"),
                                                workshop.path(std::string("demo/") + saved)));
        workshop.useScripts();
        EXPECT_TRUE(workshop.build({"-r"}).starts_with("0"));
        workshop.useRealTools();
        EXPECT_EQ(workshop.build({"-q"})[0], '1');
        EXPECT_TRUE(workshop.build().ends_with("Linking...\n"));
        EXPECT_TRUE(workshop.build().ends_with("No relevant changes found.\n"));
    }
}

// What an update mends in a compiler, or in a library that it loads, reaches the programs that were built before.
TEST(Rebuilding, OtherToolsMakeAllAnew) {
    const Workshop workshop;
    workshop.write("demo/a.kbs", "Sub Main()\nEnd Sub\n");
    workshop.write("demo/b.kc", "void f() {}\n");
    workshop.project("", {"path=a.kbs\ntype=basic\n", "path=b.kc\ntype=c\n"});

    std::set<std::string> tools{"bevo", "cevo", "bindo"};
    for (const std::string& tool : tools)
        workshop.tool(tool, "LD_DEBUG=files " + quotedProgram(tool) + " \"$@\"");
    const std::string log = workshop.build(), mark = "calling init: " + binFolder() + "/";
    for (size_t at = 0; (at = log.find(mark, at)) != log.npos;) {
        at += mark.size();
        tools.insert(log.substr(at, log.find('\n', at) - at));
    }
    EXPECT_GT(tools.size(), 5u);

    const auto copy = [&](const std::string& name) {
        std::filesystem::copy(programPath(name), workshop.path("bin/" + name),
                              std::filesystem::copy_options::overwrite_existing);
    };
    std::ranges::for_each(tools, copy);
    copy("classes.txt");
    const std::string all = "0\nCompiling a.kbs...\nCompiling b.kc...\nLinking...\n";
    EXPECT_EQ(workshop.build({"-j1"}), all);
    for (const std::string& tool : tools) {
        const std::string path = workshop.path("bin/" + tool);
        const auto size = std::filesystem::file_size(path);
        const auto date = std::filesystem::last_write_time(path);
        EXPECT_EQ(workshop.build({"-q"})[0], '0') << tool;
        files::append(path, "newer");
        EXPECT_EQ(workshop.build({"-q"})[0], '1') << tool;
        std::filesystem::resize_file(path, size);
        std::filesystem::last_write_time(path, date);
    }
    setDate(workshop.path("bin/bevo"), -1);
    EXPECT_EQ(workshop.build({"-j1"}), all);
    EXPECT_TRUE(workshop.build().ends_with("No relevant changes found.\n"));
}

TEST(Rebuilding, SourcesOfOneNameHaveObjectsOfTheirOwn) {
    Workshop workshop;
    workshop.useRealTools();
    workshop.write("demo/a/x.kbs", "Sub One()\nEnd Sub\n");
    workshop.write("demo/b/X.kbs", "Sub Two()\nEnd Sub\n");
    workshop.project("", {"path=a\\x.kbs\ntype=basic\n", "path=b\\x.kbs\ntype=basic\n"});
    EXPECT_EQ(workshop.build({"-j4"}), "0\nCompiling x.kbs...\nCompiling x.kbs...\nLinking...\n");
    EXPECT_EQ(workshop.build({"-j4"}), "0\nSkipping x.kbs...\nSkipping x.kbs...\nNo relevant changes found.\n");
}

TEST(Rebuilding, ProjectsInOneFolderDontShareTheirDatabase) {
    Workshop workshop;
    workshop.useRealTools();
    workshop.write("demo/a.kbs", "Sub Main()\nEnd Sub\n");
    for (const char* output : {"one.kpc", "two.kpc", "one.kpc"}) {
        workshop.write("demo/demo.kpr",
                       text::format("[project]\nplatform=P1\noutput=%s\n[file1]\npath=a.kbs\ntype=basic\n", output));
        EXPECT_TRUE(workshop.build().ends_with("Linking...\n")) << output;
        EXPECT_TRUE(workshop.build().ends_with("No relevant changes found.\n")) << output;
    }
}

TEST(Rebuilding, FilesThatAMergeHasLostAreTold) {
    Workshop workshop;
    workshop.useRealTools();
    workshop.write("demo/a.kbs", "Sub Main()\nEnd Sub\n");
    workshop.write("demo/b.kbs", "");
    const std::string a = "[project]\nplatform=P1\n[file1]\npath=a.kbs\ntype=basic\n";
    for (const char* merged : {
             "[file2]\npath=b.kbs\ntype=basic\npath=lost.kbs\ntype=basic\n",
             "[file2]\npath=b.kbs\ntype=basic\n[file2]\npath=lost.kbs\ntype=basic\n",
             "[file2]\npath=b.kbs\ntype=basic\n[file4]\npath=lost.kbs\ntype=basic\n",
         }) {
        workshop.write("demo/demo.kpr", a + merged);
        EXPECT_TRUE(workshop.build().starts_with("0\n/w/demo/demo.kpr(0): warning: 'lost.kbs' is left out")) << merged;
    }
    workshop.write("demo/demo.kpr", a + "[file2]\npath=b.kbs\ntype=basic\n[file2]\npath=b.kbs\ntype=basic\n");
    EXPECT_TRUE(workshop.build().starts_with("0\nSkipping")); // both have added the same
}

TEST(Rebuilding, TwoResourcesOfOneNameAreTold) {
    Workshop workshop;
    workshop.useRealTools();
    workshop.write("demo/a.kbs", "Sub Main()\nEnd Sub\n");
    workshop.write("demo/day/logo.bmp", "day");
    workshop.write("demo/night/Logo.bmp", "night");
    workshop.project("", {"path=a.kbs\ntype=basic\n", "path=day\\logo.bmp\ntype=graphics\n",
                          "path=night\\Logo.bmp\ntype=graphics\n"});
    EXPECT_EQ(workshop.build(), "0\nCompiling a.kbs...\nLinking...\n/w/demo/night/Logo.bmp(0): warning: "
                                "'night/Logo.bmp' is hidden by 'day/logo.bmp' on the device\n");
}

TEST(Rebuilding, WhatBrowsersWouldGetCutIsTold) {
    Workshop workshop;
    workshop.useRealTools();
    workshop.write("demo/a.html", "<p>a</p><?" + std::string(65536, ' ') + "?>");
    workshop.write("demo/b.html", std::string(10923, '~')); // "&#126;", so that it is still a "~" there
    workshop.write("demo/lib.js", std::string(65536, ' '));
    workshop.project("", {"path=a.html\ntype=html\n", "path=b.html\ntype=html\n", "path=lib.js\ntype=text\n"});
    const std::string isCut = "(0): warning: browsers get only its first 65,534 bytes\n";
    EXPECT_EQ(workshop.build({"-j1"}), "0\nCompiling a.html...\nCompiling b.html...\nLinking...\n/w/demo/b.html" +
                                           isCut + "/w/demo/lib.js" + isCut);
}

TEST(Rebuilding, TheImageNeverReplacesAnIncludedFile) {
    Workshop workshop;
    workshop.useRealTools();
    workshop.write("demo/h.kbh", "Const k = 3\n");
    workshop.write("demo/a.kbs", "Include \"h.kbh\"\n");
    workshop.write("demo/demo.kpr", "[project]\nplatform=P1\noutput=H.kbh\n[file1]\npath=a.kbs\ntype=basic\n");
    EXPECT_EQ(workshop.build(), "-5\nCompiling a.kbs...\nunable to write 'H.kbh': it belongs to the project\n");
    EXPECT_EQ(workshop.build(), "-5\nSkipping a.kbs...\nunable to write 'H.kbh': it belongs to the project\n");
    EXPECT_EQ(files::readText(workshop.path("demo/h.kbh")), "Const k = 3\n");
}

TEST(Rebuilding, AFullDiskLeavesTheOldImage) {
    Workshop workshop;
    workshop.useRealTools();
    workshop.write("demo/a.kbs", "Sub Main()\nEnd Sub\n");
    workshop.write("demo/notes.txt", "notes");
    workshop.project("", {"path=a.kbs\ntype=basic\n", "path=notes.txt\ntype=text\n"});
    workshop.build();
    const std::string image = files::readText(workshop.path("demo/output.kpc"));

    workshop.write("demo/notes.txt", "more notes");
    auto buildOnFullDisk = [&] {
        const FullDisk disk(100);
        return workshop.build();
    };
    EXPECT_EQ(buildOnFullDisk(),
              "-5\nSkipping a.kbs...\nLinking...\ntmp/build.txt: There is not enough space on the disk.\n");
    workshop.write("demo/a.kbs", "Sub Main2()\nEnd Sub\n");
    EXPECT_EQ(buildOnFullDisk(), "-4\nCompiling a.kbs...\nerror writing file 'tmp/a.kbs.obj'\nCompilation failed.\n");
    EXPECT_EQ(files::readText(workshop.path("demo/output.kpc")), image);
    EXPECT_EQ(workshop.build(), "0\nCompiling a.kbs...\nLinking...\n");
}
