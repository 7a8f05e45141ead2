#include "vexa/editor/test/editing.h"

#include <QLineEdit>
#include <QScrollBar>
#include <QTextBrowser>

using namespace vexa;

using Finding = Editing;

TEST_F(Finding, GoesRoundTheText) {
    open({{"notes.txt", ""}});
    set("a1 |A2 a3");
    for (const char* expected : {"a1 ^A|2 a3", "a1 A2 ^a|3", "^a|1 A2 a3"}) {
        EXPECT_TRUE(editor().FindNext("a", {}));
        EXPECT_EQ(shown(), expected);
    }
    for (const char* expected : {"a1 A2 ^a|3", "^a|1 A2 a3"}) {
        EXPECT_TRUE(editor().FindPrevious("a", {.matchCase = true}));
        EXPECT_EQ(shown(), expected);
    }
    EXPECT_FALSE(editor().FindNext("a", {.wholeWord = true}));
    EXPECT_EQ(shown(), "^a|1 A2 a3");
    EXPECT_TRUE(editor().HasIndicator(indicator::hit, 0) && !editor().HasIndicator(indicator::hit, 6));
    type("\x06");
    EXPECT_TRUE(eventually([] { return !editor().HasIndicator(indicator::hit, 0); }));
}

TEST_F(Finding, ReplacesInsideARangeThatMovesWithTheText) {
    open({{"notes.txt", ""}});
    const struct {
        const char *before, *wanted, *replacement;
        bool inSelection;
        int count;
        const char* after;
    } cases[] = {
        {"|x x x", "x", "xxx", false, 3, "|xxx xxx xxx"},
        {"^x x| x", "x", "xxx", true, 2, "^xxx xxx| x"},
        {"^xx xx| xx", "xx", "", true, 2, "^ | xx"},
        {"|x", "", "y", false, 0, "|x"},
    };
    for (const auto& [before, wanted, replacement, inSelection, count, after] : cases) {
        set(before);
        const std::string original = editor().GetText();
        EXPECT_EQ(editor().ReplaceAll(wanted, replacement, {}, inSelection), count);
        EXPECT_EQ(shown(), after);
        ide.run(Command::undo);
        EXPECT_EQ(editor().GetText(), original);
    }

    using enum Editor::ReplaceStep;
    set("a |a");
    const std::pair<Editor::ReplaceStep, const char*> steps[] = {
        {selected, "a ^a|"}, {replacedAndFound, "^a| bb"}, {replacedLast, "^bb| bb"}, {notFound, "^bb| bb"}};
    for (const auto& [step, after] : steps) {
        EXPECT_EQ(editor().FindNextForReplace("a", "bb", {}), step);
        EXPECT_EQ(shown(), after);
    }
}

// With the rows of a table in which only the middle column is selected.
TEST_F(Finding, ReplacesInARectangleOnly) {
    open({{"notes.txt", ""}});
    const std::string table = "1,1,1\n0,0,0\n1,\n0,0,0\n1,1,1\n";
    const int topLeft = 2, topRight = 3, bottomLeft = 23, bottomRight = 24;
    for (const auto& [anchor, caret] :
         {std::pair(topLeft, bottomRight), {bottomRight, topLeft}, {topRight, bottomLeft}}) {
        editor().load(table);
        editor().send(Editor::SCI_SETRECTANGULARSELECTIONANCHOR, anchor);
        editor().send(Editor::SCI_SETRECTANGULARSELECTIONCARET, caret);
        const std::tuple<const char*, const char*, int, const char*> steps[] = {
            {"1", "high", 2, "1,high,1\n0,0,0\n1,\n0,0,0\n1,high,1\n"},
            {"0", "low", 2, "1,high,1\n0,low,0\n1,\n0,low,0\n1,high,1\n"},
            {"1", "", 0, "1,high,1\n0,low,0\n1,\n0,low,0\n1,high,1\n"},
        };
        for (const auto& [wanted, replacement, count, after] : steps) {
            EXPECT_EQ(editor().ReplaceAll(wanted, replacement, {}, true), count);
            EXPECT_EQ(editor().GetText(), after);
        }
        ide.run(Command::undo);
        ide.run(Command::undo);
        EXPECT_EQ(editor().GetText(), table);
    }
}

TEST_F(Finding, ProposesTheWordWhereADeletedColumnWas) {
    open({{"main.kbs", ""}});
    set("\td|isplay.usefont()\r\nEnd Sub\r\n");
    for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Right, Qt::Key_Right})
        press(key, Qt::AltModifier | Qt::ShiftModifier);
    type("\x7F\x7F");
    EXPECT_EQ(editor().GetText(), "\tdlay.usefont()\r\nEnd S\r\n");
    EXPECT_EQ(editor().selectionOrWord(), "S");
}

