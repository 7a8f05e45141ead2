#include "vexa/editor/control/source_edit_ctrl.h"
#include "vexa/editor/control/view_settings.h"
#include "vexa/editor/test/editing.h"

#include <QClipboard>
#include <QMimeData>
#include <random>

using namespace vexa;
using namespace std::string_literals;
using testing::ElementsAre;

using Typing = Editing;

static void drop(QAbstractScrollArea& editor, const QMimeData& data) {
    QDragEnterEvent enter({99, 9}, Qt::CopyAction, &data, {}, {});
    QDragMoveEvent move({99, 9}, Qt::CopyAction, &data, {}, {});
    QDropEvent release({99, 9}, Qt::CopyAction, &data, {}, {});
    for (QEvent* event : std::initializer_list<QEvent*>{&enter, &move, &release})
        QApplication::sendEvent(editor.viewport(), event);
}

TEST_F(Typing, PutsCharactersIntoEachRowOfARectangle) {
    open({{"main.kbs", ""}});
    set("abc\nabc\n|abc");
    editor().send(Editor::SCI_SETRECTANGULARSELECTIONANCHOR, 1);
    editor().send(Editor::SCI_SETRECTANGULARSELECTIONCARET, 10);
    type("(xy\b");
    EXPECT_EQ(editor().GetText(), "a(xc\na(xc\na(xc");
}

TEST_F(Typing, OverOtherTextMovesNothing) {
    open({{"main.kc", ""}});
    set("|f = 0;    // x");
    press(Qt::Key_Insert);
    type("a[(1)]");
    press(Qt::Key_Insert);
    EXPECT_EQ(editor().GetText(), "a[(1)]    // x");
}

