#include "vexa/panes/test/panes.h"

#include "common/look/look.h"
#include "vexa/editor/views/markers.h"
#include "vexa/shell/preferences/colours_page.h"

#include <QScrollBar>

using namespace vexa;
using enum OutputCategory;
using testing::HasSubstr;

namespace {

class OutputWindow : public PanesTest {
protected:
    OutputWindow() { app().frame().pane(Command::outputPane).ShowPane(true); }

    static COutput& output() { return outputWindow(); }
    static int lineWith(std::string_view text) {
        const size_t position = output().text().find(text);
        if (position == std::string::npos) throw std::runtime_error("not in the output:\n" + output().text());
        return output().LineFromPosition(int(position));
    }
    // As it is painted, at the window's right edge.
    static QString colourOf(int line) {
        app().frame().pane(Command::outputPane).ShowPane(true);
        output().text();
        QApplication::processEvents();
        output().scrollToLine(line);
        const int y = output().PointFromPosition(output().PositionFromLine(line)).y();
        return output().viewport()->grab().toImage().pixelColor(output().viewport()->width() - 2, y + 1).name();
    }
    static void printLines(int count) {
        for (int line = 0; line < count; ++line)
            output().Print(text::format("%d\n", line), debugPrint);
        output().text();
    }
    static bool showsEnd() {
        return output().GetFirstVisibleLine() + output().LinesOnScreen() >= output().GetLineCount();
    }
};

}

TEST(OutputLines, TakeTurnsInTheirStripesHoweverTheyArrive) {
    const struct {
        std::vector<std::pair<const char*, OutputCategory>> pieces;
        const char *text, *stripes;
    } cases[] = {
        {{{"a\n", error}}, "a\n", "6 -1 "},
        {{{"a\nb\n", error}, {"c\n", error}}, "a\nb\nc\n", "6 7 6 -1 "},
        {{{"a\n", warning}, {"b\n", error}, {"c\n", plain}, {"d", error}}, "a\nb\nc\nd", "8 6 -1 6 "},
        {{{"a", debugPrint}, {"b\n", message}}, "ab\n", "10 -1 "},
        {{{"a\n", debugPrint}, {"b", debugPrint}, {"c", debugPrint}}, "a\nbc", "0 1 "},
        {{{"a\r\nb\r", debugPrint}, {"\nc\rd", debugPrint}}, "a\nb\nc\nd", "0 1 0 1 "},
        {{{"a\n\n", unused2}, {"", error}}, "a\n\n", "14 15 -1 "},
    };
    for (const auto& [pieces, text, stripes] : cases) {
        OutputLines lines;
        for (const auto& [piece, category] : pieces)
            lines.add(piece, category);
        EXPECT_EQ(lines.takeWaiting().text, text);
        std::string found;
        for (int line = 0; line < lines.count(); ++line)
            found += std::to_string(lines[line].stripe) + " ";
        EXPECT_EQ(found, stripes) << text;
    }
}

TEST(OutputLines, EndByThemselvesWhenAProgramNeverEndsThem) {
    const std::string line(4000, '.');
    OutputLines lines;
    for (int printed = 0; printed < 80; ++printed)
        lines.add(line.substr(0, 100), OutputCategory::debugPrint);
    lines.add("\r\na", OutputCategory::debugPrint); // which makes no empty line
    EXPECT_EQ(lines.takeWaiting().text, line + "\n" + line + "\na");
    EXPECT_EQ(lines.count(), 3);
}

