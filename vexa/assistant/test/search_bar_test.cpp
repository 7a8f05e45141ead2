#include "vexa/assistant/test/assisting.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/views/active_editor.h"
#include "vexa/panes/output/output_window.h"

#include <QListView>
#include <QToolBar>

using namespace vexa;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

class SearchBarTest : public testing::Test {
protected:
    SearchBarTest() {
        settingsKey("tutorials").set("new_project", 1);
        ide.open(ide.copyOf("samples/counter"));
        app().documents.OpenDocumentByPath("main.kbs");
        app().frame().activateWindow();
        (void)QTest::qWaitForWindowActive(&app().frame());
    }

    static QLineEdit& box() { return widgetNamed<QLineEdit>(app().frame(), "UST search field"); }
    static QListView& results() { return *box().findChild<QListView*>(); }
    static void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) { QTest::keyClick(&box(), key, modifiers); }
    static void waitForBrowser() {
        VARIANT_BOOL isIdle;
        app().browser->Wait(-1, &isIdle);
    }

    // Behind those of "File Search", each with its note.
    static std::vector<std::string> rows() {
        std::vector<std::string> texts;
        for (int row = 3; row < results().model()->rowCount(); ++row) {
            const QModelIndex index = results().model()->index(row, 0);
            const QString note = index.data(Qt::AccessibleDescriptionRole).toString();
            texts.push_back((index.data().toString() + (note.isEmpty() ? "" : " @" + note)).toStdString());
        }
        return texts;
    }
    std::vector<std::string> search(const QString& text) {
        waitForBrowser();
        ide.run(Command::find);
        QTest::keyClicks(&box(), text);
        return rows();
    }
    static QString current() { return results().currentIndex().data().toString(); }
    static void goDownTo(const QString& part) {
        for (int step = 0; step < 200 && !current().contains(part); ++step)
            press(Qt::Key_Down);
    }
    static QMenu& openMenu() {
        press(Qt::Key_Right);
        return dynamic_cast<QMenu&>(*QApplication::activePopupWidget());
    }

    AssistedIde ide;
    DialogAnswers dialogs;
};

}

TEST_F(SearchBarTest, LeadsToADefinition) {
    EXPECT_THAT(search("show_"),
                ElementsAre("Procedures", "sub show_heading() @main.kbs", "sub show_number() @main.kbs"));
    goDownTo("show_number");
    press(Qt::Key_Down);
    QMenu& menu = openMenu();
    EXPECT_EQ(menu.actions().at(1)->text(), "Show in Browser");
    QTest::keyClick(&menu, Qt::Key_Left);
    EXPECT_TRUE(results().isVisible() && box().hasFocus());

    press(Qt::Key_Return);
    EXPECT_EQ(GetActiveEditor()->GetCurrentLine(), 19);
    EXPECT_TRUE(GetActiveEditor()->hasFocus());
    EXPECT_FALSE(results().isVisible());
}

TEST_F(SearchBarTest, OpensOneMenuAtATime) {
    search("show_");
    goDownTo("show_number");
    const QPointer<QMenu> first = &openMenu();
    QMenu& second = openMenu();
    EXPECT_FALSE(first && first->isVisible());
    second.close();
    EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
}

TEST_F(SearchBarTest, AClickDoesWhatItsRowSays) {
    const auto click = [](const char* part) {
        const QAbstractItemModel& model = *results().model();
        const QModelIndexList found = model.match(model.index(0, 0), Qt::DisplayRole, part, 1, Qt::MatchContains);
        ASSERT_EQ(found.size(), 1);
        QTest::mouseClick(results().viewport(), Qt::LeftButton, {}, results().visualRect(found.front()).center());
    };
    const std::vector<std::string> all = search("e");
    click("Show all");
    EXPECT_EQ(current(), "Go back...");
    press(Qt::Key_Left);
    EXPECT_EQ(rows(), all);
    search("show_");
    click("show_number");
    auto& menu = dynamic_cast<QMenu&>(*QApplication::activePopupWidget());
    menu.setActiveAction(menu.actions().front());
    QTest::keyClick(&menu, Qt::Key_Return);
    EXPECT_EQ(GetActiveEditor()->GetCurrentLine(), 19);
    search("show_");
    click("Find next");
    EXPECT_TRUE(GetActiveEditor()->hasFocus());
    search("zzz");
    click("Find next");
    EXPECT_TRUE(box().hasFocus()); // to mend the word, which would replace the match
    search("show_");
    click("in all files");
    const auto& output = static_cast<COutput&>(*app().output);
    EXPECT_TRUE(eventually([&] { return output.GetText().find("main.kbs(20)") != std::string::npos; }))
        << output.GetText();
}

