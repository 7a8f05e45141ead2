#include "vexa/editor/assistance/completion_list.h"
#include "vexa/editor/assistance/snippets.h"
#include "vexa/editor/control/source_edit_ctrl.h"
#include "vexa/editor/dialogs/watch_entry_dialog.h"
#include "vexa/editor/test/assisting.h"

#include <QComboBox>
#include <random>

namespace vexa {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

TEST(CompletionList, OrdersAndNarrowsDown) {
    const auto entry = [](const char* name, bool isMember = false) {
        return CompletionEntry{name, CodeImage::none, nullptr, isMember, isMember};
    };
    CompletionList list({entry("beta"), entry("ZED", true), entry("Bar"), entry("BEE", true), entry("alpha"),
                         entry("beta"), entry("ZED")});
    EXPECT_TRUE(list.endsLeadingGroup(1));
    EXPECT_FALSE(list.endsLeadingGroup(0));
    const std::pair<const char*, const char*> steps[] = {
        {"", "ZED BEE alpha Bar beta "}, {"b", "BEE Bar [beta] "}, {"bA", "[Bar] "}, {"bax", "Bar "},
        {"Be", "[BEE] beta "},
    };
    for (const auto& [prefix, expected] : steps) {
        const auto selected = list.filter(prefix);
        std::string rows;
        for (int row = 0; row < list.size(); ++row)
            rows += text::format(row == selected ? "[%s] " : "%s ", list[row].name);
        EXPECT_EQ(rows, expected) << prefix;
    }
    EXPECT_EQ(list.singleMatch("AL")->name, "alpha");
    EXPECT_FALSE(list.singleMatch("b"));

    CompletionList ofBasic({entry("mod"), entry("MODE_ON", true)}, EKvLang_Basic);
    EXPECT_EQ(ofBasic.filter("mo"), 0);
    EXPECT_EQ(ofBasic.filter("mod"), 1);
}

TEST(CompletionList, GivesUpNoWholeWordForALongerOne) {
    const std::vector<std::string> names = {"length", "len", "LENGTHY", "on_key"};
    const struct {
        EKvLang language;
        const char *word, *selected;
    } cases[] = {
        {EKvLang_C, "len", "len"},        {EKvLang_C, "le", "length"},         {EKvLang_C, "lengthy", "LENGTHY"},
        {EKvLang_C, "ON", "none"},        {EKvLang_C, "on", "on_key"},         {EKvLang_HtmlC, "ON", "none"},
        {EKvLang_Basic, "LEN", "len"},    {EKvLang_Basic, "Length", "length"}, {EKvLang_Basic, "on", "none"},
        {EKvLang_Basic, "on_", "on_key"},
    };
    for (const auto& [language, word, selected] : cases) {
        std::vector<CompletionEntry> entries;
        for (const std::string& name : names)
            entries.push_back({name, CodeImage::none, nullptr, false, true});
        CompletionList list(std::move(entries), language, {"ON"});
        const auto row = list.filter(word);
        EXPECT_EQ(row ? list[*row].name : "none", selected) << word;
    }
}

TEST(Snippet, TakesIndentationLineEndsAndTheLastMark) {
    const std::pair<const char*, const char*> cases[] = {
        {"\n\t@\nend if", "\r\n\t\t|\r\n\tend if"},
        {"a@b@c", "ab|c"},
        {"\ncase @@:", "\r\n\tcase |list:"},
        {"()", "()|"},
    };
    for (const auto& [pattern, expected] : cases) {
        Snippet snippet = expandSnippet(pattern, "\r\n", "\t");
        EXPECT_EQ(snippet.text.insert(size_t(snippet.caret), snippet.opensCompletion ? "|list" : "|"), expected);
    }
}

using Completing = Assisting;

TEST_F(Completing, LeadsThroughACall) {
    open({{"main.kbs", ""}});
    type("Sub s\n");
    ASSERT_EQ(shown(), "Sub s()\n\t|\nend sub");
    type("lamp.");
    EXPECT_EQ(awaitList(), "channel greenline play redline");
    type("p");
    EXPECT_EQ(listed(), "[play]");
    EXPECT_THAT(awaitTip(), StartsWith("syscall lamp.play("));
    type("\n");
    EXPECT_EQ(shown(), "Sub s()\n\tlamp.play(|\nend sub");
    EXPECT_FALSE(list());
    EXPECT_THAT(awaitTip(), StartsWith("syscall lamp.play("));

    type("\"-\", ");
    EXPECT_EQ(awaitList(2), "false true");
    EXPECT_EQ(list()->viewport()->height(), 10 * list()->sizeHintForRow(0));
    EXPECT_EQ(tip(), "");
    turnWheelDown({});
    EXPECT_GT(list()->indexAt({5, 5}).row(), 0);
    EXPECT_EQ(editor().GetFirstVisibleLine(), 0);
    press(Qt::Key_Down), press(Qt::Key_Down), type(" )");
    EXPECT_EQ(shown(), "Sub s()\n\tlamp.play(\"-\", true )|\nend sub");
    awaitAnswers();
    EXPECT_EQ(tip() + listed(), "");
}

TEST_F(Completing, OffersWhatThePlaceAsksFor) {
    open({{"main.kbs", ""}, {"tools.kbh", ""}});
    const std::string head = "Enum mood\nsad\nglad\nEnd Enum\nType spot\ny As Byte\nx As Byte\nEnd Type\n"
                             "Dim m As mood\nDim p As spot\nSub s()\n";
    const struct {
        const char *keys, *first;
    } cases[] = {{"m = ", "sad glad"}, {"p.", "y x"}, {"Dim x As ", "boolean byte"}, {"lamp.pl", "[play]"}};
    for (const auto& [keys, first] : cases) {
        set(head + "|\nEnd Sub\n");
        type(keys);
        EXPECT_EQ(awaitList(2), first) << keys;
        if (keys[0] == 'D') {
            EXPECT_THAT(listed(), testing::AllOf(HasSubstr(" mood "), HasSubstr(" spot ")));
        }
        press(Qt::Key_Escape);
        EXPECT_FALSE(list());
    }
    for (const char* keys : {"p = ", "lamp.\b", "lamp.\n"}) {
        set(head + "|\nEnd Sub\n");
        type(keys);
        awaitAnswers();
        EXPECT_EQ(listed(), "") << keys;
    }
    set("|\n");
    type("Include \"t");
    EXPECT_EQ(awaitList(), "[tools.kbh]");
    type("\n");
    EXPECT_EQ(shown(), "Include \"tools.kbh\"|\n");
    set("|");
    type("Dim x As word");
    EXPECT_THAT(awaitList(), HasSubstr("[word]"));
    type("\n");
    EXPECT_EQ(shown(), "Dim x As word\n|");
    for (const char* value : {"glad", "5"}) {
        set(head + "|\n\nEnd Sub\n");
        type("m = ");
        EXPECT_EQ(awaitList(2), "sad glad");
        type(value);
        press(Qt::Key_Down); // nothing is left to choose
        EXPECT_EQ(shown(), head + "m = " + value + "\n|\nEnd Sub\n");
    }
    set(head + "p.a|\nEnd Sub\n");
    ide.run(Command::autoComplete);
    EXPECT_EQ(awaitList(), "y x");
    press(Qt::Key_Down);
    type("\n");
    EXPECT_EQ(shown(), head + "p.y|\nEnd Sub\n");
    set(head + "q = p.|yy + 1\nEnd Sub\n");
    ide.run(Command::autoComplete);
    EXPECT_EQ(awaitList(), "y x");
    type("x\n");
    EXPECT_EQ(shown(), head + "q = p.x| + 1\nEnd Sub\n");
}

TEST_F(Completing, LeavesWhatWasTypedOut) {
    open({{"main.kc", ""}, {"main.kbs", ""}});
    const struct {
        const char *file, *head, *keys, *after;
    } cases[] = {
        {"main.kc", "struct B { int length; int len; } b;\nvoid f() {\n", "b.len = 0;", "b.len = 0;"},
        {"main.kc", "bool ok, t, f;\nvoid g() {\n", "ok = t && f;", "ok = t && f;"},
        {"main.kc", "void f() {\n", "display.textalign = ALIGN_TOP;", "display.textalign = ALIGN_TOP;"},
        {"main.kc", "#define ON 1\nenum mode { off } m;\nvoid on_x() {}\nvoid f() {\n", "m = ON;", "m = ON;"},
        {"main.kc", "string s;\nvoid f() {\n", "s = str(display.width);", "s = str(display.width);"},
        {"main.kbs", "#define quick 1\nEnum mode\nquickest\nEnd Enum\nDim m As mode\nSub s()\n", "m = Quick ",
         "m = Quick "},
        {"main.kbs", "Dim ok As Boolean\nSub s()\n", "ok = True ", "ok = True "},
        {"main.kc", "enum mode { quick } m;\nvoid f() {\n", "m = // qu ", "m = // qu "},
        {"main.kc", "", "void f()\n{\nswitch (1)\n{\n}\n}", "void f()\n{\n\tswitch (1)\n\t{\n\t}\n}"},
        {"main.kc", "", "struct s\nint x;\n};", "struct s\n{\n\tint x;\n};"},
        {"main.kc", "", "struct s\n{\nint x;\n};", "struct s\n{\n\tint x;\n};"},
    };
    for (const auto& [file, head, keys, after] : cases) {
        show(file);
        for (const bool waits : {false, true}) {
            set(std::string(head) + "|\n");
            for (const char key : std::string_view(keys)) {
                type({&key, 1});
                if (!waits) continue;
                VARIANT_BOOL isIdle = VARIANT_FALSE;
                app().browser->Wait(1000, &isIdle);
            }
            EXPECT_EQ(shown(), std::string(head) + after + "|\n") << waits;
        }
    }
}

TEST_F(Completing, EndsABlockOfCodeOnce) {
    open({{"main.kbs", ""}, {"index.html", ""}, {"main.kc", ""}});
    const struct {
        const char *file, *before, *after;
    } cases[] = {
        {"main.kbs", "Sub s()\n    x = 1\n\tIf x Then|\n    x = 2\nEnd Sub\n",
         "Sub s()\n    x = 1\n\tIf x Then\n\t\t|\n\tend if\n    x = 2\nEnd Sub\n"},
        {"main.kbs", "Sub s()\n    If x Then|\n\tEnd If\nEnd Sub\n",
         "Sub s()\n    If x Then\n\t|\n\tEnd If\nEnd Sub\n"},
        {"main.kbs", "Sub s()\n    While x|\n\t  x = 1\n\tWend\nEnd Sub\n",
         "Sub s()\n    While x\n\t  |\n\t  x = 1\n\tWend\nEnd Sub\n"},
        {"main.kbs", "Dim x 'a|\n      'note\n", "Dim x 'a\n|\n      'note\n"},
        {"main.kbs", "Sub s() ' a|\n\t' b\n\tx = 1\nEnd Sub\n", "Sub s() ' a\n\t|\n\t' b\n\tx = 1\nEnd Sub\n"},
        {"main.kc", "void f()\n{\t// a|\n\t// b\n\tx = 1;\n}\n", "void f()\n{\t// a\n\t|\n\t// b\n\tx = 1;\n}\n"},
        {"main.kbs", "Sub s()\n  Do|\nEnd Sub\n", "Sub s()\n  Do\n  \t|\n  loop\nEnd Sub\n"},
        {"main.kbs", "Sub s()\nIf x = 1 ' note|\nEnd Sub\n", "Sub s()\nIf x = 1 ' note\n|\nEnd Sub\n"},
        {"main.kbs", "Sub s()\nIf x Then ' note|\nEnd Sub\n", "Sub s()\nIf x Then ' note\n\t|\nend if\nEnd Sub\n"},
        {"main.kbs", "Sub s()\nIf x Then ' no|te\nEnd Sub\n", "Sub s()\nIf x Then ' no\n|te\nEnd Sub\n"},
        {"index.html", "<p>\n<? If x = 1 Then ?>|\n", "<p>\n<? If x = 1 Then ?>\n|\n"},
        {"index.html", "<p>\n<? For i = 1 To 3 ?> <b>|\n", "<p>\n<? For i = 1 To 3 ?> <b>\n|\n"},
        {"index.html", "<p>\n<?\nIf x = 1 Then|\n?>\n", "<p>\n<?\nIf x = 1 Then\n\t|\nend if\n?>\n"},
        {"index.html", "<? If x = 1 Then| ?>\n", "<? If x = 1 Then\n\t|\nend if\n?>\n"},
        {"main.kbs", "Sub t()| Sub s()\nEnd Sub\n", "Sub t()\n\t|\nend sub\nSub s()\nEnd Sub\n"},
        {"main.kbs", "Sub s()\n\tFor i = 1 To 3|DoEvents\nEnd Sub\n",
         "Sub s()\n\tFor i = 1 To 3\n\t\t|\n\tnext\n\tDoEvents\nEnd Sub\n"},
        {"main.kc", "void t()|void s()\n{\n}\n", "void t()\n{\n\t|\n}\nvoid s()\n{\n}\n"},
    };
    for (const auto& [file, before, after] : cases) {
        show(file);
        set(before);
        type("\n");
        EXPECT_EQ(shown(), after);
    }
}

TEST_F(Completing, EndsNoBlockWithTextOfAPage) {
    open({{"index.html", ""}});
    for (const auto& [typed, after] :
         {std::pair{"<? If a Then\n?>b<? End If ?>", "<? If a Then\n\t?>b<? End If ?>|\n<p>"},
          std::pair{"<? If a Then\nIf b Then\n?>", "<? If a Then\n\tIf b Then\n\t\t?>|\n<p>"},
          std::pair{"<? If a Then\nb = 1\nEnd If\n?>", "<? If a Then\n\tb = 1\n\tEnd If\n\t?>|\n<p>"},
          std::pair{"<? If a Then\nb = 1\x0E\n?>", "<? If a Then\n\tb = 1\nend if\n?>|\n<p>"},
          std::pair{"\t<b>\x02\x02\x02<? Do\n?>", "\t<? Do\n\t\t?>|\n\t<b>\n<p>"}}) {
        set("|\n<p>");
        type(typed);
        EXPECT_EQ(shown(), after);
    }
}

TEST_F(Completing, OpenedByTypingTakesNothingFromBehindTheCaret) {
    open({{"main.kbs", ""}, {"main.kc", ""}, {"tools.kh", ""}});
    const struct {
        const char *file, *before, *typed, *after;
    } cases[] = {
        {"main.kbs", "Dim vent As Boolean\nSub s()\n|DoEvents\nEnd Sub\n", "vent = t",
         "Dim vent As Boolean\nSub s()\nvent = true|DoEvents\nEnd Sub\n"},
        {"main.kbs", "Sub s()\n|DoEvents\nEnd Sub\n", "lamp.pl", "Sub s()\nlamp.play(|DoEvents\nEnd Sub\n"},
        {"main.kbs", "Sub s()\n|(\"-\", True)\nEnd Sub\n", "lamp.pl", "Sub s()\nlamp.play(|\"-\", True)\nEnd Sub\n"},
        {"main.kbs", "Sub s()\n| (\"-\", True)\nEnd Sub\n", "lamp.pl", "Sub s()\nlamp.play (|\"-\", True)\nEnd Sub\n"},
        {"main.kc", "|void s() {}\n", "#include \"t", "#include \"tools.kh|void s() {}\n"},
    };
    for (const auto& [file, before, typed, after] : cases) {
        show(file);
        set(before);
        type(typed);
        EXPECT_NE(awaitList(), "no list") << typed;
        type("\n");
        EXPECT_EQ(shown(), after);
    }
    show("main.kbs");
    set("Sub s()\n|gre\nEnd Sub\n");
    type("lamp.");
    ASSERT_TRUE(eventually(list));
    type("\x06\x06\n");
    EXPECT_EQ(shown(), "Sub s()\nlamp.gr\n|e\nEnd Sub\n");
}

TEST_F(Completing, EndsNoWordThatIsBeingTyped) {
    open({{"main.kbs", ""}});
    type("Function f\nlo");
    EXPECT_EQ(awaitList(), "[long]");
    type("ng");
    EXPECT_EQ(shown(), "Function f() as long|\n\t\nend function");
}

TEST_F(Completing, AWordOfCFromItsBeginning) {
    open({{"main.kc", ""}});
    const std::string head = "int counter;\nstruct customer { int n; };\nvoid reboot_now() {}\nvoid f() {\n";
    for (const auto& [before, after] : {std::pair{"cou|", "counter|"},
                                        {"cou|xyz", "counter|"},
                                        {"reboot_n|", "reboot_now()|"},
                                        {"struct cust|", "struct customer|"},
                                        {"struct cust|xyz", "struct customer|"}}) {
        set(head + before + "\n}");
        press(Qt::Key_Space, Qt::ControlModifier);
        EXPECT_TRUE(eventually([&, after = after] { return shown() == head + after + "\n}"; })) << shown();
    }

    app().preferences.codeAssist(EKvLang_C).AutoCompleteOverwrite = false;
    set(head + "cou|xyz\n}");
    ide.run(Command::autoCompleteList);
    EXPECT_EQ(awaitList(), "[counter]");
    type(";");
    EXPECT_EQ(shown(), head + "counter;|xyz\n}");
}

TEST_F(Completing, IsNotTornByTheNextKey) {
    open({{"main.kbs", ""}});
    for (const char* typed : {"lamp.gr|", "lamp.gr|eenline"})
        EXPECT_TRUE(eventually([typed] {
            set("Sub s()\nIf " + std::string(typed) + "\nEnd Sub\n");
            Ide::run(Command::autoComplete);
            QTest::qSleep(50); // its answer is served while Enter asks for the end of the block, unless it is late
            type("\n");
            return shown() == "Sub s()\nIf lamp.greenline then\n\t|\nend if\nEnd Sub\n";
        })) << shown();
}

TEST_F(Completing, EndsWithTheWordTheFocusOrTheDocument) {
    open({{"main.kbs", "Sub s()\nlamp\nEnd Sub\n"}, {"other.kbs", "Sub t()\nlamp.\nEnd Sub\n"}});
    const std::function<void()> ends[] = {[] { type("\b"); }, [] { type("\x02"); }, [] { editor().clearFocus(); }};
    for (const auto& end : ends) {
        set("Sub s()\nlamp|\nEnd Sub\n");
        type(".");
        ASSERT_TRUE(eventually(list));
        end();
        EXPECT_TRUE(eventually([] { return !list(); }));
    }
    type("\b.");
    app().documents.closeWithoutAsking(document());
    show("other.kbs");
    editor().MoveCaret(13);
    awaitAnswers();
    EXPECT_FALSE(list());
}

TEST_F(Completing, AtRandomIsUndoneToTheByte) {
    const std::string basic = "Enum e\na\nEnd Enum\nSub s(v As e)\nlamp.play(\"\", True)\nEnd Sub\n";
    const std::string c = "struct t { int a; } v;\nvoid s(bool b) {\nlamp.play(\"\", true);\n}\n";
    open({{"main.kbs", basic}, {"main.kc", c}});
    const char* words[] = {"lamp.", "v.", "v = ", "s(", "p", ",", ")", " ", ";", "\n", "\n", "\b", "\x02", "If v "};
    const Qt::Key keys[] = {Qt::Key_Up, Qt::Key_Down, Qt::Key_PageDown, Qt::Key_End, Qt::Key_Escape, Qt::Key_Control};
    const Command commands[] = {Command::autoComplete, Command::autoCompleteList, Command::quickInfoTip,
                                Command::argumentTip,  Command::showCallTree,     Command::undo};
    std::minstd_rand random(3);
    const char* wanted = getenv("RANDOM_KEYS"); // for a longer run
    for (const auto& [name, original] : {std::pair{"main.kbs", basic}, {"main.kc", c}}) {
        show(name);
        for (int count = wanted ? atoi(wanted) : 400; count > 0; --count) {
            switch (random() % 6) {
            case 0: press(keys[random() % std::size(keys)]); break;
            case 1: ide.run(commands[random() % std::size(commands)]); break;
            case 2: hover(words[random() % 4], random() % 2 ? Qt::ControlModifier : Qt::NoModifier); break;
            default: type(words[random() % std::size(words)]);
            }
            QTest::qWait(int(random() % 2));
        }
        editor().setFocus();
        while (ide.run(Command::undo)) {
        }
        EXPECT_EQ(editor().GetText(), original);
    }
    EXPECT_THAT(ide.user.heard, testing::IsEmpty());
}

TEST_F(Completing, IsSwitchedOffOnItsLanguagesPage) {
    open({{"main.kbs", ""}});
    const std::unique_ptr<CPreferencesPageBase> page(app().preferencePages.at(PreferencesPage::basicAssistance)());
    for (QAbstractButton* box : page->findChildren<QAbstractButton*>())
        box->setChecked(false);
    EXPECT_FALSE(widgetNamed(*page, "Overwrite after selecting from the list").isEnabled());
    widgetNamed<QComboBox>(*page, "Procedure Delimiters:").setCurrentText("Always");
    ASSERT_TRUE(page->apply());
    VARIANT_BOOL detects = VARIANT_TRUE;
    app().browser->get_DoDetectDelimiterComments(EKvLang_Basic, &detects);
    EXPECT_FALSE(detects);
    EXPECT_TRUE(app().preferences.codeAssist(EKvLang_C).AutoComplete);

    type("Sub s()\n");
    EXPECT_EQ(shown(), "Sub s()\n|");
    for (const char* keys : {"lamp.", "play("}) {
        type(keys);
        ide.run(Command::quickInfoTip);
        awaitAnswers();
        EXPECT_EQ(listed() + tip(), "") << keys;
    }

    page->showDefaults();
    page->apply();
    ide.run(Command::argumentTip);
    EXPECT_THAT(awaitTip(), HasSubstr("lamp.play("));
}

TEST_F(Completing, InTheWatchDialogTakesEnterAndEscapeFirst) {
    open({{"main.kbs", ""}, {"main.kc", ""}, {"index.html", ""}});
    for (const char* file : {"main.kbs", "main.kc", "index.html"}) {
        show(file);
        DialogAnswers dialogs;
        dialogs.expect("Edit Watch Entry", [&](QWidget& dialog) {
            QWidget& field = widgetNamed<QWidget>(dialog, "Expression");
            QTest::keyClicks(&field, "lamp.g");
            EXPECT_EQ(listed(), "[greenline]") << file;
            QTest::keyClick(&field, Qt::Key_Return);
            EXPECT_TRUE(dialog.isVisible());
            QTest::keyClick(&field, Qt::Key_Return);
        });
        EXPECT_EQ(CWatchEntryDlg::ask(CWatchEntryDlg::Form::edit, "old"), "lamp.greenline");
    }

    DialogAnswers dialogs;
    dialogs.expect("Add to Watch List", [&](QWidget& dialog) {
        QWidget& field = widgetNamed<QWidget>(dialog, "Expression");
        QTest::keyClicks(&field, "lamp.");
        QTest::keyClick(&field, Qt::Key_Escape);
        EXPECT_TRUE(!list() && dialog.isVisible());
        QTest::keyClick(&field, Qt::Key_Escape);
    });
    EXPECT_EQ(CWatchEntryDlg::ask(CWatchEntryDlg::Form::add), std::nullopt);
}

}
}