TEST_F(Typing, ClosesBracesAndIndents) {
    open({{"main.kc", ""}});
    app().preferences.codeAssist(EKvLang_C) = {false, false, false, false, false};
    const struct {
        const char *before, *keys, *after;
    } cases[] = {
        {"|", "(", "(|)"},
        {"|a", "(", "(|a"},
        {"|)", "[", "[|])"},
        {"|", "f(g(\"a\"))", "f(g(\"a\"))|"},
        {"|", "f(g(1), a[2]);", "f(g(1), a[2]);|"},
        {"|", "(ab\b)", "(a)|"},
        {"|)", "a[(\"\b\b", "a[|])"},
        {"|", "(\x02\x06)", "()|)"}, // the caret has left the pair
        {"|", "(\x7F)", "()|"},
        {"a|", "\xA0", "a |"}, // AltGr+Space
        {"(|)", ")", "()|)"},
        {"|", "\"", "\"|"},
        {"| ", "\"", "\"|\" "},
        {"\"a| ", "\"", "\"a\"| "},
        {"\"a| b\"", "\" + c + \"", "\"a\" + c + \"| b\""},
        {"// |", "(", "// (|"},
        {"|", "/* (", "/* (|"},
        {"x\n\t|", "{", "x\n\t{\n\t\t|\n\t}"},
        {"x\r\n|", "{", "x\r\n{\r\n\t|\r\n}"},
        {"a = |", "{1}", "a = {1}|"},
        {"a = |", "{\n{1, 2}, // b\n{3, 4}\n};", "a = {\n\t{1, 2}, // b\n\t{3, 4}\n};|"},
        {"a = |", "{\n1,\n2};", "a = {\n\t1,\n\t2};|"},
        {"|", "f(() => {\nx;\n});", "f(() => {\n\tx;\n});|"},
        {"f() |", "{\nx;\x02\x02if (a) {\n\x06\x06\n}", "f() {\n\tif (a) {\n\tx;\n\t}|\n}"},      // not that of f
        {"f() |", "{\nx;\x02\x02\x02\x02\nif (a) {\x0E\n}", "f() {\n\tif (a) {}\n\tx;\n\t}|\n}"}, // nor here
        {"f() |", "{\nif (a) {}\n}", "f() {\n\tif (a) {}\n}|"},
        {"f() |", "{\nif (a) {\x7F\nx;\x06}", "f() {\n\tif (a) {\n\tx;\n}|}"}, // right before that of f
        {"f() |", "{\nx;\n}\x02\x02\n}", "f() {\n\tx;\n\t}|\n}"},              // f has ended: an "if" comes next
        {"f() |", "{\ng {\na {\x06\x0E\n}", "f() {\n\tg {\n\t\ta {}\n\t}\n}|"},
        {"f() |", "{\na = {\x06;\n}", "f() {\n\ta = {};\n}|"},
        {"f() |", "{ // a\nx;\n}", "f() { // a\n\tx;\n}|"},
        {"#define F|", " \\\n{ \\\nx; \\\n}", "#define F \\\n{ \\\nx; \\\n}|"},
        {"f() |", "{\nx;\x02\x02\x02\x02\x02\x06\x06\x06\x06\x06\n}", "f() {\n\tx;\n}|"}, // was left meanwhile
        {"f() |", "{\nx;\x0E\x02\x02\n}", "f() {\n\tx;\n}|"},                             // its end was only passed
        {"f() |", "{\nx; // {a}", "f() {\n\tx; // {a}|\n}"},
        {"f() |", "{\nx; /*\n} */", "f() {\n\tx; /*\n\t} */|\n}"},
        {"if (a)\n|", "{\nx;\n}", "if (a)\n{\n\tx;\n}|"},
        {"\tif (x) |", "{\ny;", "\tif (x) {\n\t\ty;|\n\t}"},
        {"f() |\n\ng", "{\nif (x) {\ny;\n}\n}", "f() {\n\tif (x) {\n\t\ty;\n\t}\n}|\n\ng"},
        {"|", "{}", "{\n}|"},
        {"|a", "{", "{|a"},
        {"f() |}", "{", "f() {|}"},
        {"a = |", "{{1, 2}, {3, 4}};", "a = {{1, 2}, {3, 4}};|"},
        {"\t\ta|", "\n", "\t\ta\n\t\t|"},
        {"f() {|\n\tx;\n}", "\n", "f() {\n\t|\n\tx;\n}"},
        {"\tcase 1:|\n\t\tx;", "\n", "\tcase 1:\n\t\t|\n\t\tx;"},
        {"if (a)|\n\tx;", "\n", "if (a)\n|\n\tx;"}, // a "{" may come
        {"     a|  b", "\n", "     a\n\t |b"},
        {"|\ta", "\n", "\n|\ta"},
        {"a\r\nb\nc|", "\n", "a\r\nb\nc\r\n|"},
        {"a\rb|", "\n", "a\rb\r|"},
        {"  |a", "\n", "  \n  |a"},
        {"|\n", "char c = '(';", "char c = '(';|\n"},
        {"|\n", "char c = '\"';", "char c = '\"';|\n"},
        {"|\n", "f(\"5\\\"\");", "f(\"5\\\"\");|\n"},
        {"|\n", "f(\"\\\\\");", "f(\"\\\\\");|\n"},
        {"/* don't\nwon't */ |\n", "f(\"", "/* don't\nwon't */ f(\"|\")\n"},
    };
    for (const auto& [before, keys, after] : cases) {
        set(before);
        type(keys);
        EXPECT_EQ(shown(), after) << before << " with " << keys;
    }
    set("f() |");
    type("{\n");
    ide.run(Command::undo);
    ide.run(Command::redo);
    type("x;\n}");
    ide.run(Command::undo);
    type("y;\n}"); // goes on in the line where "}" was typed
    EXPECT_EQ(shown(), "f() {\n\tx;\n\ty;\n}|");
    GetSourceViewSettings().BraceCompletion = false;
    set("|");
    type("(");
    EXPECT_EQ(shown(), "(|");
}

