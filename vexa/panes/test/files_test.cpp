#include "vexa/panes/test/panes.h"

#include "vexa/panes/files/file_groups.h"
#include "vexa/project/commands/items.h"

#include <QLineEdit>
#include <QMimeData>
#include <QRubberBand>

using namespace vexa;
using testing::ElementsAre;
using testing::EndsWith;
using testing::StartsWith;

namespace {

class FilesPane : public PanesTest {
protected:
    static QTreeWidget& tree() { return treeOf(Command::filesPane); }
    static QTreeWidgetItem& row(const QString& path) { return rowOf(tree(), path); }
    static std::string below(const QString& path) { return captionsBelow(row(path)); }
    static std::string selected() {
        std::string names;
        for (const Ref<IPlixItem>& item : app().projectTree->selectedItems())
            names += fileNameOf(*item) + " ";
        return names;
    }
    void openFour(const Files& others = {}) {
        Files files{{"d.kbs", ""}, {"B.kbs", ""}, {"a.kbs", ""}, {"c.kc", ""}};
        files.insert(files.end(), others.begin(), others.end());
        open(files);
        app().frame().pane(Command::projectBrowserPane).ShowPane(false);
        app().frame().pane(Command::fileBrowserPane).ShowPane(false);
        row("Source").setExpanded(true);
        QApplication::processEvents();
    }
};

}

TEST(DroppedFiles, GoWhereTheFirstOneIsNearer) {
    const auto placed = [](const std::vector<std::string>& paths, const char* library = "/p/src/") {
        const DroppedFiles dropped = placeDroppedFiles(paths, "/w/demo/", library);
        return dropped.location + ": " + dropped.names;
    };
    EXPECT_EQ(placed({"/w/demo/a.kbs", "/w/b.txt"}), "project: a.kbs; ../b.txt");
    EXPECT_EQ(placed({"/p/src/1.0/a.kbs", "/p/src/b.kbs"}), "commonlib: 1.0/a.kbs; b.kbs");
    EXPECT_THAT(placed({"/p/src/a.kbs"}, ""), StartsWith("project: "));
}

TEST_F(FilesPane, ShowsEachFileInItsGroupWithWhatIsSpecialAboutIt) {
    openPage();
    EXPECT_EQ(row("").text(0), "page (SIMULATOR-3.60)");
    EXPECT_EQ(below(""), "Header Files|Source Files|HTML Files|Resource Files|Libraries (1.0.0)");
    EXPECT_EQ(below("Header"), "page.kbh");
    EXPECT_EQ(below("HTML"), "index.html (BASIC)");
    EXPECT_EQ(below("Resource"), "style.css");
    EXPECT_EQ(below("Libraries/Source"), "dates.kbs - lib, lock");
    EXPECT_EQ(row("Libraries/Source/dates").foreground(0).color().name(), "#808080");
    EXPECT_EQ(selected(), "main.kbs ");
    EXPECT_EQ(app().projectTree->selectedKind(), "basic");
    EXPECT_EQ(noteOf(row("Header")), "");

    const Ref<IPlixItem> library = app().project->FindItem("dates.kbs");
    ide.user.answers = {false};
    EXPECT_FALSE(app().CanEditDocument(library.get()));
    EXPECT_THAT(ide.user.heard, ElementsAre(EndsWith("unlock it?\nOther projects use the source library, too.")));
    com::check(library->put_Condition(Bstr("1")));
    runOn(row("Libraries/Source/dates"), Command::lockFile);
    EXPECT_EQ(below("Libraries/Source"), "dates.kbs - #if, lib");

    files::replace(folder + "lonely.kbh", "");
    files::replace(folder + "logo.PNG", "");
    AddFileList(nullptr, "project", "lonely.kbh; logo.PNG", "");
    parse();
    EXPECT_EQ(noteOf(row("Header/lonely")), "This file is not included anywhere");
    EXPECT_EQ(noteOf(row("Header/page")), "");
    EXPECT_THAT(noteOf(row("Header")), StartsWith("Some header files are not included anywhere."));
    const std::string menu =
        "Add New File|Add Existing File|Remove File||Lock|Condition|Change Type||Open Project Folder|Project Settings";
    EXPECT_EQ(menuOf(row("Resource/style")), menu);
    EXPECT_EQ(menuOf(row("Resource/logo")), "Open with editor||" + menu);
    EXPECT_EQ(app().projectTree->selectedKind(), "");
}