TEST_F(OutputWindow, LeadsFromTheMessagesOfABuildToTheirLines) {
    openPage({{"main.kbs", "#message \"hello\"\n#define A 1\n#define A 2\nSub foo()\nzz = 1\nEnd Sub\n"}});
    EXPECT_FALSE(app().commands.isEnabled(Command::nextResult));
    build();
    const int hello = lineWith("(prj)\\main.kbs(56): message: hello\n"
                               "(prj)\\main.kbs(58): warning C1006: preprocessor redefinition of 'A'\n"
                               "(prj)\\main.kbs(60): error C1013: undeclared identifier 'zz'\n");
    EXPECT_EQ(colourOf(hello), "#cbe7ca");
    EXPECT_EQ(colourOf(hello + 1), "#ffde79");
    EXPECT_EQ(colourOf(hello + 2), "#ffc4c4");

    for (const int line : {56, 58, 60, 56}) {
        QTest::keyClick(&editor(), Qt::Key_F4);
        EXPECT_EQ(place(), text::format("main.kbs:%d", line));
        EXPECT_EQ(editor().markedLines(marker::jumpTarget), std::vector{line - 1});
    }
    EXPECT_EQ(colourOf(hello), "#000080");
    EXPECT_EQ(colourOf(hello + 2), "#ffc4c4");

    const QPoint onError = output().PointFromPosition(output().PositionFromLine(hello + 2) + 9) + QPoint(0, 3);
    QTest::mouseClick(output().viewport(), Qt::LeftButton, {}, onError);
    EXPECT_EQ(output().helpKeyword(), "C1013");
    EXPECT_FALSE(output().isFromC());
    QTest::mouseDClick(output().viewport(), Qt::LeftButton, {}, onError);
    EXPECT_EQ(place(), "main.kbs:60");
    EXPECT_TRUE(editor().hasFocus());
    QTest::keyClick(&output(), Qt::Key_Up);
    EXPECT_EQ(output().helpKeyword(), "");
    QTest::keyClick(&output(), Qt::Key_Return);
    EXPECT_EQ(place(), "main.kbs:58");

    const std::string withShortPaths = output().text();
    app().commands.run(Command::showShortPath, &output());
    EXPECT_EQ(lineWith(folder + "main.kbs(56): message: hello\n"), hello);
    EXPECT_EQ(output().GetCurrentLine(), hello + 1);
    EXPECT_EQ(colourOf(hello), "#cbe7ca");
    EXPECT_EQ(colourOf(hello + 1), "#000080");
    app().commands.run(Command::showShortPath, &output());
    EXPECT_EQ(output().text(), withShortPaths);
}

TEST_F(OutputWindow, ExplainsAnErrorOfTheLinker) {
    openPage({{"main.kbs", "Declare Sub nowhere()\nSub foo()\nnowhere()\nEnd Sub\n"}});
    build();
    output().GotoLine(lineWith("?F:nowhere"));
    const std::string index = files::readText(binFolder() + "/../docs/keywords.txt");
    EXPECT_THAT(index, HasSubstr('\n' + output().helpKeyword() + "=messages.htm#"));
}

TEST_F(OutputWindow, LeadsToErrorsInHeadersPagesAndConditions) {
    openPage();
    const auto firstError = [] {
        build();
        return Ide::run(Command::nextResult) ? place() : output().text();
    };
    for (const auto& [name, wrong] :
         {std::pair("page.kbh", "\nDeclare zz As nothing\n"), {"index.html", "\n<? zz = 1 ?>"}}) {
        const std::string right = files::readText(folder + name);
        files::replace(folder + name, wrong + right);
        EXPECT_EQ(firstError(), std::string(name) + ":2");
        files::replace(folder + name, right);
    }
    com::check(app().project->FindItem("main.kbs")->put_Condition(Bstr("1 +")));
    app().project->SetModifiedFlag();
    EXPECT_EQ(firstError(), "main.kbs:1");
    EXPECT_THAT(output().text(), HasSubstr("main.kbs(0): error C1000: invalid condition: 1 +"));
}

TEST_F(OutputWindow, LeadsToItemsOfEveryKindAndToNothingElse) {
    openPage();
    files::makeFolders(folder + "other");
    files::replace(folder + "other/page.kbh", "");
    const struct {
        std::string line;
        const char *shown, *place;
    } cases[] = {
        {folder + "page.kbh(3) : error C1: x", "(prj)\\page.kbh(3) : error C1: x", "page.kbh:3"},
        {folder + "index.html(9): " + folder + "index.html", nullptr, "index.html:9"},
        {"  " + folder + "style.css(2):  x", "  (prj)\\style.css(2):  x", "style.css:2"},
        {"main.kbs(0): error C1000: invalid condition: 1 +", "main.kbs(0): error C1000: invalid condition: 1 +",
         "main.kbs:1"},
        {fullPathOf(*app().project->FindItem("dates.kbs")) + "(4): x", "(lib)\\dates.kbs(4): x", "dates.kbs:4"},
        {folder + "other.kbs(3): error C1: x", nullptr, nullptr},
        {folder + "other/page.kbh(3): error C1: x", nullptr, nullptr},
        {"/gone/page.kbh(3): error C1: x", nullptr, "page.kbh:3"},
        {"main.kbs: no line", "main.kbs: no line", nullptr},
    };
    for (const auto& [line, shown, expected] : cases) {
        output().Clear();
        output().Print(line.substr(0, line.size() / 2)); // as a device may print it
        output().text();
        output().Print(line.substr(line.size() / 2));
        if (shown) {
            EXPECT_EQ(output().text(), shown);
        }
        EXPECT_EQ(output().JumpToLocation(0), expected != nullptr) << line;
        if (expected) {
            EXPECT_EQ(place(), expected);
        }
    }
}

