#include "vexa/project/test/project_test.h"

#include "common/look/qt_text.h"
#include "system/calls.h"
#include "vexa/project/commands/items.h"

#include <QListWidget>

namespace vexa {
namespace {

class ProjectFiles : public ProjectTest {
protected:
    void SetUp() override {
        write("p/main.kbh", "");
        ASSERT_TRUE(ide.open(writeProject("[file2]\npath=main.kbh\ntype=header\n")));
    }
    // "main.kbs:basic:65001 lib.kbs:basic::lock"
    static std::string listing(size_t from = 2) {
        std::string text;
        const auto items = app().project->items();
        for (size_t index = from; index < items.size(); ++index) {
            const ItemRecord record = recordOf(*items[index]);
            text += record.path + ":" + record.type + ":" + record.format + (record.isLocked ? ":lock " : " ");
        }
        return text;
    }
    static void pick(QWidget& dialog, const char* listName, const char* entry) {
        auto& list = widgetNamed<QListWidget>(dialog, listName);
        const QPoint place = list.visualItemRect(list.findItems(entry, Qt::MatchExactly).at(0)).center();
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, place);
        QTest::mouseDClick(list.viewport(), Qt::LeftButton, {}, place);
    }
    void changeType(const char* kind, const char* format = nullptr) {
        dialogs.expect("Change File Type", [=](QWidget& dialog) {
            choose(dialog, "Type:", kind);
            if (format) choose(dialog, "Format:", format);
            click(dialog, "OK");
        });
        ASSERT_TRUE(ide.run(Command::changeFileType));
    }
};

TEST_F(ProjectFiles, AreMadeWithTheKindOfTheirExtension) {
    write("p/old.txt", "kept");
    const std::pair<const char*, const char*> cases[] = {
        {"util", "Basic Source File"}, {"page.htm", "HTML File (C)"},     {"old.txt", "Text File"},
        {"a.exe", "Binary File"},      {"main.kbs", "Basic Source File"}, {"tool.c", "C Source File"},
    };
    for (const auto& [name, kind] : cases) {
        dialogs.expect("Add New File to Project", [name = name, kind = kind](QWidget& dialog) {
            type(dialog, "Filename:", name);
            EXPECT_EQ(box(dialog, "Type:").currentText(), kind);
            click(dialog, "OK");
        });
        ide.run(Command::addNewFile);
    }
    EXPECT_EQ(listing(), "util.kbs:basic:65001 page.htm:htmlc:65001 old.txt:text:65001 a.exe:binary: tool.c:c:65001 ");
    EXPECT_THAT(heard(), ElementsAre("main.kbs\nThis file is already in project"));
    EXPECT_EQ(read("p/old.txt"), "kept");
    EXPECT_TRUE(browserFileOf(*item("util.kbs")));
}

TEST_F(ProjectFiles, BecomeCByTheirNewNameAndSoDoNewOnes) {
    ASSERT_TRUE(RemoveItem(*item("main.kbh")));
    ASSERT_TRUE(RenameItem(*item("main.kbs"), "main.kc"));
    dialogs.expect("Add New File to Project", [](QWidget& dialog) {
        type(dialog, "Filename:", "util");
        click(dialog, "OK");
    });
    ide.run(Command::addNewFile);
    EXPECT_EQ(listing(0), "main.kc:c:65001 util.kc:c:65001 ");

    write("p/index.html", "");
    ASSERT_TRUE(AddFileToProject({"", "index.html", "html"}));
    EXPECT_TRUE(RenameItem(*item("index.html"), "index.HTM"));
    EXPECT_EQ(listing(2), "index.HTM:html: ");
}

TEST_F(ProjectFiles, KeepTheChosenLanguageOfAPageWhileItsNameIsTyped) {
    dialogs.expect("Add New File to Project", [](QWidget& dialog) {
        choose(dialog, "Type:", "HTML File (BASIC)");
        for (const auto& [name, kind] :
             {std::pair("page.ht", "Binary File"), {"notes.txt", "Text File"}, {"page.html", "HTML File (BASIC)"}}) {
            type(dialog, "Filename:", name);
            EXPECT_EQ(box(dialog, "Type:").currentText(), kind);
        }
        click(dialog, "OK");
    });
    ide.run(Command::addNewFile);
    EXPECT_EQ(listing(), "page.html:html:65001 ");
}

TEST_F(ProjectFiles, AreAskedForAgainWithoutAKind) {
    dialogs.expect("Add New File to Project", [](QWidget& dialog) {
        type(dialog, "Filename:", "a;b");
        click(dialog, "OK");
    });
    dialogs.expect("Add New File to Project", [](QWidget& dialog) {
        EXPECT_EQ(dialog.focusWidget(), &box(dialog, "Type:"));
        click(dialog, "Cancel");
    });
    ide.run(Command::addNewFile);
    EXPECT_EQ(listing(), "");
}

TEST_F(ProjectFiles, AreAddedSeveralAtOnceUnlessTheyCantBeOpened) {
    write("platforms/src/2.0/fonts/a, b.font", "");
    write("platforms/src/2.0/form.xtxt", "");
    dialogs.expect("Add Existing File to Project", [](QWidget& dialog) {
        type(dialog, "Filename(s):", "lib.kbs,,form.xtxt; fonts/a, b.font");
        click(dialog, "OK");
        choose(dialog, "Base location:", "Source Library Set Folder");
        click(dialog, "OK");
    });
    ide.run(Command::addExistingFile);
    EXPECT_EQ(listing(), "lib.kbs:basic:65001:lock fonts\\a, b.font:binary::lock ");
    EXPECT_THAT(heard(), ElementsAre("lib.kbs\nFile not found.\nCheck the file name and try again.",
                                     "Failed to create empty document.", "This file cannot be opened"));
}

TEST_F(ProjectFiles, AreBrowsedForInTheLibrarySetButMayBeTheProjectsOwn) {
    write("platforms/src/2.0/lib.kbh", "");
    dialogs.expect("Add Existing File to Project", [&](QWidget& dialog) {
        for (const auto& [typed, names] :
             {std::pair(ide.home / "p/main.kbs", "main.kbs"), {R"("lib.kbs" "lib.kbh")", "lib.kbs; lib.kbh"}}) {
            choose(dialog, "Base location:", "Source Library Set Folder");
            dialogs.expect("Open", [typed = toQt(typed)](QWidget& files) {
                files.findChild<QLineEdit*>()->setText(typed);
                click(files, "Open");
            });
            click(dialog, "Browse");
            EXPECT_EQ(field(dialog, "Filename(s):").text(), names);
        }
        click(dialog, "OK");
    });
    ide.run(Command::addExistingFile);
    EXPECT_EQ(listing(), "lib.kbs:basic:65001:lock lib.kbh:header:65001:lock ");
}

TEST_F(ProjectFiles, GetAConditionThatTheBuildFollows) {
    write("p/wrong.kbs", "Dim v As nothing_known");
    ASSERT_TRUE(AddFileToProject({"project", "wrong.kbs", "basic"}));
    write("p/p.kpc", "an old image");
    tree.names = {"wrong.kbs"};
    dialogs.expect("File Condition", [](QWidget& dialog) {
        QLineEdit& condition = field(dialog, "Condition (leave empty to ALWAYS include this file)");
        condition.setText("replaced");
        condition.selectAll();
        pick(dialog, "Names", "A");
        pick(dialog, "Operators", "=");
        pick(dialog, "Values", "1");
        EXPECT_EQ(condition.text(), "A = 1");
        condition.setText("A AND");
        click(dialog, "OK");
        condition.setText("A = 1");
        click(dialog, "OK");
    });
    ide.run(Command::fileCondition);
    EXPECT_FALSE(files::exists(ide.home / "p/p.kpc"));
    ide.run(Command::build);
    EXPECT_TRUE(ide.waitFor(State::built));

    dialogs.expect("File Condition", [](QWidget& dialog) {
        field(dialog, "Condition (leave empty to ALWAYS include this file)").setText(" ");
        click(dialog, "OK");
    });
    ide.run(Command::fileCondition);
    EXPECT_EQ(recordOf(*item("wrong.kbs")).condition, "");

    tree.names = {"wrong.kbs", "main.kbh"};
    ide.run(Command::fileCondition);
    EXPECT_THAT(heard(), ElementsAre("'A AND' is not a valid condition.",
                                     StartsWith("Conditions cannot be set on header files.")));
}

TEST_F(ProjectFiles, ChangeTheirTypeOrStayAsTheyWere) {
    tree.names = {"main.kbs"};
    app().breakpoints.toggle(*item("main.kbs"), 1);
    const auto marks = [] { return item("main.kbs").as<IPlixTextItem>(); };
    for (const LONG line : {3, 2})
        com::call(*marks(), &IPlixTextItem::SetBookmark, line, VARIANT_TRUE);
    changeType("Configuration File"); // of which this IDE can open none
    EXPECT_EQ(listing(0), "main.kbs:basic: main.kbh:header: ");
    EXPECT_EQ(openDocuments(), "main.kbs! ");
    EXPECT_TRUE(browserFileOf(*item("main.kbs")));

    app().documents.GetTemplateByKind("basic").rememberedFormat = "1252"; // chosen for another file
    changeType("Basic Source File");
    EXPECT_EQ(listing(0), "main.kbs:basic: main.kbh:header: ");

    changeType("Basic Source File", "Turkish Windows-1254");
    EXPECT_EQ(listing(0), "main.kbh:header: main.kbs:basic:1254 ");
    EXPECT_THAT(app().breakpoints.linesOf(*item("main.kbs")), ElementsAre(1));
    for (const LONG line : {2, 3})
        EXPECT_TRUE(com::get(*marks(), &IPlixTextItem::get_IsBookmarkSet, line)) << line;
}

TEST_F(ProjectFiles, AreLockedAllAlikeAndRemovedOnlyWithTheirChangesSettled) {
    EXPECT_FALSE(app().commands.isEnabled(Command::lockFile));
    tree.names = {"main.kbs"};
    ide.run(Command::lockFile);
    EXPECT_EQ(listing(0), "main.kbs:basic::lock main.kbh:header: ");
    tree.names = {"main.kbs", "main.kbh"};
    ide.run(Command::lockFile);
    EXPECT_EQ(listing(0), "main.kbs:basic: main.kbh:header: ");

    app().documents.GetActiveDocument()->SetModifiedFlag(true);
    ide.user.answers = {true, std::nullopt};
    ide.run(Command::removeFile);
    EXPECT_EQ(listing(0), "main.kbs:basic: ");
    EXPECT_TRUE(files::exists(ide.home / "p/main.kbh"));
}

TEST_F(ProjectFiles, AreRenamedWithoutReplacingAnother) {
    write("p/other.kbs", "the user's");
    files::remove(ide.home / "p/p.kprusr");
    for (const char* name : {"other.kbs", "main.kbh", "../up.kbs", "p.kprusr"})
        EXPECT_FALSE(RenameItem(*item("main.kbs"), name));
    EXPECT_EQ(heard().size(), 4u);
    EXPECT_TRUE(RenameItem(*item("main.kbs"), "start.kbs"));
    EXPECT_EQ(openDocuments(), "start.kbs! ");
    EXPECT_THAT(files::list(ide.home / "p", "*.kbs"), ElementsAre("other.kbs", "start.kbs"));
    EXPECT_THAT(read("p/p.kpr"), HasSubstr("path=start.kbs"));
}

TEST_F(ProjectFiles, AreMissedByTheirIncludersAsSoonAsTheyAreRenamed) {
    write("p/limits.kbh", "Const LIMIT = 5\n");
    write("p/user.kbs", "Include \"limits.kbh\"\nDim count(LIMIT) As Byte\n");
    ASSERT_TRUE(AddFileToProject({"", "limits.kbh", "header"}));
    ASSERT_TRUE(AddFileToProject({"", "user.kbs", "basic"}));
    const auto hasErrors = [&] {
        com::check(app().browser->Wait(-1, nullptr));
        const auto errors = com::get(*browserFileOf(*item("user.kbs")), &IKvBrowserFile::get_ErrorList);
        return errors && com::get(*errors, &IKvErrorList::get_Count) > 0;
    };
    EXPECT_FALSE(hasErrors());
    EXPECT_TRUE(RenameItem(*item("limits.kbh"), "bounds.kbh"));
    EXPECT_TRUE(hasErrors());
    EXPECT_TRUE(RenameItem(*item("bounds.kbh"), "limits.kbh"));
    EXPECT_FALSE(hasErrors());
}

TEST_F(ProjectFiles, AreNotRenamedWhereSomethingWouldBeLost) {
    const auto isAsBefore = [&] {
        return files::list(ide.home / "p", "*.kbs") == std::vector<std::string>{"main.kbs"} &&
               openDocuments() == "main.kbs! " && recordOf(*item("main.kbs")).path == "main.kbs";
    };
    {
        const FullDisk full;
        EXPECT_FALSE(RenameItem(*item("main.kbs"), "start.kbs"));
    }
    EXPECT_THAT(heard(), ElementsAre(StartsWith("Error while saving project ")));
    EXPECT_TRUE(isAsBefore());

    app().documents.GetActiveDocument()->SetModifiedFlag(true);
    ide.user.answers = {false};
    EXPECT_FALSE(RenameItem(*item("main.kbs"), "start.kbs"));
    EXPECT_TRUE(isAsBefore() && app().documents.GetActiveDocument()->IsModified());
    EXPECT_TRUE(RenameItem(*item("main.kbs"), "start.kbs"));
    EXPECT_THAT(heard(), ElementsAre("Save changes to main.kbs?", "Save changes to main.kbs?"));
    EXPECT_EQ(read("p/start.kbs"), "' saved\n");
}

}
}