TEST_F(Typing, ClosesNothingInsideALiteralOfBasicOrOfAPage) {
    open({{"main.kbs", ""}, {"index.html", ""}, {"page.htm", ""}, {"script.js", ""}});
    const struct {
        const char *file, *before, *keys, *after;
    } cases[] = {
        {"main.kbs", "|\n", "c = `(`", "c = `(`|\n"},
        {"main.kbs", "|\n", "f(\"c:\\\", `\"`)", "f(\"c:\\\", `\"`)|\n"},
        {"index.html", "|\n", "<p id=\"<? put(\"a\") ?>\">", "<p id=\"<? put(\"a\") ?>\">|\n"},
        {"index.html", "don't |\n", "(", "don't (|)\n"},
        {"index.html", "|\n<p>", "<? if (a) { if (b) { ?>", "<? if (a) { if (b) { ?>|\n<p>"},
        {"index.html", "<? f()\n|\n<p>", "{?>", "<? f()\n{\n\t?>|\n<p>"},
        {"index.html", "<? | ?>", "} else {", "<? } else {| ?>"},
        {"index.html", "|\n", "<script>a = {<? b ?>", "<script>a = {<? b ?>|}\n"},
        {"index.html", "<script>\n|\n</script>", "a = '(' + \"5\\\"\";", "<script>\na = '(' + \"5\\\"\";|\n</script>"},
        {"index.html", "|\n", "<a title=\"C:\\\" name='['>", "<a title=\"C:\\\" name='['>|\n"},
        {"page.htm", "<script>\n|\n</script>", "f {\ng(() => {\na < b;\n});\ng(() => {\nc;\n});\n}",
         "<script>\nf {\n\tg(() => {\n\t\ta < b;\n\t});\n\tg(() => {\n\t\tc;\n\t});\n}|\n</script>"},
        {"page.htm", "<?\n|\n?>", "if (a) {\n?>b<?", "<?\nif (a) {\n\t?>b<?|\n}\n?>"}, // which needs its end
        {"index.html", "<script>\nif (a)|\n\tb;\n</script>", "\n", "<script>\nif (a)\n|\n\tb;\n</script>"},
        {"index.html", "a|\n", "\xA0", "a\u00A0|\n"},
        {"script.js", "|\n", "f(a => { b(/'/); });", "f(a => { b(/'/); });|\n"},
        {"script.js", "|\n", "f('{', \"\\\"\");", "f('{', \"\\\"\");|\n"},
        {"script.js", "|\n", "f {\na = '{';\n}\ng {\na = '}';\n}", "f {\n\ta = '{';\n}\ng {\n\ta = '}';\n}|\n"},
        {"index.html", "<script>\n|\n</script>", "f {\na; // {b}\n}", "<script>\nf {\n\ta; // {b}\n}|\n</script>"},
        {"script.js", "|\n", "f {\ng {\na = '{';\n}\n}", "f {\n\tg {\n\t\ta = '{';\n\t}\n}|\n"},
    };
    for (const auto& [file, before, keys, after] : cases) {
        show(file);
        if (editor().language())
            app().preferences.codeAssist(editor().language()->kind) = {false, false, false, false, false};
        set(before);
        type(keys);
        EXPECT_EQ(shown(), after);
    }
}

TEST_F(Typing, TakesCharactersOfTwoUnitsAsKeys) {
    open({{"notes.txt", ""}});
    QTest::sendKeyEvent(QTest::Click, &editor(), Qt::Key_unknown, QString::fromUtf8("\U0001F600"), {});
    EXPECT_EQ(shown(), "\U0001F600|");
    ide.run(Command::undo);
    EXPECT_EQ(shown(), "|");
}

TEST_F(Typing, CommentsInOneStep) {
    open({{"main.kbs", ""}, {"other.kc", ""}});
    const struct {
        const char *file, *before;
        Command command;
        const char* after;
    } cases[] = {
        {"main.kbs", "^a\n\n  b|", Command::comment, "'a\n\n'  b"},
        {"main.kbs", "a ^b| c", Command::comment, "'a b c"},
        {"main.kbs", "^a\n|b", Command::comment, "'a\nb"}, // as a click on the line's number selects
        {"main.kbs", "^'a\n|'b", Command::uncomment, "a\n'b"},
        {"main.kbs", "^  'a\nb 'c\n''d|", Command::uncomment, "  a\nb 'c\n'd"},
        {"other.kc", "a ^b| c", Command::comment, "a /*b*/ c"},
        {"other.kc", "^a\nb|", Command::comment, "//a\n//b"},
        {"other.kc", "a ^/*b\nc*/|", Command::uncomment, "a b\nc"},
        {"other.kc", "^ //a\n/\nb //c|", Command::uncomment, " a\n/\nb //c"},
    };
    for (const auto& [file, before, command, after] : cases) {
        show(file);
        set(before);
        const std::string original = editor().GetText();
        ide.run(command);
        EXPECT_EQ(editor().GetText(), after);
        EXPECT_TRUE(document().IsModified());
        ide.run(Command::undo);
        EXPECT_EQ(editor().GetText(), original);
        EXPECT_FALSE(document().IsModified());
    }
}

TEST_F(Typing, OnlyTheEditorInUseComments) {
    open({{"main.kbs", ""}});
    set("a|");
    app().frame().pane(Command::outputPane).ShowPane(true, true);
    QTest::keyClick(&app().frame(), Qt::Key_K, Qt::ControlModifier);
    EXPECT_EQ(editor().GetText(), "a");
    editor().setFocus();
    QTest::keyClick(&app().frame(), Qt::Key_K, Qt::ControlModifier);
    EXPECT_EQ(editor().GetText(), "'a");
}

