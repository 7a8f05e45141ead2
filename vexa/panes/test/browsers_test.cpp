#include "vexa/panes/test/panes.h"

#include "system/properties.h"
#include "vexa/editor/call_tree/call_tree.h"
#include "vexa/editor/tips/hover_tip.h"
#include "vexa/panes/browsers/linked_project.h"

#include <QLineEdit>
#include <QScrollBar>

using namespace vexa;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

namespace {

class ProjectBrowsing : public PanesTest {
protected:
    static QTreeWidget& tree() { return treeOf(Command::projectBrowserPane); }
    static QTreeWidgetItem& row(const QString& path) { return rowOf(tree(), path); }
    static std::string below(const QString& path) { return captionsBelow(row(path)); }
    static QWidget& pane() { return *app().frame().pane(Command::projectBrowserPane).content(); }
};

class FileBrowsing : public PanesTest {
protected:
    static QTreeWidget& tree() { return treeOf(Command::fileBrowserPane); }
    static QTreeWidgetItem& row(const QString& path = {}) { return rowOf(tree(), path); }
    static std::string shown() { return fromQt(row().text(0)) + ": " + captionsBelow(row()); }
};

}

TEST_F(ProjectBrowsing, ShowsEveryItemOnceInItsGroupAndItsMemoryAfterABuild) {
    openPage();
    EXPECT_EQ(row("").text(0), "page (SIMULATOR-3.60)");
    EXPECT_EQ(below(""), "Events|Project|Libraries (1.0.0)|Platform");
    EXPECT_THAT(below("Events"), HasSubstr("|on_sys_init|on_sys_timer"));
    EXPECT_EQ(below("Project/Procedures"), "put|query|take_variables");
    EXPECT_EQ(below("Project/Globals"), "variables|visits");
    EXPECT_THAT(below("Libraries/Procedures"), HasSubstr("date_text"));
    EXPECT_THAT(below("Platform/Objects/lamp"), HasSubstr("greenline"));
    EXPECT_THAT(below("Platform/Syscalls"), testing::AllOf(HasSubstr("|left|"), testing::Not(HasSubstr("!"))));
    EXPECT_EQ(labelsOf(pane()), "Compile to see memory usage");

    build();
    EXPECT_EQ(labelsOf(pane()), "");
    EXPECT_EQ(row("Project/Globals/visits").text(0), "visits (2 Bytes)");
    EXPECT_EQ(below("Project/Constants"), "sockets (1 Byte)");
    EXPECT_EQ(row("Platform/Constants/PROTOCOL_TCP").text(0), "PROTOCOL_TCP : 1 Byte");
    EXPECT_THAT(fromQt(row("Events/on_sys_init").text(0)), testing::MatchesRegex("on_sys_init \\([0-9]+ Bytes?\\)"));

    ide.run(Command::closeProject);
    EXPECT_EQ(tree().topLevelItemCount(), 0);
    EXPECT_EQ(labelsOf(pane()), "");
}