TEST_F(SearchBarTest, FindsMembersFilesAndLocals) {
    EXPECT_THAT(search("display.pr"),
                ElementsAre("Objects", HasSubstr("display.print("), HasSubstr("as byte @[platform]")));
    EXPECT_THAT(search("nokey"), ElementsAre("Objects", HasSubstr("keypad.nokey")));
    EXPECT_THAT(search("sans"), ElementsAre("Project Files", "sans18.font", "sans36.font"));
    EXPECT_THAT(search("labels"), ElementsAre());
    EXPECT_THAT(search("!"), ElementsAre()); // names of the compilers' own

    struct : WatchList {
        void AddToWatch(const std::string& expression, bool) override {
            QApplication::processEvents();
            if (menu) added = expression;
        }
        QPointer<QMenu> menu; // whose command this is
        std::string added;
    } watches;
    app().watchList = &watches;
    GoToLineInActiveEditor(36);
    EXPECT_THAT(search("labels"), ElementsAre("Variables & Constants", HasSubstr("labels(16)")));
    goDownTo("labels(16)");
    watches.menu = &openMenu();
    QTest::keyClick(watches.menu, Qt::Key_Return);
    EXPECT_EQ(watches.added, "labels");
    app().watchList = nullptr;
}

TEST_F(SearchBarTest, ListsAMemberOnceThoughItsObjectMatchesToo) {
    search("key");
    press(Qt::Key_Up);
    if (current().startsWith("Show all")) press(Qt::Key_Return);
    EXPECT_THAT(rows(), Contains(HasSubstr("keypad.nokey")).Times(1));
}

TEST_F(SearchBarTest, NarrowsByModeAndCase) {
    const auto variable = Contains("number as integer @main.kbs");
    const auto procedure = Contains(HasSubstr("show_number"));
    EXPECT_THAT(search("NUMBER"), testing::AllOf(variable, procedure));
    ide.run(Command::searchBeginning);
    EXPECT_THAT(search("NUM"), testing::AllOf(variable, Not(procedure)));
    ide.run(Command::searchMode);
    ide.run(Command::searchMode);
    EXPECT_THAT(search("NUM"), Not(variable));
    EXPECT_THAT(search("NUMBER"), variable);
    ide.run(Command::matchCase);
    EXPECT_THAT(search("NUMBER"), Not(variable));
    ide.restart();
    EXPECT_EQ(app().preferences.search.mode, SearchOptions::wholeWord);
    EXPECT_FALSE(app().preferences.search.matchCase);
}

TEST_F(SearchBarTest, TurnsPagesAndLayouts) {
    const std::vector<std::string> flat = search("e");
    goDownTo("Show all");
    const int count = current().section(' ', 2).remove('.').toInt();
    press(Qt::Key_Return);
    EXPECT_EQ(current(), "Go back...");
    EXPECT_EQ(results().model()->rowCount(), count + 2);
    EXPECT_TRUE(box().screen()->availableGeometry().contains(results().geometry()));
    press(Qt::Key_Left);
    EXPECT_EQ(rows(), flat);

    press(Qt::Key_PageUp);
    EXPECT_THAT(rows(), testing::AllOf(Contains("Platform Items"), Not(Contains("Procedures"))));
    press(Qt::Key_PageUp);
    EXPECT_THAT(rows(), testing::AllOf(Contains("Platform Items"), Contains("Procedures")));
    press(Qt::Key_PageUp);
    EXPECT_EQ(rows(), flat);
    press(Qt::Key_PageDown);
    ide.restart();
    EXPECT_EQ(settingsKey("Preferences").number("UstLayout"), 2);
}

