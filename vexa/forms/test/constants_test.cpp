// The configurator "Application constants".

#include "system/properties.h"
#include "vexa/forms/test/forms.h"

#include <QComboBox>
#include <QInputMethod>
#include <QLineEdit>

namespace vexa {
namespace {

struct Constants : testing::Test, Forms {
    CXTextDoc& showFile(const std::string& content, const std::string& use = "") {
        openProject({{"a.constants.xtxt", content}, {"main.kbs", "Include \"a.constants.xtxt\"\n" + use}});
        return whenReady(open("a.constants.xtxt"));
    }
    static CXTextDoc& whenReady(CXTextDoc& form) {
        EXPECT_TRUE(comesToShow(form, "Add Constant"));
        form.form().fetchChanges();
        return form;
    }
    static void retype(const QString& text) {
        press(Qt::Key_A, Qt::ControlModifier);
        type(text);
    }
    // Keys take their time to reach the page.
    static bool comesToSave(CXTextDoc& form, const std::string& content) {
        const bool does = eventually([&] { return form.DoFileSave() && files::readText(form.path()) == content; });
        if (!does) ADD_FAILURE() << files::readText(form.path());
        return does;
    }
    // On a busy computer the window comes before its page.
    static void awaitPage(QWidget& dialog) {
        ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
        ASSERT_TRUE(eventually([] { return QInputMethod::queryFocusObject(Qt::ImEnabled, {}).toBool(); }));
    }
    // With the rules of the real script.
    CXTextDoc& showRules() {
        addHandler("rules", files::readText(handlerFile("constants/constants.js")), "");
        openProject({{"a.rules.xtxt", "Const ONE = 1\nConst TWO = ONE + 1\n"}});
        return show("a.rules.xtxt");
    }
};

TEST_F(Constants, AnUnchangedFileKeepsItsBytes) {
    const std::string content = "' \xE9\r\n\tconst  A=&HFF'x \r\nConst B = \"a\\n\"\n\n#if X\nConst C = TRUE\n#endif\r"
                                "\nConst D = A + 1\nConst E = \"\\\\x22 ' \xFF\"   ";
    CXTextDoc& form = showFile("\xEF\xBB\xBF" + content);
    EXPECT_TRUE(comesToShow(form, "4 more lines of the file are kept as they are."));
    ASSERT_TRUE(form.DoFileSave());
    EXPECT_EQ(contentOf("a.constants.xtxt"), content);
}

TEST_F(Constants, KnowTheRulesOfBasic) {
    CXTextDoc& form = showRules();
    const Files cases{
        {"['three', '_3', 'ON'].map(name => faultOfName(name, external.Data.lines))", ",,"},
        {"['', '3a', 'a b', 'é', 'Dim', 'one', 'Two'].every(name => faultOfName(name, external.Data.lines))", "true"},
        {"['0', '-12', '1.5e-3', '&hfF', '&b10'].every(isNumber)", "true"},
        {"['', '-', '1.', '1x', '&h', '&b2', '1 + 1'].some(isNumber)", "false"},
        {R"(parseConstant('Const A = "\\\\x22\\x22" \'it\'s').value)", "\\x22\""},
        {"external.Data.lines[0].constant.value = '1x', Encode(external.Data)", "throws"},
    };
    for (const auto& [code, value] : cases)
        EXPECT_EQ(inScript(form, code), value) << code;
}

TEST_F(Constants, AreChangedAndRemovedInPlace) {
    CXTextDoc& form = showFile("  Const TITLE = \"a\"\r\nConst GONE = 1\r\nConst IS_ON = False 'lit\r\n");
    retype("\"<é>\" \\n");
    press(Qt::Key_Tab);
    type("new");
    for (int field = 0; field < 4; ++field)
        press(Qt::Key_Tab);
    type("  "); // removes the row, and ticks the next one's box
    ASSERT_TRUE(comesToSave(form, "  Const TITLE = \"\\x22<é>\\x22 \\\\n\" 'new\r\nConst IS_ON = True 'lit\r\n"));
    EXPECT_TRUE(Ide::run(Command::build) && Ide::waitFor(State::built)) << output();

    app().documents.close(form);
    CXTextDoc& again = whenReady(open("a.constants.xtxt"));
    press(Qt::Key_End);
    type("!");
    EXPECT_TRUE(comesToSave(again, "  Const TITLE = \"\\x22<é>\\x22 \\\\n!\" 'new\r\nConst IS_ON = True 'lit\r\n"));
}

TEST_F(Constants, AreUndoneAndRedoneInTheirOrder) {
    const std::string states[] = {"Const A = \"a\"\nConst IS_ON = False\nConst B = 2\n",
                                  "Const A = \"xy\"\nConst IS_ON = False\nConst B = 2\n",
                                  "Const A = \"xy\"\nConst IS_ON = True\nConst B = 2\n",
                                  "Const A = \"xy\"\nConst B = 2\n", "Const A = \"xy\"\nConst B = 34\n"};
    CXTextDoc& form = showFile(states[0]);
    retype("xy");
    retype("slip");
    press(Qt::Key_Z, Qt::ControlModifier);
    for (int field = 0; field < 3; ++field)
        press(Qt::Key_Tab);
    type(" "); // ticks the box
    press(Qt::Key_Tab);
    press(Qt::Key_Tab);
    type(" "); // removes its row
    retype("34");
    ASSERT_TRUE(comesToSave(form, states[4]));
    for (const int state : {3, 2, 1, 0, 0}) {
        press(Qt::Key_Z, Qt::ControlModifier);
        EXPECT_TRUE(comesToSave(form, states[state]));
    }
    for (const int state : {1, 2, 3, 4}) {
        press(Qt::Key_Z, Qt::ControlModifier | Qt::ShiftModifier);
        EXPECT_TRUE(comesToSave(form, states[state]));
    }
}

TEST_F(Constants, AreUndoneEntryByEntryWithTheCaretWhereItWas) {
    CXTextDoc& form = showFile("Const A = \"ab\"\n");
    const auto says = [&](const std::string& text) { return comesToSave(form, "Const A = \"" + text + "\"\n"); };
    press(Qt::Key_End);
    type("cd");
    press(Qt::Key_Home);
    type("x");
    EXPECT_TRUE(says("xabcd"));
    press(Qt::Key_Z, Qt::ControlModifier);
    type("y");
    EXPECT_TRUE(says("yabcd"));
    press(Qt::Key_Z, Qt::ControlModifier);
    press(Qt::Key_Z, Qt::ControlModifier);
    EXPECT_TRUE(says("ab"));
    press(Qt::Key_Y, Qt::ControlModifier);
    type("e");
    for (const auto& [unfinished, finished] : {std::pair("n", ""), {"ni", ""}, {"", "\u4F60"}}) {
        QInputMethodEvent entry(unfinished, {});
        entry.setCommitString(finished);
        QApplication::sendEvent(QApplication::focusObject(), &entry);
    }
    EXPECT_TRUE(says("abcde\u4F60"));
    press(Qt::Key_Z, Qt::ControlModifier);
    EXPECT_TRUE(says("abcd"));
    press(Qt::Key_Y, Qt::ControlModifier);
    EXPECT_TRUE(says("abcde\u4F60"));
}

TEST_F(Constants, AreAStopOnTheWayThroughAllErrors) {
    openProject({{"a.constants.xtxt", "Const A = 1"}, {"main.kbs", ""}});
    for (const char* name : {"main.kbs", "a.constants.xtxt"}) {
        ASSERT_TRUE(app().documents.OpenDocumentByPath(name));
        QCoreApplication::processEvents();
    }
    Ide::run(Command::goBack);
    EXPECT_EQ(fileNameOf(app().documents.GetActiveDocument()->item()), "main.kbs");
    app().output->Print("a.constants.xtxt(1): error\nmain.kbs(1): error\n");
    for (const char* name : {"a.constants.xtxt", "main.kbs", "a.constants.xtxt"}) {
        Ide::run(Command::nextResult);
        EXPECT_EQ(fileNameOf(app().documents.GetActiveDocument()->item()), name);
    }
    Ide::run(Command::goBack);
    EXPECT_EQ(fileNameOf(app().documents.GetActiveDocument()->item()), "main.kbs");
}

TEST_F(Constants, AreAddedInADialogThatRefusesATakenName) {
    CXTextDoc& form = showFile("Const A = 1", "Dim room(-B) As Byte\n");
    const auto errorsOfItsUser = [] {
        const auto file = browserFileOf(*app().project->FindItem("main.kbs"));
        const auto errors = com::get(*file, &IKvBrowserFile::get_ErrorList);
        return errors ? com::get(*errors, &IKvErrorList::get_Count) : 0;
    };
    EXPECT_NE(errorsOfItsUser(), 0u);
    DialogAnswers answers;
    answers.expect("Add Constant", [](QWidget& dialog) {
        awaitPage(dialog);
        type("a");
        press(Qt::Key_Return);
        type("B"); // in place of the refused name
        press(Qt::Key_Tab);
        press(Qt::Key_Right);
        press(Qt::Key_Tab);
        type("-5");
        press(Qt::Key_Return);
    });
    press(Qt::Key_Tab, Qt::ShiftModifier);
    type(" ");
    ASSERT_TRUE(eventually([&] { return form.IsModified(); }));
    EXPECT_TRUE(comesToSave(form, "Const A = 1\nConst B = -5\n"));
    EXPECT_EQ(errorsOfItsUser(), 0u);
}

TEST_F(Constants, AreNumbersWhenTheyLookSoUnlessAKindIsChosen) {
    std::string content = "Const FIRST = 1\n";
    CXTextDoc& form = showFile(content);
    const struct {
        const char* typed;
        bool isTextChosen;
        const char* line;
    } cases[] = {{"20", false, "Const A = 20\n"},
                 {"20 m", false, "Const B = \"20 m\"\n"},
                 {"0123", false, "Const C = \"0123\"\n"},
                 {"123", true, "Const D = \"123\"\n"},
                 {"4915112345678", false, "Const E = \"4915112345678\"\n"}};
    for (const auto& [typed, isTextChosen, line] : cases) {
        DialogAnswers answers;
        answers.expect("Add Constant", [&](QWidget& dialog) {
            awaitPage(dialog);
            type(QString(line[6]));
            press(Qt::Key_Tab);
            press(Qt::Key_Tab);
            type(typed);
            if (isTextChosen) {
                press(Qt::Key_Tab, Qt::ShiftModifier);
                press(Qt::Key_Left);
            }
            press(Qt::Key_Return);
        });
        regainFocus();
        press(Qt::Key_A, Qt::AltModifier);
        EXPECT_TRUE(comesToSave(form, content += line));
    }
}

TEST_F(Constants, AreOfferedForANewFile) {
    openProject({{"main.kbs", "Include \"more.xtxt\"\nDim title As String = APP_TITLE\n"}});
    DialogAnswers answers;
    answers.expect("Add New File to Project", [](QWidget& dialog) {
        QTest::keyClicks(dialog.findChild<QLineEdit*>(), "more.xtxt");
        QStringList chosen;
        for (const QComboBox* box : dialog.findChildren<QComboBox*>())
            chosen << box->currentText();
        EXPECT_TRUE(chosen.contains("Configuration File") && chosen.contains("Application constants"));
        click(dialog, "OK");
    });
    Ide::run(Command::addNewFile);
    EXPECT_TRUE(comesToShow(open("more.xtxt"), "APP_TITLE"));
    EXPECT_TRUE(Ide::run(Command::build) && Ide::waitFor(State::built)) << output();
}

}
}