TEST_F(Finding, TheHelpTellsADirectiveFromAWord) {
    open({{"main.kc", ""}});
    for (const auto& [text, keyword] : {std::pair{" #i|f(1)\n#endif\n", "#if"},
                                        {"# define| N 5", "#define"},
                                        {"|#else", "#else"},
                                        {"<? #incl|ude \"a.kh\" ?>", "#include"},
                                        {" i|f (1) {}\n", "if"}}) {
        set(text);
        ide.run(Command::contextHelp);
        const QWidget& help = *app().frame().findChild<QTextBrowser*>()->window();
        EXPECT_EQ(widgetNamed<QLineEdit>(help, "Keyword").selectedText(), keyword);
    }
}

TEST_F(Finding, TheDialogReportsAndRemembers) {
    open({{"main.kbs", ""}});
    set("^x=1\nx|=1\nx=1\n");
    ide.run(Command::replace);
    const QWidget& dialog = *app().frame().findChildren<QDialog*>(Qt::FindDirectChildrenOnly).back();
    EXPECT_EQ(widgetNamed<QComboBox>(dialog, "Find what:").currentText(), "x");
    EXPECT_FALSE(widgetNamed(dialog, "Find Next").isEnabled());
    widgetNamed<QComboBox>(dialog, "Replace with:").setEditText("xx");
    click(dialog, "Match case");

    DialogAnswers answers;
    answers.expect("Replace", "2 occurrences of the following text were found and replaced:\n\n\"x\"", "OK");
    click(dialog, "Replace All");
    EXPECT_EQ(editor().GetText(), "xx=1\nxx=1\nx=1\n");

    click(dialog, "Whole file");
    widgetNamed<QComboBox>(dialog, "Find what:").setEditText("X");
    answers.expect("Replace", "Could not find the following text:\n\n\"X\"", "OK");
    click(dialog, "Find Next");
    app().documents.closeWithoutAsking();
    answers.expect("Replace", "No document is currently open.", "OK");
    click(dialog, "Replace");
    click(dialog, "Cancel");
    EXPECT_EQ(settingsKey("Replace").number("MatchCase"), 1);
}

TEST_F(Finding, MatchesAreMarkedInEveryEditorUntilEscape) {
    open({{"main.kbs", "' Needle\n" + lines(200)}, {"notes.txt", "a needle"}});
    const auto greenOnScrollBar = [] {
        const QImage bar = editor().verticalScrollBar()->grab().toImage();
        int rows = 0;
        for (int y = 0; y < bar.height(); ++y)
            rows += bar.pixelColor(2, y) == Qt::green;
        return rows;
    };
    editor().HighlightMatches(" needle ");
    EXPECT_TRUE(editor().HasIndicator(indicator::match, 2));
    EXPECT_FALSE(editor().HasIndicator(indicator::match, 1));
    EXPECT_EQ(greenOnScrollBar(), 5);
    show("notes.txt");
    EXPECT_TRUE(editor().HasIndicator(indicator::match, 2));
    press(Qt::Key_Escape);
    EXPECT_FALSE(editor().HasIndicator(indicator::match, 2));
    show("main.kbs");
    EXPECT_FALSE(editor().HasIndicator(indicator::match, 2));
    EXPECT_EQ(greenOnScrollBar(), 0);
}

TEST_F(Finding, JumpsAreCentredAndRetraced) {
    open({{"main.kbs", lines(300)}, {"other.kbs", lines(300)}});
    DialogAnswers answers;
    answers.expect("Go to Line", [](QWidget& dialog) {
        QTest::keyClicks(&widgetNamed<QLineEdit>(dialog, "Line number (1 - 301):"), "1x50\r");
    });
    ide.run(Command::goToLine);
    EXPECT_EQ(editor().GetCurrentLine(), 149);
    EXPECT_EQ(editor().GetFirstVisibleLine(), 149 - editor().LinesOnScreen() / 2);
    editor().viewport()->repaint();

    app().documents.ShowSourceLine("other.kbs", 200, {.centre = true});
    EXPECT_EQ(editor().GetFirstVisibleLine(), 200 - editor().LinesOnScreen() / 2);
    ide.run(Command::goBack);
    EXPECT_EQ(document().title(), "main");
    EXPECT_EQ(editor().GetCurrentLine(), 149);
    ide.run(Command::goForward);
    EXPECT_EQ(editor().GetCurrentLine(), 200);
}