TEST_F(ProjectBrowsing, OrdersAndLabelsItemsAsTheUserChoosesAndRemembersIt) {
    open({{"a.kbs", "Dim small As Byte\nDim large As Long\nDeclare nowhere As Byte\nDeclare absent As Byte\n"
                    "Sub on_sys_init()\nlarge = small\nEnd Sub\n"},
          {"b.kbs", "Declare medium As Word\nDim Medium As Word\n"}});
    build();
    const std::pair<Command, const char*> steps[] = {
        {Command::projectItemsByMemory, "small (1 Byte)|Medium (2 Bytes)|large (4 Bytes)|absent|nowhere"},
        {Command::projectItemsReversed, "large (4 Bytes)|Medium (2 Bytes)|small (1 Byte)|absent|nowhere"},
        {Command::displayMemoryUsage, "large|Medium|small|absent|nowhere"},
        {Command::projectItemsByName, "small|nowhere|large|absent|Medium"},
        {Command::displayFileNames, "small @ a.kbs|nowhere @ a.kbs|large @ a.kbs|absent @ a.kbs|Medium @ b.kbs"},
        {Command::projectItemsByFile, "b.kbs: Medium|a.kbs: small|a.kbs: nowhere|a.kbs: large|a.kbs: absent"},
    };
    for (const auto& [command, expected] : steps) {
        ASSERT_TRUE(runOn(row("Project/Globals"), command));
        EXPECT_EQ(below("Project/Globals"), expected);
    }
    EXPECT_FALSE(runOn(row("Platform/Objects"), Command::projectItemsByName));

    ide.quit();
    ide.start();
    openProject(folder + "demo.kpr");
    EXPECT_EQ(below("Project/Globals"), steps[5].second);
    applyPage(PreferencesPage::projectBrowser, [](QWidget& sheet) { click(sheet, "Defaults"); });
    EXPECT_EQ(below("Project/Globals"), "Medium|absent|large|nowhere|small");
}

TEST_F(ProjectBrowsing, MarksWhatIsUnusedAndKeepsItsRowsThroughEdits) {
    open({{"main.kbs", "Dim g As Byte\nSub idle()\nDim spare As Byte\nEnd Sub\nDim kept As Byte\n"
                       "Sub on_sys_init()\nkept = 1\nEnd Sub\n"}});
    EXPECT_EQ(noteOf(row("Project")),
              "Some items in your project are unused.\nExpand to see which items are not used.");
    EXPECT_EQ(noteOf(row("Project/Globals/g")), "This item is not used anywhere");
    EXPECT_EQ(noteOf(row("Project/Globals/kept")), "");
    EXPECT_EQ(noteOf(row("Events/on_sys_init")), "");
    EXPECT_EQ(noteOf(row("Project/Procedures/idle")), "This item is not used anywhere\n\nThis function contains unused "
                                                      "variables.\nExpand to see the variables for this function.");
    QTest::mouseMove(tree().viewport(), pointOf(row("Project/Globals/g")) - QPoint(20, 0));
    EXPECT_TRUE(eventually([] {
        return std::ranges::any_of(QApplication::topLevelWidgets(), [](QWidget* window) {
            return dynamic_cast<CHtmlTooltip*>(window) && window->isVisible();
        });
    }));

    QTreeWidgetItem& kept = row("Project/Globals/kept");
    clickOn(kept);
    show("main.kbs");
    editor().edit([] { editor().SetText("\nDim kept, added As Byte\nSub on_sys_init()\nkept = added\nEnd Sub\n"); });
    app().viewsDue(); // which must not wait for the parse
    EXPECT_TRUE(isParseDue());
    EXPECT_EQ(below("Project/Globals"), "g|kept");
    parse();
    EXPECT_EQ(below("Project/Globals"), "added|kept");
    EXPECT_EQ(below("Project/Procedures"), "");
    EXPECT_EQ(noteOf(row("Project")), "");
    EXPECT_TRUE(row("Project/Globals").isExpanded());
    ASSERT_EQ(tree().currentItem(), &kept);
    QTest::keyClick(&tree(), Qt::Key_Return);
    EXPECT_EQ(place(), "main.kbs:2");
    insert(1, "\n\n");
    QTest::keyClick(&tree(), Qt::Key_Return);
    EXPECT_EQ(place(), "main.kbs:4");
}