TEST_F(SearchBarTest, EnterGoesToALineOrTheText) {
    search("12");
    press(Qt::Key_Return);
    EXPECT_EQ(GetActiveEditor()->GetCurrentLine(), 11);
    search("use_font");
    press(Qt::Key_Return, Qt::ShiftModifier);
    EXPECT_EQ(GetActiveEditor()->GetCurrentLine(), 5);
    const std::string source = GetActiveEditor()->GetText();
    QTest::keyClick(GetActiveEditor(), Qt::Key_Return); // again
    EXPECT_EQ(GetActiveEditor()->GetCurrentLine(), 11);
    QTest::keyClick(GetActiveEditor(), Qt::Key_Escape);
    ide.run(Command::findNext);
    QTest::keyClick(GetActiveEditor(), Qt::Key_Return, Qt::ShiftModifier);
    EXPECT_EQ(GetActiveEditor()->GetCurrentLine(), 11);
    EXPECT_EQ(GetActiveEditor()->GetText(), source);
    QTest::keyClick(GetActiveEditor(), Qt::Key_Escape);
    QTest::keyClick(GetActiveEditor(), Qt::Key_Return);
    EXPECT_NE(GetActiveEditor()->GetText(), source);
    ide.run(Command::undo);

    search("zzz");
    dialogs.expect("VEXA", [](QWidget& dialog) {
        EXPECT_EQ(labelsOf(dialog), "The specified text was not found.");
        click(dialog, "Always show this message");
        click(dialog, "OK");
    });
    press(Qt::Key_Return);
    EXPECT_EQ(settingsKey("Preferences").number("ShowFindMessage"), 0);
    press(Qt::Key_Return);
    EXPECT_TRUE(eventually([] { return labelsOf(app().frame().status()).contains("text was not found"); }));

    press(Qt::Key_Up, Qt::ControlModifier);
    EXPECT_EQ(box().selectedText(), "12");
    press(Qt::Key_Down, Qt::ControlModifier);
    EXPECT_EQ(box().selectedText(), "zzz");

    search("use_font");
    press(Qt::Key_Return);
    EXPECT_FALSE(labelsOf(app().frame().status()).contains("text was not found"));
    search("zzz");
    EXPECT_TRUE(eventually([&] { // one message flashes at a time
        ide.run(Command::findNext);
        return labelsOf(app().frame().status()).contains("text was not found");
    }));
    EXPECT_TRUE(eventually([line = 1]() mutable { // until the user goes on
        GoToLineInActiveEditor(line = 3 - line);
        return !labelsOf(app().frame().status()).contains("text was not found");
    }));
}

TEST_F(SearchBarTest, EscapeClosesTheResultsAndThenLeavesTheBar) {
    bool isStopped = false;
    app().commands.on(Command::stop, [&] { isStopped = true; });
    search("show");
    press(Qt::Key_Escape);
    EXPECT_FALSE(results().isVisible() || isStopped);
    EXPECT_TRUE(box().hasFocus());
    press(Qt::Key_Down);
    EXPECT_EQ(current(), "Find next show");
    press(Qt::Key_Escape);
    press(Qt::Key_Escape);
    EXPECT_TRUE(GetActiveEditor()->hasFocus() && !isStopped);
}

TEST_F(SearchBarTest, UndoesItsOwnTextAndNotTheSource) {
    GetActiveEditor()->InsertTextBlock("new");
    const std::string source = GetActiveEditor()->GetText();
    search("show");
    ide.run(Command::undo);
    EXPECT_EQ(box().text(), "new"); // the word at the caret, with which it began
    ide.run(Command::redo);
    EXPECT_EQ(box().text(), "show");
    EXPECT_EQ(GetActiveEditor()->GetText(), source);
    ide.run(Command::replace);
    const QWidget& dialog = *app().frame().findChildren<QDialog*>(Qt::FindDirectChildrenOnly).back();
    EXPECT_EQ(widgetNamed<QComboBox>(dialog, "Find what:").currentText(), "show");

    auto& browser = widgetNamed<QLineEdit>(app().frame(), "Search");
    app().frame().activateWindow();
    (void)QTest::qWaitForWindowActive(&app().frame());
    browser.setFocus();
    browser.setText("sys");
    ide.run(Command::find);
    EXPECT_EQ(box().text(), "new");
}

TEST_F(SearchBarTest, StaysQuietWhenAPaneWithTheFocusIsHidden) {
    search("show");
    ShowAssistantPane(true);
    ide.run(Command::chatPane);
    EXPECT_FALSE(results().isVisible());
    EXPECT_TRUE(GetActiveEditor()->hasFocus());
}

TEST_F(SearchBarTest, AddsTheCodeRowsWhenTheBrowserHasFinished) {
    search("mai");
    GetActiveEditor()->InsertTextBlock("Dim main_one As Byte");
    ide.run(Command::resetBrowser);
    QTest::keyClicks(&box(), "n");
    EXPECT_THAT(rows(), ElementsAre("Project Files", "main.kbs"));
    goDownTo("main.kbs");
    EXPECT_TRUE(eventually([] { return testing::Value(rows(), Contains(HasSubstr("main_one"))); }));
    EXPECT_EQ(current(), "main.kbs");
}

TEST(SearchBarInAdvancedMode, HandsItsTextToTheAssistant) {
    AssistedIde ide(advanced);
    ide.run(Command::chatPane);
    ide.run(Command::find);
    QWidget* box = QApplication::focusWidget();
    QTest::keyClicks(box, "6*7");
    QTest::keyClick(box, Qt::Key_Up);
    QTest::keyClick(box, Qt::Key_Return);
    EXPECT_TRUE(isChatShown());
    EXPECT_EQ(lastWord(), "Calculator: 42");
}