TEST_F(FilesPane, OpensFilesOrSaysThatItCannot) {
    openFour();
    doubleClickOn(row("Source/a"));
    EXPECT_EQ(place(), "a.kbs:1");
    files::remove(folder + "d.kbs");
    clickOn(row("Source/d"));
    QTest::keyClick(&tree(), Qt::Key_Return);
    runOn(row("Source/d"), Command::openWithEditor);
    const std::string refusal = "Unable to open document:\n" + folder + "d.kbs";
    EXPECT_THAT(ide.user.heard, ElementsAre(refusal, refusal));
}

TEST_F(FilesPane, SelectsSeveralFilesButNoneThatIsOutOfSight) {
    openFour();
    EXPECT_EQ(below("Source"), "a.kbs|B.kbs|c.kc|d.kbs");
    clickOn(row("Source/d"));
    clickOn(row("Source/B"), Qt::ShiftModifier);
    clickOn(row("Source/c"), Qt::ControlModifier);
    EXPECT_EQ(selected(), "B.kbs d.kbs ");
    ide.run(Command::lockFile);
    EXPECT_EQ(below("Source"), "a.kbs|B.kbs - lock|c.kc|d.kbs - lock");

    row("Source").setExpanded(false);
    EXPECT_FALSE(row("Source").isExpanded());
    EXPECT_THAT(tree().selectedItems(), testing::IsEmpty());
    EXPECT_FALSE(app().projectTree->caretItem());
}

TEST_F(FilesPane, ShiftSelectsFromTheCaretOnInPlaceOfWhatWasSelected) {
    openFour({{"above.kbh", ""}, {"below.txt", ""}});
    row("Header").setExpanded(true);
    row("Resource").setExpanded(true);
    clickOn(row("Source/a"));
    clickOn(row("Source/c"), Qt::ControlModifier);
    clickOn(row("Source/d"), Qt::ShiftModifier);
    EXPECT_EQ(selected(), "c.kc d.kbs ");
    clickOn(row("Source/B"), Qt::ShiftModifier);
    EXPECT_EQ(selected(), "B.kbs c.kc ");
    clickOn(row("Source/d"), Qt::ShiftModifier | Qt::ControlModifier);
    EXPECT_EQ(selected(), "B.kbs c.kc d.kbs ");

    clickOn(row("Source/a"));
    show("d.kbs");
    clickOn(row("Source/c"), Qt::ShiftModifier);
    EXPECT_EQ(selected(), "c.kc d.kbs ");
    QTest::keyClick(&tree(), Qt::Key_Up, Qt::ShiftModifier);
    EXPECT_EQ(selected(), "B.kbs c.kc d.kbs ");
    QTest::keyClick(&tree(), 'D', Qt::ShiftModifier); // finds the next name with it
    EXPECT_EQ(selected(), "d.kbs ");

    clickOn(row("Source/a"));
    row("Source").setExpanded(false);
    clickOn(row("Resource/below"), Qt::ShiftModifier);
    EXPECT_EQ(selected(), "below.txt ");
    row("Source").setExpanded(true);
    EXPECT_EQ(selected(), "below.txt ");
}

