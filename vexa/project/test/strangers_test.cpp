#include "vexa/project/test/project_test.h"

#include "vexa/core/agreements.h"
#include "vexa/core/file_names.h"
#include "vexa/project/platforms/templates.h"

#include <QListWidget>

namespace vexa {
namespace {

// A cloned project lies in clone/, and what stands beside that folder is the user's.
class StrangersProjects : public ProjectTest {
protected:
    void link(const std::string& name, const char* target) {
        files::makeFolders(path::folderOf(ide.home / name));
        std::filesystem::create_symlink(target, ide.home / name);
    }
    // With all their contents.
    std::string neighbours() {
        std::string all;
        const auto add = [&](const std::string& folder, const auto& self) -> void {
            for (const std::string& name : files::list(ide.home / folder)) {
                all += folder + name + "\n";
                if (name == "clone/" || name == "settings/") continue;
                name.ends_with('/') ? self(folder + name, self) : void(all += read(folder + name) + "\n");
            }
        };
        add("", add);
        return all;
    }
};

TEST_F(StrangersProjects, ChangeNothingOutsideTheirFolder) {
    const std::string noPlatform =
        "Project file refers to invalid or non-existent platform\n" + ide.home / "clone/Platforms/";
    const std::string fallback = "Invalid project transport, falling back to default transport...";
    struct Trick {
        const char* projectFile; // a link, and where it leads
        std::vector<std::string> heard;
    };
    useTestPlatforms();
    write(".bashrc", "export EDITOR=vi\n");
    write("real/main.kbs", "");
    write("real/real.kpr", "[project]\nplatform=TP\ntransport=old\n[file1]\npath=main.kbs\ntype=basic\n");
    write("real/odd.kpr", "[project]\nplatform=.\n");
    write("clone/Platforms/p.kph", "");
    write("clone/Platforms/p.kp",
          "[define1]\ndefine=A\nvalue=$(touch${IFS}/tmp/x)\n[transport1]\nname=udp\ndevice=norik.udpdevice\n");
    std::filesystem::copy(ide.home / "platforms/TP", ide.home / "clone/Platforms/TP");
    for (const Trick& trick : {Trick{"../.bashrc", {noPlatform}},
                               {"../real/odd.kpr", {noPlatform + "."}},
                               {"../real/real.kpr", {fallback}}}) {
        SCOPED_TRACE(trick.projectFile);
        std::filesystem::remove(ide.home / "clone/demo.kpr");
        link("clone/demo.kpr", trick.projectFile);
        const std::string before = neighbours();
        ide.open(ide.home / "clone/demo.kpr");
        EXPECT_EQ(heard(), trick.heard);
        app().SaveAll();
        ide.run(Command::closeProject);
        EXPECT_EQ(neighbours(), before);
    }
    EXPECT_THAT(read("clone/demo.kpr"), HasSubstr("transport=udp"));

    // Who replaces a file of the project means that file.
    link("clone/new.kbs", "../.bashrc");
    EXPECT_TRUE(CreateNewFileChecked(ide.user, ide.home / "clone/new.kbs", true));
    EXPECT_EQ(heard().size(), 1u);
    EXPECT_EQ(read(".bashrc"), "export EDITOR=vi\n");

    // What the user changes and saves goes where the link leads.
    std::filesystem::remove(ide.home / "clone/demo.kpr");
    link("clone/demo.kpr", "../real/real.kpr");
    ide.open(ide.home / "clone/demo.kpr");
    app().projects->setDebugMode(true);
    app().SaveAll();
    EXPECT_THAT(read("real/real.kpr"), HasSubstr("debug=on"));
}

TEST_F(StrangersProjects, HoldNoWindow) {
    const std::string project = writeProject("[file2]\npath=main.kbs\ntype=text\nopened=yes\n"
                                             "[file3]\npath=main.kbs\ntype=binary\nopened=yes\n");
    write("p/p.kprusr", "[file1]\nopened=yes\nbreakpoints=2147483648,5,-7\n[file2]\nopened=yes\n[file3]\nopened=yes\n"
                        "[bookmark1]\nfile=main.kbs\nline=2147483647\n");
    app().documents.GetTemplateByKind("text").createDocument = [](IPlixItem&) -> std::unique_ptr<CVexaDocument> {
        throw std::bad_alloc();
    };
    ASSERT_TRUE(ide.open(project));
    EXPECT_EQ(app().documents.all().size(), 2u);
    EXPECT_EQ(heard().size(), 1u);
    EXPECT_THAT(app().breakpoints.linesOf(*app().project->items()[0]), ElementsAre(4));

    // Another kind of picture could name files that never end.
    write("platforms/TP/p.ico",
          "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'><path d='M0 0h9v9z'/></svg>");
    dialogs.expect("Project Settings for p", [&](QWidget& dialog) {
        const QComboBox& platforms = box(dialog, "Platform:");
        EXPECT_TRUE(platforms.itemIcon(platforms.findText("TP")).isNull());
        click(dialog, "Cancel");
    });
    ide.run(Command::projectSettings);

    write("template/t.kpr", "[project]\n");
    write("template/pages/index.html", "");
    for (const char* name : {"a", "b", "pages/up"})
        link(std::string("template/") + name, *name == 'p' ? ".." : ".");
    const NewProject created{{"", "", ide.home / "template/t.kpr", ""}, ide.home / "work/", "x", "TP", "1.0", "udp"};
    EXPECT_EQ(createProject(created, ide.user), Creation::done);
    EXPECT_THAT(files::list(ide.home / "work/x"), ElementsAre("pages/", "x.kpr"));
    EXPECT_THAT(files::list(ide.home / "work/x/pages"), ElementsAre("index.html"));

    // Few links are enough for more folders than there is time to list.
    for (int depth = 0; depth < 20; ++depth)
        for (const char* name : {"a", "b"})
            link(text::format("many/%d/%s", depth, name), text::format("../%d", depth + 1).c_str());
    write("many/0/t.kpr", "[project]\n");
    write("many/20/main.kbs", "");
    const NewProject endless{{"", "", ide.home / "many/0/t.kpr", ""}, ide.home / "work/", "y", "TP", "1.0", "udp"};
    EXPECT_THROW(createProject(endless, ide.user), std::runtime_error);
    EXPECT_FALSE(files::exists(ide.home / "work/y"));
}

// Choosing one is an answer to the question that is asked before another is used.
TEST_F(StrangersProjects, HaveTargetsThatTheUserHasNotChosen) {
    ASSERT_TRUE(ide.open(writeProject("[address1]\ntransport=udp\naddress=0.1.2.3.4.5\n")));
    const auto acceptSettings = [&](const QString& address) {
        dialogs.expect("Project Settings for p", [=, this](QWidget& dialog) {
            if (!address.isEmpty()) type(dialog, "Target address:", address);
            click(dialog, "OK");
        });
        ide.run(Command::projectSettings);
    };
    acceptSettings({});
    EXPECT_FALSE(isChosenTarget("0.1.2.3.4.5"));
    acceptSettings("secret@0.1.2.3.4.6");
    EXPECT_TRUE(isChosenTarget("0.1.2.3.4.6"));
    EXPECT_THAT(settingsKey("ChosenTargets").text("1"), "0.1.2.3.4.6");
}

}
}