TEST_F(ProjectBrowsing, SelectsWhatIsTypedOrAskedFor) {
    openPage({{"main.kbs", "Sub visits_reset()\nEnd Sub\n"}});
    auto& box = widgetNamed<QLineEdit>(pane(), "Search");
    const std::pair<const char*, const char*> cases[] = {
        {"lamp.g", "greenline"}, {"la->greenl", "greenline"}, {"lamp.", "lamp"}, {"on_sys", "on_sys_init"},
        {"que", "query"},        {"visits", "visits_reset"},  {"Que", ""},       {".greenline", ""},
        {"lamp.x", ""},
    };
    for (const auto& [text, expected] : cases) {
        tree().setCurrentItem(nullptr);
        box.setText(text);
        EXPECT_EQ(tree().currentItem() ? tree().currentItem()->text(0) : "", expected) << text;
    }
    QTest::keyClick(&box, Qt::Key_Return);
    EXPECT_TRUE(tree().hasFocus());

    app().frame().pane(Command::projectBrowserPane).ShowPane(false);
    EXPECT_FALSE(app().projectBrowser->hasItem("vis"));
    app().projectBrowser->showItem("visits", "");
    EXPECT_TRUE(pane().isVisible());
    EXPECT_EQ(tree().currentItem()->text(0), "visits");
}

TEST_F(ProjectBrowsing, ListsWhatEachFileHasForItself) {
    open({{"a.kc", "enum { LIMIT = 5 };\nstatic int count;\nint a() { return count + LIMIT; }\n"},
          {"b.kc", "enum { LIMIT = 9 };\nstatic int count;\nint b() { return count + LIMIT; }\n"}});
    EXPECT_EQ(below("Project/Constants"), "LIMIT|LIMIT");
    EXPECT_EQ(below("Project/Globals"), "count|count");
    EXPECT_EQ(below("Project/Types"), ""); // these have no names
    for (const char* file : {"a.kc", "b.kc"}) {
        app().projectBrowser->showItem("count", folder + file);
        ASSERT_TRUE(runOn(*tree().currentItem(), Command::goToProjectItem));
        EXPECT_EQ(path::fileNameOf(app().documents.GetActiveDocument()->path()), file);
    }
}

TEST_F(ProjectBrowsing, TellsATypeFromAProcedureOfItsName) {
    open({{"a.kc", "int point() { return 0; }\n"}, {"b.kc", "struct point { int x; };\nstruct point start;\n"}});
    doubleClickOn(row("Project/Types/point"));
    EXPECT_EQ(place(), "b.kc:1");
    doubleClickOn(row("Project/Procedures/point"));
    EXPECT_EQ(place(), "a.kc:1");
}

TEST_F(ProjectBrowsing, OffersWhatFitsTheRow) {
    openPage();
    const std::string orders = "*Sort by Name|Sort by File Name|Sort by Memory Usage||Descending/Reverse Order||"
                               "Display File Names|*Display Memory Usage";
    EXPECT_EQ(menuOf(row("Project")), orders);
    EXPECT_EQ(menuOf(row("Events/on_button_pressed")), "Create Event Handler|(Add to Watch)||" + orders);
    EXPECT_EQ(menuOf(row("Libraries/Procedures/date_text")), "Go to Definition|(Add to Watch)||" + orders);
    EXPECT_THAT(menuOf(row("Platform/Objects/lamp/greenline")), HasSubstr("(Go to Definition)|Add to Watch||"));
    EXPECT_THAT(menuOf(row("")), EndsWith("||Project Settings"));

    runOn(row("Project/Globals/visits"), Command::watchProjectItem);
    runOn(row("Platform/Objects/lamp/greenline"), Command::watchProjectItem);
    EXPECT_THAT(watches.added, ElementsAre("visits", "lamp.greenline"));

    doubleClickOn(row("Project/Procedures/put"));
    EXPECT_EQ(place(), "main.kbs:11");
    doubleClickOn(row("Project/Types"));
    EXPECT_FALSE(row("Project/Types").isExpanded());
    doubleClickOn(row("Events"));
    EXPECT_FALSE(row("Events").isExpanded());
}