TEST_F(OutputWindow, SlidesOutForABuildUntilTheUserTypesOn) {
    open({{"main.kbs", "\n"}});
    show("main.kbs");
    app().frame().pane(Command::outputPane).setAtEdge(true);
    EXPECT_FALSE(output().isVisible());
    build();
    EXPECT_TRUE(output().isVisible());
    EXPECT_TRUE(editor().hasFocus());
    QTest::keyClick(&editor(), Qt::Key_Down);
    EXPECT_FALSE(output().isVisible());
}

TEST_F(OutputWindow, AndTheOtherViewsShowTheFocusByTheirFrame) {
    open({{"main.kbs", "\n"}});
    show("main.kbs");
    const std::vector<QWidget*> views{&editor(), &treeOf(Command::filesPane), &output()};
    for (QWidget* focused : views) {
        app().frame().pane(Command::outputPane).ShowPane(true);
        focused->setFocus();
        for (QWidget* view : views)
            EXPECT_EQ(view->grab().toImage().pixelColor(0, 5),
                      view == focused ? look::colours::accent : look::colours::line);
    }
}

TEST_F(OutputWindow, PassesOverFilesWithoutLinesAndShowsTheResult) {
    open({{"a.bin", "x"}, {"a.txt", "x\ny\n"}, {"gone.kbs", ""}});
    files::remove(folder + "gone.kbs");
    output().Print("a.bin(1): x\ngone.kbs(1): x\na.txt(2): y\n");
    printLines(200);
    ide.run(Command::nextResult);
    EXPECT_EQ(place(), "a.txt:2");
    EXPECT_EQ(app().documents.all().size(), 1u);
    EXPECT_LE(output().GetFirstVisibleLine(), 2);
}

TEST_F(OutputWindow, LeadsToTheLinesThatItMeantHoweverTheyMove) {
    open({{"main.kbs", "a\nb\nc\nd\n"}, {"other.kbs", "\n"}});
    show("main.kbs");
    const auto linesShown = [](std::vector<int> results) {
        std::string shown;
        for (const int result : results) {
            output().JumpToLocation(result);
            shown += editor().GetLine(editor().GetCurrentLine()) + ' ';
        }
        return shown;
    };
    output().Print("main.kbs(1): x\nmain.kbs(2): x\nmain.kbs(3): x\nmain.kbs(4): x\n");
    const struct {
        TextRange range;
        const char *text, *shown;
    } edits[] = {
        {{0, 0}, "\n\n", "a b c d "}, {{3, 3}, "\n", "a b c d "}, {{2, 4}, "", "a c c d "},
        {{1, 2}, "", "ab ab c d "},   {{3, 5}, "", "a b b d "},   {{2, 6}, "B\nC\n+\n", "a B C d "},
    };
    for (const auto& [range, text, shown] : edits) {
        editor().edit([&] { editor().ReplaceRange(range, text); });
        EXPECT_EQ(linesShown({0, 1, 2, 3}), shown);
        ide.run(Command::undo);
        EXPECT_EQ(linesShown({0, 1, 2, 3}), "a b c d ");
    }
    const auto threeNext = [this] {
        std::string shown;
        for (int count = 0; count < 3; ++count) {
            ide.run(Command::nextResult);
            shown += editor().GetLine(editor().GetCurrentLine());
        }
        return shown;
    };
    editor().edit([&] { editor().ReplaceRange({0, 4}, ""); });
    EXPECT_EQ(threeNext(), "cdc"); // and not what has moved up
    show("other.kbs");
    insert(0, "\n");
    show("main.kbs");
    ide.run(Command::undo);
    EXPECT_EQ(threeNext(), "dab");
    insert(1, "+\n");
    output().Print("main.kbs(2): x\n");
    EXPECT_EQ(linesShown({1, 4}), "b + ");
    app().documents.closeWithoutAsking(*app().documents.GetActiveDocument());
    EXPECT_EQ(linesShown({0, 1, 2, 3}), "a b c d ");
    insert(1, "+\n");
    ide.run(Command::save);
    ide.run(Command::undo);
    app().documents.closeWithoutAsking(*app().documents.GetActiveDocument());
    EXPECT_EQ(linesShown({0, 1, 2, 3}), "a b c d ");
}

TEST_F(OutputWindow, LetsAScriptsLinesLeadWhereItWants) {
    int jumps = 0;
    output().AppendText("one\ntwo\n", [&] {
        if (++jumps == 3) output().Clear();
        return true;
    });
    for (const int line : {0, 1}) {
        ASSERT_TRUE(ide.run(Command::nextResult));
        EXPECT_EQ(output().markedLines(COutput::resultMarker), std::vector{line});
    }
    ide.run(Command::nextResult);
    EXPECT_EQ(jumps, 3);
    EXPECT_FALSE(ide.run(Command::nextResult));
}