TEST_F(Typing, BlocksAndTheClipboardTakeTheFilesLineEnd) {
    open({{"main.kbs", ""}});
    const std::pair<const char*, const char*> blocks[] = {
        {"", "s\n^x|\n"}, {"a", "a\n\ns\n^x|\n"}, {"a\r\n", "a\r\n\r\ns\r\n^x|\r\n"}, {"a\n\n", "a\n\ns\n^x|\n"}};
    for (const auto& [before, after] : blocks) {
        set(before);
        editor().InsertTextBlock("s\r\n$x$\n");
        EXPECT_EQ(shown(), after);
    }
    set("a\r\n|");
    QGuiApplication::clipboard()->setText("b\n\u00A0c");
    press(Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(shown(), "a\r\nb\r\n c|");
}

TEST_F(Typing, EveryByteSurvivesTheClipboardAndADrop) {
    open({{"notes.txt", ""}});
    const std::string bytes = "\xFF\0 \n\0\xC3"s;
    set("^" + bytes + "|z");
    press(Qt::Key_X, Qt::ControlModifier);
    type("\x06");
    press(Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(shown(), "z" + bytes + "|");
    ide.run(Command::undo);
    EXPECT_EQ(shown(), "z|");

    editor().clearFocus();
    drop(editor(), *QGuiApplication::clipboard()->mimeData());
    EXPECT_EQ(shown(), "z^" + bytes + "|");
    EXPECT_TRUE(editor().hasFocus());
}

TEST_F(Typing, ADoubleClickWithControlSelectsOnlyItsWord) {
    open({{"notes.txt", "one\ntwo\nthree"}});
    const QPoint three = editor().PointFromPosition(10) + QPoint(1, 4);
    QTest::mouseClick(editor().viewport(), Qt::LeftButton, {}, editor().PointFromPosition(1) + QPoint(1, 4));
    QTest::mouseClick(editor().viewport(), Qt::LeftButton, Qt::ControlModifier, three);
    QTest::mouseDClick(editor().viewport(), Qt::LeftButton, Qt::ControlModifier, three);
    EXPECT_EQ(editor().GetSelText(), "three");
}

TEST_F(Typing, TheMouseSelectsNoFurtherWhenAMenuHasHadItsRelease) {
    open({{"notes.txt", "one\ntwo\nthree"}});
    const auto move = [](int position, QEvent::Type type, Qt::MouseButtons held) {
        const QPointF point = editor().PointFromPosition(position) + QPoint(1, 4);
        const Qt::MouseButton button = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
        QMouseEvent event(type, point, editor().viewport()->mapToGlobal(point), button, held, {});
        QApplication::sendEvent(editor().viewport(), &event);
    };
    move(0, QEvent::MouseButtonPress, Qt::LeftButton);
    move(5, QEvent::MouseMove, Qt::LeftButton);
    for (const int position : {7, 8, 9, 10}) // the component passes over some
        move(position, QEvent::MouseMove, {});
    EXPECT_EQ(shown(), "^one\nt|wo\nthree");
}

TEST_F(Typing, PlainTextHasAMenuForEditing) {
    open({{"notes.txt", "text"}});
    QContextMenuEvent request(QContextMenuEvent::Keyboard, {}, {});
    QApplication::sendEvent(&editor(), &request);
    chooseInMenu("Select All");
    EXPECT_EQ(shown(), "^text|");
}

TEST_F(Typing, KeysOfCommandsNeverReachTheComponent) {
    open({{"notes.txt", "a\nb\n"}, {"other.txt", "xy"}});
    editor().GotoLine(1);
    for (const Qt::Key key : {Qt::Key_L, Qt::Key_T, Qt::Key_1, Qt::Key_Plus})
        press(key, Qt::ControlModifier);
    QWheelEvent wheel({}, {}, {}, {0, 120}, {}, Qt::ControlModifier, Qt::NoScrollPhase, false);
    QApplication::sendEvent(editor().viewport(), &wheel);
    EXPECT_EQ(shown(), "a\n|b\n");
    EXPECT_EQ(editor().send(Editor::SCI_GETZOOM), 0);

    press(Qt::Key_Insert);
    show("other.txt");
    type("z");
    EXPECT_EQ(shown(), "z|y");
    press(Qt::Key_Insert);

    CSourceEditCtrl embedded(app().languages[EKvLang_Basic]);
    embedded.show();
    embedded.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&embedded));
    QTest::keyClicks(&embedded, "ab");
    for (const Qt::Key key : {Qt::Key_L, Qt::Key_A, Qt::Key_X, Qt::Key_V, Qt::Key_V, Qt::Key_V, Qt::Key_Z})
        QTest::keyClick(&embedded, key, Qt::ControlModifier);
    EXPECT_EQ(embedded.GetText(), "abab");
}