TEST_F(ProjectBrowsing, OpensAProcedureAsItsCallTree) {
    openPage();
    EXPECT_EQ(below("Events/on_sys_timer"), "");
    QTreeWidgetItem& procedure = row("Events/on_sys_init");
    clickOn(procedure);
    QTest::keyClick(&tree(), Qt::Key_Right);
    ASSERT_TRUE(eventually([] { return GetCallTree().isVisible(); }));
    EXPECT_TRUE(procedure.isExpanded());
    tree().scrollToTop();
    EXPECT_FALSE(GetCallTree().isVisible());
    EXPECT_FALSE(procedure.isExpanded());
}

TEST_F(ProjectBrowsing, KeepsTheCallTreeWhoseRowHasBroughtAScrollBar) {
    open({{"main.kbs", "Sub idle()\nDim spare As Byte\nEnd Sub\n"}});
    QTreeWidgetItem& procedure = row("Project/Procedures/idle");
    clickOn(procedure);
    tree().setFixedHeight(10 * tree().visualItemRect(&procedure).height() + 8);
    ASSERT_TRUE(eventually([] { return !tree().verticalScrollBar()->isVisible(); }));
    procedure.setExpanded(true);
    ASSERT_TRUE(eventually([] { return GetCallTree().isVisible() && tree().verticalScrollBar()->isVisible(); }));
    tree().setFixedHeight(tree().height() / 2);
    EXPECT_FALSE(GetCallTree().isVisible());
}

TEST_F(ProjectBrowsing, CreatesAHandlerInASourceAndNeverInAPage) {
    openPage();
    show("index.html");
    doubleClickOn(row("Events/on_button_pressed"));
    const std::string comment = "' TODO: place \"on_button_pressed\" event handler code here...";
    EXPECT_EQ(place(), "main.kbs:58");
    EXPECT_THAT(editor().GetText(), EndsWith("End Sub\n\nsub on_button_pressed()\n\t" + comment + "\nend sub"));
    EXPECT_EQ(editor().GetSelText(), comment);
    doubleClickOn(row("Events/on_button_pressed"));
    EXPECT_EQ(place(), "main.kbs:57");
    build();
    EXPECT_EQ(app().session.state(), State::built);
}

TEST_F(ProjectBrowsing, CreatesAHandlerInC) {
    open({{"main.kc", "\n"}, {"main.kh", ""}});
    show("main.kh");
    doubleClickOn(row("Events/on_key"));
    EXPECT_EQ(place(), "main.kc:4");
    EXPECT_THAT(editor().GetText(), EndsWith("key)\n{\n\t// TODO: place \"on_key\" event handler code here...\n}"));
    build();
    EXPECT_EQ(app().session.state(), State::built) << outputWindow().text();
}

TEST_F(ProjectBrowsing, OutlivesAProjectThatClosesDuringItsWait) {
    open({{"main.kbs", "\n"}, {"page.kbh", ""}});
    show("main.kbs");
    Listening once;
    app().browser.moduleParsed.listen(once, [&](IKvBrowserFile&) {
        once.end();
        app().projects->CloseProject();
    });
    doubleClickOn(row("Events/on_key"));
    EXPECT_EQ(app().project, nullptr);
    EXPECT_EQ(tree().topLevelItemCount(), 0);
    EXPECT_THAT(ide.user.heard, testing::IsEmpty());
}

TEST(BrowserPreferences, SetTheParseDelayInAdvancedMode) {
    StartOptions options;
    options.isAdvanced = true;
    Ide ide({installProject, installEditor, installPanes}, options);
    CPreferencesDlg sheet(PreferencesPage::projectBrowser);
    auto& delay = widgetNamed<QLineEdit>(sheet, "Browser Parse Delay (ms):");
    delay.setText("60001");
    EXPECT_FALSE(sheet.apply());
    EXPECT_THAT(ide.user.heard, ElementsAre("Browser parse delay has to be between 0 and 60000 milliseconds."));
    delay.setText("250");
    widgetNamed<QLineEdit>(sheet, "Max Thread Count:").setText("3");
    EXPECT_TRUE(sheet.apply());
    EXPECT_EQ(com::get(*app().browser, &IKvBrowser::get_ParseDelay, EKvParse_Module), 250);
    EXPECT_EQ(com::get(*app().browser, &IKvBrowser::get_MaxThreadCount), 3u);
}