TEST_F(OutputWindow, FollowsItsEndUntilTheUserLooksElsewhere) {
    printLines(100);
    EXPECT_TRUE(showsEnd());
    output().verticalScrollBar()->setValue(10);
    printLines(100);
    EXPECT_EQ(output().GetFirstVisibleLine(), 10);

    app().commands.run(Command::stickToBottom, &output());
    printLines(100);
    EXPECT_TRUE(showsEnd());
    app().frame().resize(app().frame().width(), app().frame().height() / 2);
    QApplication::processEvents();
    printLines(100);
    EXPECT_TRUE(showsEnd());

    const TextRange selected = output().rangeOfLine(output().GetLineCount() - 2);
    output().SetSel(selected);
    printLines(100);
    EXPECT_FALSE(showsEnd());
    EXPECT_EQ(output().GetSelText(), "99");
}

TEST_F(OutputWindow, TakesAnyBytesAndNoKeys) {
    const std::string odd = std::string("\xFF\xC3\0(", 4) + std::string(1 << 20, 'x');
    output().Print(odd, debugPrint);
    output().EnsureTrailingNewline();
    output().EnsureTrailingNewline();
    ASSERT_TRUE(eventually([] { return output().GetLength() > 0; })); // by itself
    QTest::keyClick(&output(), Qt::Key_Backspace);
    QTest::keyClicks(&output(), "a");
    EXPECT_TRUE(output().text() == odd + "\n");
    EXPECT_TRUE(ide.run(Command::clearOutput));
    EXPECT_EQ(output().text(), "");
    EXPECT_FALSE(ide.run(Command::clearOutput));
}

TEST_F(OutputWindow, TellsWhatToFindWhileItHasTheFocus) {
    struct Bar : SearchBar {
        void setText(const std::string& text) override { wanted = text; }
        std::string wanted;
    } bar;
    app().searchBar = &bar;
    open({{"main.kbs", "count = 1\n"}});
    show("main.kbs");
    app().frame().pane(Command::outputPane).ShowPane(true);
    output().Print("undeclared identifier 'z1'\nEnd\n");
    const int end = int(output().text().size());
    const struct {
        QWidget* focused;
        int anchor, caret;
        const char* wanted;
    } cases[] = {
        {&output(), 11, 24, "identifier 'z"}, {&output(), 24, 24, "z1"},    {&output(), 11, 28, "End"},
        {&output(), end, end, "count"},       {&editor(), 11, 24, "count"},
    };
    for (const auto& [focused, anchor, caret, wanted] : cases) {
        output().SetSel(anchor, caret);
        focused->setFocus();
        ide.run(Command::find);
        EXPECT_EQ(bar.wanted, wanted);
    }
    output().setFocus();
    output().SetSel(24, 24);
    app().frame().pane(Command::outputPane).ShowPane(false);
    ide.run(Command::find);
    EXPECT_EQ(bar.wanted, "count");
    app().searchBar = nullptr;
}

TEST_F(OutputWindow, OpensTheSettingsByItsLink) {
    open({{"main.kbs", ""}});
    app().frame().pane(Command::outputPane).ShowPane(true);
    output().PrintTransportHint("No answer");
    EXPECT_EQ(output().text(), "No answer\nTry switching to 'UDP broadcast transport' in the Project Settings Dialog");
    app().commands.run(Command::showShortPath, &output());
    bool isOpened = false;
    app().commands.on(Command::projectSettings, [&] { isOpened = true; });
    QApplication::processEvents();
    QTest::mouseClick(output().viewport(), Qt::LeftButton, {},
                      output().PointFromPosition(output().GetLength() - 20) + QPoint(1, 4));
    EXPECT_TRUE(eventually([&] { return isOpened; }));
}

TEST_F(OutputWindow, FollowsThePreferencesAlsoAfterARestart) {
    printLines(2);
    EXPECT_EQ(colourOf(0), "#fde69f");
    EXPECT_EQ(colourOf(1), "#feefc2");
    applyPage(PreferencesPage::outputColours, [](QWidget& sheet) {
        for (QWidget* part : sheet.findChildren<QWidget*>())
            if (auto* page = dynamic_cast<CPreferencesPageColors*>(part)) page->pick(0x102030);
    });
    applyPage(PreferencesPage::output, [](QWidget& sheet) { click(sheet, "Enable color highlighting"); });
    EXPECT_EQ(colourOf(0), "#102030");

    ide.quit();
    EXPECT_EQ(settingsKey("Preferences/Colors").number("Output background"), 0x302010);
    ide.start();
    printLines(1);
    EXPECT_EQ(colourOf(0), "#102030");
    applyPage(PreferencesPage::output, [](QWidget& sheet) { click(sheet, "Defaults"); });
    EXPECT_EQ(colourOf(0), "#fde69f");
}