TEST_F(FilesPane, SelectsWithARubberBandUntilEscape) {
    openFour();
    QWidget* area = tree().viewport();
    const auto dragTo = [&](QPoint point) {
        QMouseEvent move(QEvent::MouseMove, point, area->mapToGlobal(point), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(area, &move);
    };
    for (const bool escapes : {false, true}) {
        QTest::mousePress(area, Qt::LeftButton, {}, area->rect().bottomRight() - QPoint(5, 5));
        dragTo(pointOf(row("Source/a")));
        dragTo(pointOf(row("Source/c")));
        EXPECT_TRUE(area->findChild<QRubberBand*>()->isVisible());
        if (escapes) QTest::keyClick(&tree(), Qt::Key_Escape);
        dragTo(pointOf(row("Source/B")));
        QTest::mouseRelease(area, Qt::LeftButton, {}, pointOf(row("Source/B")));
        EXPECT_EQ(selected(), escapes ? "" : "B.kbs c.kc d.kbs ");
        EXPECT_FALSE(area->findChild<QRubberBand*>()->isVisible());
    }

    QTest::mousePress(area, Qt::LeftButton, {}, pointOf(row("Source/a")));
    dragTo(pointOf(row("Source/B")));
    dragTo(pointOf(row("Source/c")));
    QTest::mouseRelease(area, Qt::LeftButton, {}, pointOf(row("Source/c")));
    QTest::keyClick(&tree(), Qt::Key_Down, Qt::ShiftModifier);
    EXPECT_EQ(selected(), "a.kbs B.kbs c.kc d.kbs ");
}

TEST_F(FilesPane, RenamesEachOfTwoFilesOfOneName) {
    openFour();
    files::makeFolders(folder + "pump");
    files::replace(folder + "pump/B.kbs", "");
    ASSERT_TRUE(AddFileToProject({"", "pump/B.kbs", "basic"}));
    EXPECT_FALSE(AddFileToProject({"", "pump/B.kbs", "basic"}));
    for (const auto& [newName, files] :
         {std::pair("e", "a.kbs|B.kbs|c.kc|d.kbs|e.kbs"), std::pair("f", "a.kbs|c.kc|d.kbs|e.kbs|f.kbs")}) {
        regainFocus();
        runOn(row("Source/B"), Command::renameFile);
        auto* name = tree().findChild<QLineEdit*>();
        ASSERT_TRUE(name);
        QTest::keyClicks(name, newName);
        QTest::keyClick(name, Qt::Key_Return);
        EXPECT_TRUE(eventually([&] { return below("Source") == files; })) << below("Source");
    }
}

TEST_F(FilesPane, RemovesRenamesAndAddsFiles) {
    openFour();
    clickOn(row("Source/a"));
    QTest::keyClick(&tree(), Qt::Key_A, Qt::ControlModifier);
    EXPECT_EQ(selected(), "a.kbs B.kbs c.kc d.kbs ");
    clickOn(row("Source/a"));
    clickOn(row("Source/c"), Qt::ControlModifier);
    QTest::keyClick(&tree(), Qt::Key_Delete);
    EXPECT_EQ(below("Source"), "B.kbs|d.kbs");

    app().documents.OpenItem(*app().project->FindItem("B.kbs"));
    regainFocus();
    clickOn(row("Source/B"));
    QTest::keyClick(&tree(), Qt::Key_F2);
    auto* name = tree().findChild<QLineEdit*>();
    ASSERT_TRUE(name);
    QTest::keyClicks(name, "e");       // the extension stays
    QTest::keyClick(name, Qt::Key_F2); // it is being renamed already
    QTest::keyClick(name, Qt::Key_Return);
    ASSERT_TRUE(eventually([] { return below("Source") == "d.kbs|e.kbs"; }));
    EXPECT_TRUE(files::exists(folder + "e.kbs"));
    EXPECT_EQ(place(), "e.kbs:1");
    EXPECT_TRUE(eventually([] { return tree().hasFocus(); })); // not the source that was opened anew

    DialogAnswers answers;
    answers.expect("Add Existing File to Project", [](QWidget& dialog) { click(dialog, "Cancel"); });
    QTest::keyClick(&tree(), Qt::Key_Insert);

    QMimeData dragged;
    dragged.setUrls({QUrl::fromLocalFile(toQt(folder + "a.kbs")), QUrl::fromLocalFile(toQt(folder + "c.kc"))});
    QDragEnterEvent enter({9, 9}, Qt::CopyAction | Qt::MoveAction, &dragged, Qt::LeftButton, {});
    QDropEvent drop({9, 9}, Qt::CopyAction | Qt::MoveAction, &dragged, Qt::LeftButton, {});
    answers.expect("Add Existing File to Project", [](QWidget& dialog) { click(dialog, "OK"); });
    QApplication::sendEvent(tree().viewport(), &enter);
    QApplication::sendEvent(tree().viewport(), &drop);
    EXPECT_TRUE(eventually([] { return below("Source") == "a.kbs|c.kc|d.kbs|e.kbs"; }));
}