TEST_F(FileBrowsing, ListsWhatTheActiveSourceDeclares) {
    EXPECT_EQ(shown(), "No Source File: ");
    openPage();
    EXPECT_EQ(shown(), "main.kbs: sockets|visits|variables|put|take_variables|query|on_sys_init|on_sock_state|"
                       "on_sock_variables");
    EXPECT_EQ(menuOf(row("put")),
              "Go to Definition|(Add to Watch)||*Natural Order|Sort by Name||Descending/Reverse Order");
    runOn(row("sockets"), Command::watchFileItem);
    EXPECT_THAT(watches.added, ElementsAre("sockets"));
    doubleClickOn(row("put"));
    EXPECT_EQ(place(), "main.kbs:11");

    show("page.kbh");
    EXPECT_EQ(shown(), "page.kbh: visits (decl)|put (decl)|query (decl)");
    runOn(row(), Command::fileItemsByName);
    EXPECT_EQ(shown(), "page.kbh: put (decl)|query (decl)|visits (decl)");
    applyPage(PreferencesPage::fileBrowser, [](QWidget& sheet) { click(sheet, "Sort in descending (reverse) order"); });
    EXPECT_EQ(shown(), "page.kbh: visits (decl)|query (decl)|put (decl)");
    show("index.html");
    EXPECT_EQ(shown(), "No Source File: ");
}

TEST_F(FileBrowsing, TellsFilesApartAndFollowsTheParse) {
    open({{"a.kbh", "Include \"data.kbh\"\nDeclare Sub own()\nSub own()\nEnd Sub\n"},
          {"data.kbh", "Const other = 1\n"},
          {"box.kh", "struct lid { int a; };\n"},
          {"box.kc", "#include \"box.kh\"\nstruct box { struct lid l; };\nstruct box one;\nstruct dot *p, *q;\n"
                     "typedef struct dot dots;\nvoid f(struct box* b, struct dot* d, struct lid* l);\n"
                     "void f(struct box* b, struct dot* d, struct lid* l) {}\nenum E { A };\nenum E e;\n"}});
    show("box.kc");
    EXPECT_EQ(shown(), "box.kc: box|one|dot (decl)|p|q|dots|f (decl)|f|E|e");
    show("a.kbh");
    EXPECT_EQ(shown(), "a.kbh: own (decl)|own");
    clickOn(*row().child(1));
    insert(1, "Const first = 1\n");
    row().setExpanded(false);
    row().setExpanded(true);
    EXPECT_EQ(shown(), "a.kbh: own (decl)|own");
    com::check(app().browser->Wait(-1, nullptr));
    EXPECT_EQ(shown(), "a.kbh: first|own (decl)|own");
    QTest::keyClick(&tree(), Qt::Key_Return);
    EXPECT_EQ(place(), "a.kbh:4");
    insert(1, "\n\n");
    QTest::keyClick(&tree(), Qt::Key_Return);
    EXPECT_EQ(place(), "a.kbh:6");
}

TEST_F(FileBrowsing, AnAsteriskOutlivesRowsThatAreGone) {
    open({{"main.kbs", "Dim a As Byte\nDim b As Byte\nDim c As Byte\n"}});
    show("main.kbs");
    ASSERT_EQ(shown(), "main.kbs: a|b|c");
    clickOn(row());
    editor().edit([] { editor().SetText("Dim c As Byte\n"); });
    com::check(app().browser->Wait(-1, nullptr));
    QTest::keyClick(&tree(), Qt::Key_Asterisk);
    parse();
    EXPECT_EQ(shown(), "main.kbs: c");
}
