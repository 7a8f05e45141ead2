#include "vexa/panes/test/panes.h"

#include "system/properties.h"
#include "vexa/panes/searching/file_search.h"
#include "vexa/panes/searching/find_in_files.h"
#include "vexa/panes/searching/unused_items.h"

#include <QComboBox>
#include <thread>

using namespace vexa;
using namespace std::literals;
using testing::HasSubstr;

namespace {

const std::string advice = " To open locations, double-click on results or press F4 to advance through the list.\n";

class Searching : public PanesTest {
protected:
    static std::string found(const std::string& text, const std::string& patterns = "") {
        CFindInFilesDlg::Search(text, {}, patterns);
        const std::string all = outputWindow().text();
        const size_t start = all.find('\n') + 1;
        return all.substr(start, all.rfind('\n', all.size() - 2) + 1 - start);
    }
};

// Takes so long over the first hit that the search looks for events.
struct SlowOutput : Output {
    void Print(std::string_view text, OutputCategory category) override {
        if (category == OutputCategory::match1 && hits++ == 0) std::this_thread::sleep_for(60ms);
        last = text;
    }
    int hits = 0;
    std::string last;
};

}

TEST(FilePatterns, NameTheEndingsOfPaths) {
    const std::pair<const char*, const char*> cases[] = {
        {"*.kbs;*.kh", "a.KBS b.kh "}, {",*.kh;;*.kc,", "b.kh c.kc "}, {"*", "a.KBS b.kh c.kc d "},
        {"*.*", "a.KBS b.kh c.kc d "}, {"", "a.KBS b.kh c.kc d "},     {"*,*.kc", "c.kc "},
        {"/w/b.kh", "b.kh "},          {"/long/w/b.kh", ""},           {" *.kc , *.kh ; ", "b.kh c.kc "},
        {"* , *.kc", "c.kc "},         {" ", "a.KBS b.kh c.kc d "},
    };
    for (const auto& [patterns, expected] : cases) {
        std::string matching;
        for (const std::string name : {"a.KBS", "b.kh", "c.kc", "d"})
            if (MatchesFilePattern("/w/" + name, parseFilePatterns(patterns))) matching += name + " ";
        EXPECT_EQ(matching, expected) << patterns;
    }
}

TEST(SearchLines, ReportsEachLineOnceUnderItsNumber) {
    const struct {
        const char* text;
        TextSearch::Options options;
        const char* lines;
    } cases[] = {
        {"count count count\n\ncount", {}, "1:count count count|3:count|"},
        {"\t Count \r\n\r\nx\rcount\r\n", {}, "1:Count|4:count|"},
        {"Count\ncount\n", {.matchCase = true}, "2:count|"},
        {"counter\n_count\ncounter+count\n", {.wholeWord = true}, "3:counter+count|"},
        {"", {}, ""},
    };
    for (const auto& [text, options, expected] : cases) {
        std::string lines;
        searchLines(text, TextSearch("count", options), [&](int number, std::string_view line) {
            lines += text::format("%d:%s|", number, line);
            return true;
        });
        EXPECT_EQ(lines, expected) << text;
    }
}