static void compose(QWidget& editor, const QString& composing, const QString& committed) {
    QInputMethodEvent event(composing, {});
    event.setCommitString(committed);
    QApplication::sendEvent(&editor, &event);
}

TEST_F(Typing, OnlyWhatAnInputMethodCommitsIsCompleted) {
    open({{"main.kbs", " "}});
    compose(editor(), "(", "");
    EXPECT_EQ(editor().GetText(), "( ");
    compose(editor(), "", "(");
    compose(editor(), "´", "");
    compose(editor(), "", "é");
    compose(editor(), "", "\u00A0");
    compose(editor(), ")", "");
    compose(editor(), "", ")");
    EXPECT_EQ(shown(), "(é )| ");
}

TEST_F(Typing, ALockedFileAsksOnceForEachChange) {
    open({{"main.kbs", lines(100, "x = %d\n")}});
    const std::string original = editor().GetText();
    const QColor white = editor().paper();
    app().projects->SetItemLock(document().item(), true);
    EXPECT_NE(editor().paper(), white);
    QGuiApplication::clipboard()->setText("pasted");

    QMimeData dropped;
    dropped.setText("dropped");
    const std::function<void()> changes[] = {
        [] { type("("); },
        [] { type("\n"); },
        [] { type("\b"); },
        [] { type("\t"); },
        [] { press(Qt::Key_D, Qt::ControlModifier); },
        [] { press(Qt::Key_K, Qt::ControlModifier); },
        [] { press(Qt::Key_X, Qt::ControlModifier); },
        [] { press(Qt::Key_V, Qt::ControlModifier); },
        [] { EXPECT_FALSE(editor().ReplaceAll("x", "y", {}, false)); },
        [] { editor().InsertTextBlock("block"); },
        [] { compose(editor(), "", "é"); },
        [] { QTest::mouseClick(editor().viewport(), Qt::MiddleButton); },
        [&] { drop(editor(), dropped); },
    };
    for (const auto& change : changes) {
        SCOPED_TRACE(&change - changes);
        editor().SelectAll();
        ide.user.heard.clear();
        ide.user.answers = {false};
        change();
        EXPECT_THAT(ide.user.heard, ElementsAre("This file is currently locked. Would you like to unlock it?"));
        EXPECT_EQ(editor().GetText(), original);
    }

    ide.user.heard.clear();
    press(Qt::Key_Escape);
    press(Qt::Key_Home, Qt::ControlModifier);
    EXPECT_TRUE(ide.user.heard.empty());
    type("ab");
    EXPECT_EQ(ide.user.heard.size(), 1u);
    EXPECT_EQ(editor().GetLine(0), "abx = 1");
    EXPECT_EQ(editor().paper(), white);
}

TEST_F(Typing, RandomKeysAreUndoneToTheByte) {
    const std::string original = "Sub a()\r\n\tx = \"\xFF\0\"\r\nEnd Sub\n"s + lines(30);
    open({{"main.kbs", original}});
    std::minstd_rand random(7);
    const std::string_view characters = "(){}[]\"' ab.,=\n\n\t\b\b\x7F\x02\x06";
    const Qt::Key moves[] = {Qt::Key_Up, Qt::Key_Down, Qt::Key_Home, Qt::Key_End, Qt::Key_PageDown, Qt::Key_Escape};
    const Command commands[] = {
        Command::cut,     Command::paste,     Command::undo,           Command::redo,
        Command::comment, Command::uncomment, Command::toggleBookmark, Command::toggleBreakpoint};
    const char* wanted = getenv("RANDOM_KEYS"); // for a longer run
    for (int count = wanted ? atoi(wanted) : 2000; count > 0; --count) {
        if (const auto kind = random() % 10; kind < 7)
            type(characters.substr(random() % characters.size(), 1));
        else if (kind < 9)
            press(moves[random() % std::size(moves)], random() % 3 ? Qt::NoModifier : Qt::ShiftModifier);
        else
            ide.run(commands[random() % std::size(commands)]);
        if (count % 20 == 0) QApplication::processEvents();
    }
    while (ide.run(Command::undo)) {
    }
    EXPECT_EQ(editor().GetText(), original);
    EXPECT_FALSE(document().IsModified());
    EXPECT_THAT(ide.user.heard, ElementsAre());
}
