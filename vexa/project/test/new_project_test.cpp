#include "vexa/project/test/project_test.h"

#include "vexa/project/platforms/installed.h"
#include "vexa/project/platforms/templates.h"

#include <QListWidget>

namespace vexa {
namespace {

class NewProjects : public ProjectTest {
protected:
    NewProject project() {
        write("template/main.kbs", "a source that is longer than a full disk takes");
        write("template/a/b.txt", "b");
        return {{"", "", write("template/application.kpr", "; kept\n[project]\n"), ""},
                ide.home / "work/",
                "x",
                "P",
                "1.0",
                "b"};
    }
};

TEST_F(NewProjects, OfEachTemplateOpenAndBuild) {
    const auto templates = listTemplates(*loadPlatform(sourcePath("platforms"), "simulator"));
    ASSERT_GE(templates.size(), 3u);
    for (int row = 0; row < int(templates.size()); ++row) {
        SCOPED_TRACE(templates[size_t(row)].name);
        dialogs.expect("New Project", [&](QWidget& dialog) {
            EXPECT_EQ(box(dialog, "Platform:").currentText(), "simulator - A device on your own computer");
            EXPECT_FALSE(box(dialog, "Platform:").itemIcon(0).pixmap(32).isNull());
            EXPECT_EQ(entriesOf(box(dialog, "Source library set:")), "1.0.0 (the latest)");
            auto& list = widgetNamed<QListWidget>(dialog, "Available project types:");
            list.setCurrentRow(row);
            EXPECT_TRUE(list.currentItem()->toolTip().contains("application"));
            EXPECT_FALSE(widgetNamed(dialog, "OK").isEnabled());
            type(dialog, "Project name:", "My first");
            type(dialog, "Target address:", "0.1.2.3.4.5");
            click(dialog, "OK");
        });
        ide.run(Command::newProject); // from the second on, over the project that is open
        EXPECT_EQ(heard().size(), row ? 1u : 0u);
        ASSERT_TRUE(app().project);
        EXPECT_TRUE(app().project->path().ends_with("/VEXA/MyProjects/My first/My first.kpr"));
        EXPECT_THAT(files::list(path::folderOf(app().project->path()), "*.kpr"), ElementsAre("My first.kpr"));
        EXPECT_TRUE(app().project->imagePath().ends_with("/My first.kpc"));
        EXPECT_EQ(app().project->GetTargetAddress(), "0.1.2.3.4.5");
        EXPECT_TRUE(app().project->isDebug());
        EXPECT_THAT(openDocuments(), StartsWith("main.k"));
        ide.run(Command::rebuildAll);
        ASSERT_TRUE(eventually([] { return isAtRest(app().session.state()); }));
        EXPECT_EQ(app().session.state(), State::built);
    }
    EXPECT_FALSE(settingsKey("vexapaths").text("project_dir"));
}

// Somebody types the name, or the path, before the dialog for it is there.
TEST_F(NewProjects, AreNamedAheadWithoutAnsweringTheQuestionBefore) {
    struct Asking : PlainDocument {
        using PlainDocument::PlainDocument;
        bool OnSaveDocument() override { return userAtTheWindows().askOrCancel("Save?").has_value(); }
    };
    app().documents.GetTemplateByKind("Basic").createDocument = [](IPlixItem& item) {
        return std::make_unique<Asking>(item);
    };
    ASSERT_TRUE(ide.open(writeProject()));
    app().documents.GetActiveDocument()->SetModifiedFlag(true);
    for (const Command command : {Command::newProject, Command::openProject}) {
        dialogs.expect("VEXA", [](QWidget& dialog) {
            for (const char character : std::string_view("new"))
                QTest::keyClick(dialog.windowHandle(), character);
            EXPECT_FALSE(widgetNamed(dialog, "No").isDown());
            click(dialog, "Cancel");
        });
        ide.run(command);
    }
}

TEST_F(NewProjects, KeepAnAddressForEachTransportAndRefuseNamesThatAreNoFolders) {
    useTestPlatforms();
    write("platforms/TP/templates/T/src/t.kpr", "");
    write("platforms/TP/templates/Without a project/src/main.kbs", "");
    dialogs.expect("New Project", [&](QWidget& dialog) {
        choose(dialog, "Platform:", "TP");
        EXPECT_EQ(widgetNamed<QListWidget>(dialog, "Available project types:").count(), 1);
        EXPECT_FALSE(widgetNamed(dialog, "Select").isEnabled());
        type(dialog, "Target address:", "for x");
        choose(dialog, "Transport:", "Network");
        EXPECT_EQ(field(dialog, "Target address:").text(), "");
        type(dialog, "Target address:", "0.1.2.3.4.5");
        type(dialog, "Location:", "~/work");
        for (const char* name : {"a/b", "a\\b", ".", "..", "good"}) {
            type(dialog, "Project name:", name);
            click(dialog, "OK");
        }
    });
    ide.run(Command::newProject);
    EXPECT_EQ(heard(), std::vector<std::string>(4, "Invalid project name"));
    EXPECT_THAT(read("work/good/good.kpr"),
                testing::ContainsRegex("transport=udp\\s+\\[address1]\\s+transport=udp\\s+address=0.1.2.3.4.5\\s+"
                                       "\\[address2]\\s+transport=x\\s+address=for x"));
    EXPECT_EQ(settingsKey("vexapaths").text("project_dir"), ide.home / "work/");
}

TEST_F(NewProjects, AskBeforeTheyReplaceAFile) {
    const std::string source = write("work/x/main.kbs", "the user's");
    ide.user.answers = {false, false};
    EXPECT_EQ(createProject(project(), ide.user), Creation::declined);
    EXPECT_THAT(files::list(ide.home / "work/x"), ElementsAre("main.kbs"));
    write("work/x/a/b.txt", "too");
    EXPECT_EQ(createProject(project(), ide.user), Creation::declined);
    EXPECT_EQ(read("work/x/main.kbs"), "the user's");
    EXPECT_EQ(read("work/x/a/b.txt"), "too");

    write("work/x/x.kprusr", "");
    EXPECT_EQ(createProject(project(), ide.user), Creation::done);
    EXPECT_THAT(files::list(ide.home / "work/x"), ElementsAre("a/", "main.kbs", "x.kpr"));
    EXPECT_THAT(read("work/x/x.kpr"), StartsWith("; kept"));
    EXPECT_EQ(read("work/x/a/b.txt"), "b");

    EXPECT_EQ(createProject(project(), ide.user), Creation::done);
    const std::string both = "These files already exist in '" + project().folder() +
                             "':\n\na/b.txt\nmain.kbs\n\nDo you wish to overwrite them?";
    EXPECT_THAT(heard(),
                ElementsAre("'" + source + "' already exists. Overwrite?", both, both,
                            "Project '" + project().projectFile() + "' already exists.\nDo you wish to overwrite it?"));
}

TEST_F(NewProjects, ThatFailLeaveTheDiskAsItWas) {
    const NewProject wanted = project();
    const auto createOnFullDisk = [&] {
        const FullDisk full;
        return createProject(wanted, ide.user);
    };
    EXPECT_EQ(createOnFullDisk(), Creation::failed);
    EXPECT_THAT(heard(), ElementsAre(StartsWith("Unable to create '" + ide.home / "work/x/main.kbs" + "'\n")));
    EXPECT_FALSE(files::exists(ide.home / "work"));

    write("work/x/a/b.txt", "old");
    EXPECT_EQ(createOnFullDisk(), Creation::failed);
    EXPECT_EQ(read("work/x/a/b.txt"), "old");
}

}
}