TEST_F(Searching, ListsTheLinesOfAllFilesAndRemembersWhatWasAsked) {
    openPage();
    editor().SetSel(0, 0);
    DialogAnswers answers;
    answers.expect("Find in Files", [](QWidget& dialog) {
        auto& text = widgetNamed<QComboBox>(dialog, "Find what:");
        click(dialog, "Find");
        ASSERT_TRUE(dialog.isVisible());
        text.setEditText("visits");
        click(dialog, "Whole words only");
        click(dialog, "Find");
    });
    ide.run(Command::findInFiles);
    EXPECT_EQ(outputWindow().text(), "Searching for 'visits' in *.*...\n"
                                     "  (prj)\\main.kbs(7):  Public Dim visits As Word\n"
                                     "  (prj)\\index.html(9):  visits = visits + 1\n"
                                     "  (prj)\\index.html(26):  <p>This is visit number <? put(str(visits)) ?>.</p>\n"
                                     "  (prj)\\page.kbh(3):  Declare visits As Word\n"
                                     "Found 4 matching line(s)." +
                                         advice);
    EXPECT_EQ(outputWindow().markedLines(2), (std::vector{1, 4}));
    EXPECT_EQ(outputWindow().markedLines(4), std::vector{2});
    EXPECT_EQ(outputWindow().markedLines(5), std::vector{3});

    found("margin");
    EXPECT_THAT(outputWindow().text(), HasSubstr("Searching for 'margin' in all files...\n"));
    EXPECT_THAT(found("margin", "*.css"), HasSubstr("(prj)\\style.css("));
    ide.run(Command::nextResult);
    EXPECT_THAT(editor().GetLine(editor().GetCurrentLine()), HasSubstr("margin"));

    ide.quit();
    ide.start();
    open({{"main.kbs", ""}});
    answers.expect("Find in Files", [](QWidget& dialog) {
        EXPECT_EQ(widgetNamed<QComboBox>(dialog, "Find what:").currentText(), "visits");
        EXPECT_EQ(widgetNamed<QComboBox>(dialog, "In file types:").count(), 8);
        EXPECT_TRUE(widgetNamed(dialog, "Whole words only").isChecked());
        click(dialog, "Find");
    });
    app().preferences.CanClearOutput = false;
    outputWindow().Print("before\n");
    ide.run(Command::findInFiles);
    EXPECT_EQ(outputWindow().text(), "before\n\nSearching for 'visits' in *.*...\nNo matches found.\n");
}

TEST_F(Searching, ReadsWhatTheUserWouldSee) {
    open({{"open.txt", "old"}, {"turkish.txt", "\xDE\xFD\0 end"s}, {"data.bin", "start\0end"s}, {"gone.kbs", "old"}});
    com::check(app().project->FindItem("turkish.txt")->put_Format(Bstr("1254")));
    files::remove(folder + "gone.kbs");
    show("open.txt");
    editor().edit([] { editor().SetText("\nnew"); });

    EXPECT_EQ(found("old"), "");
    EXPECT_EQ(found("new"), "  (prj)\\open.txt(2):  new\n");
    EXPECT_EQ(found("şı"), "  (prj)\\turkish.txt(1):  Şı\0 end\n"s);
    EXPECT_EQ(found("end"), found("şı"));
    EXPECT_EQ(found("start"), "  (prj)\\data.bin(1):  start\n");
}

TEST_F(Searching, LeadsToEachOfSeveralFilesOfOneName) {
    for (const char* name : {"demo/a", "demo/b"})
        files::makeFolders(ide.home / name);
    open({{"a/pump.kbs", "Dim speed1 As Byte\n"}, {"b/pump.kbs", "Dim speed2 As Byte\n"}});
    for (const auto& search :
         {+[] { CFindInFilesDlg::Search("speed", {}, ""); }, +[] { CFindUnusedItemsDlg::search({}); }}) {
        search();
        for (const char* name : {"a/pump.kbs", "b/pump.kbs"}) {
            ide.run(Command::nextResult);
            EXPECT_EQ(app().documents.GetActiveDocument()->path(), folder + name);
        }
    }
}

TEST_F(Searching, IsStoppedByEscapeOrTheProjectsEndAndTakesNoOtherKey) {
    open({{"a.txt", "x\nx\nx\n"}});
    show("a.txt");
    int stops = 0;
    app().commands.on(Command::stop, [&] { ++stops; });
    const auto press = [](Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        return [=] { QTest::keyClick(&editor(), key, modifiers); };
    };
    const std::pair<std::function<void()>, int> cases[] = {
        {press(Qt::Key_A), 3},
        {press(Qt::Key_Escape), 1},
        {press(Qt::Key_Pause, Qt::ControlModifier), 1},
        {[] { app().projects->CloseProject(); }, 1},
    };
    for (const auto& [meanwhile, hits] : cases) {
        EXPECT_EQ(editor().GetText(), "x\nx\nx\n");
        SlowOutput output;
        Output* window = std::exchange(app().output, &output);
        QTimer::singleShot(0, meanwhile);
        CFindInFilesDlg::Search("x", {}, "");
        app().output = window;
        EXPECT_EQ(output.last, text::format("Found %d matching line(s).%s", hits, advice));
    }
    EXPECT_EQ(stops, 0);
}

TEST_F(Searching, ListsWhatNothingUses) {
    openPage({{"main.kbs", "Dim g As Byte\nSub idle(argument As Byte)\nDim spare As Byte\nEnd Sub\n"},
              {"page.kbh", "Type pair\nfirst As Byte\nEnd Type\n"}});
    DialogAnswers answers;
    answers.expect("Find Unused Items", [](QWidget& dialog) { click(dialog, "Find"); });
    ide.run(Command::findUnusedItems);
    EXPECT_EQ(outputWindow().text(), "Searching for unused project items...\n"
                                     "\nGlobals [1]\n\t(prj)\\main.kbs(56): g\n\n"
                                     "\nFunctions [1]\n\t(prj)\\main.kbs(57): idle\n\n"
                                     "\nLocals [1]\n\t(prj)\\main.kbs(58): spare\n\n"
                                     "\nTypes [1]\n\t(prj)\\page.kbh(6): pair\n\n"
                                     "\nFound 4 unused project items." +
                                         advice);
    ide.run(Command::nextResult);
    EXPECT_EQ(place(), "main.kbs:56");

    answers.expect("Find Unused Items", [](QWidget& dialog) {
        for (const char* button : {"Globals", "Functions", "Types", "Find"})
            click(dialog, button);
    });
    ide.run(Command::findUnusedItems);
    EXPECT_THAT(outputWindow().text(), HasSubstr("...\n\nLocals [1]\n\t(prj)\\main.kbs(58): spare\n\n\nFound 1 "));
}

TEST_F(Searching, ListsUnusedItemsOfCFileByFileAndNoEventHandler) {
    open({{"b.kc", "int late;\nvoid on_sys_init() { int inHandler; }\nvoid idle(int argument) {}\n"},
          {"a.kc", "int second;\nint first;\n"}});
    CFindUnusedItemsDlg::search({});
    EXPECT_EQ(outputWindow().text(),
              "Searching for unused project items...\n"
              "\nGlobals [3]\n\t(prj)\\a.kc(1): second\n\n\t(prj)\\a.kc(2): first\n\n\t(prj)\\b.kc(1): late\n\n"
              "\nFunctions [1]\n\t(prj)\\b.kc(3): idle\n\n"
              "\nFound 4 unused project items." +
                  advice);
    EXPECT_EQ(outputWindow().markedLines(14), std::vector{7});
}

TEST_F(Searching, CountsWhatOnlyAPageUses) {
    open({{"main.kbs", "Public Dim shared As Byte\nDim hidden As Byte\n"},
          {"page.kbh", "Type pair\nfirst As Byte\nEnd Type\n"},
          {"index.html", "<?\nInclude \"page.kbh\"\nDeclare shared As Byte\nDim hidden As pair\n"
                         "hidden.first = shared\n?>"}});
    CFindUnusedItemsDlg::search({});
    EXPECT_THAT(outputWindow().text(), HasSubstr("...\n\nGlobals [1]\n\t(prj)\\main.kbs(2): hidden\n\n\nFound 1 "));
}

TEST_F(Searching, CountsWhatAnotherFileUsesUnderTheSameName) {
    open({{"main.kbs", "Public Dim Total As Long\n"},
          {"shared.kbh", "Declare total As Long\n"},
          {"user.kbs", "Include \"shared.kbh\"\nSub on_sys_init()\ntotal = 1\nEnd Sub\n"},
          {"a.kc", "enum Key { START, STOP };\nenum Idle { NEVER };\nstatic int state = START;\nint* a() { return "
                   "&state; }\n"},
          {"b.kc", "static int state;\nint* a();\nvoid on_sys_timer() { extern long total; total = *a(); }\n"}});
    CFindUnusedItemsDlg::search({});
    EXPECT_EQ(outputWindow().text(), "Searching for unused project items...\n"
                                     "\nGlobals [1]\n\t(prj)\\b.kc(1): state\n\n"
                                     "\nTypes [1]\n\t(prj)\\a.kc(2): Idle\n\n"
                                     "\nFound 2 unused project items." +
                                         advice);
}
