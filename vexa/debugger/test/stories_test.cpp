// With the real tools and the real simulator.

#include "vexa/debugger/machine/memory_view.h"
#include "vexa/debugger/test/debugging.h"
#include "vexa/debugger/test/programs.h"
#include "vexa/editor/control/source_edit_ctrl.h"
#include "vexa/editor/tips/hover_tip.h"
#include "vexa/panes/hex/hex_edit.h"
#include "vexa/project/commands/items.h"
#include "vexa/shell/preferences/sheet.h"

#include <QClipboard>
#include <QComboBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <gmock/gmock.h>

using namespace vexa;
using namespace testing;

namespace {

struct Debugger : Test, Debugging {
    void stopInBasic(int line) { stopIn({{"main.kbs", basicProgram}}, line); }
    void stopInC(int line) { stopIn({{"main.kc", cProgram}}, line); }

    void modifyString(const ShownList& list, const QString& path, const std::string& text) {
        dialogs.expect("Modify String Value", [&](QWidget& dialog) {
            QTest::keyClicks(&widgetNamed<CHexEditCtrl>(dialog, "New value:"), toQt(text));
            click(dialog, "OK");
        });
        list.press(path, Qt::Key_Return);
    }
    void typeWatch(const QString& title, const std::string& text) {
        dialogs.expect(title, [text](QWidget& dialog) {
            auto* editor = dialog.findChild<QsciScintillaBase*>();
            editor->SendScintilla(QsciScintillaBase::SCI_SETTEXT, text.c_str());
            click(dialog, "OK");
        });
    }

    DialogAnswers dialogs;
};

}

TEST_F(Debugger, ShowsCallsLocalsAndRegistersAndMarksWhatAStepChanges) {
    stopInBasic(9);
    EXPECT_THAT(calls.rows(), ElementsAre("twice yellow", "on_sys_init"));
    EXPECT_THAT(breakpoints.rows(), ElementsAre("main.kbs (9) yellow"));
    EXPECT_THAT(registers.rows(), IsSupersetOf({"STATUS|STOPPED/BUSY [OK]", "SP|0x00000001 / 1"}));
    EXPECT_THAT(locals.rows(), ElementsAre("n|BASIC|integer|21 (&h0015)", StartsWith("twice|")));
    EXPECT_EQ(lineAfter(Command::stepOver), 10);
    EXPECT_EQ(locals.value("n"), "42 (&h002a) red");

    modify(dialogs, registers, "A (32-bit)", "&hFFFFFFFE");
    EXPECT_EQ(registers.value("A (32-bit)"), "0xfffffffe / -2");
    const std::string counter = registers.value("PC (24-bit)");
    modify(dialogs, registers, "PC (24-bit)", "0xff" + toQt(counter).mid(4, 6));
    EXPECT_EQ(registers.value("PC (24-bit)"), counter);
    dialogs.expect("Modify Flags", [](QWidget& dialog) {
        widgetNamed(dialog, "ZF (Zero Flag)").setChecked(true);
        widgetNamed(dialog, "CF (Carry Flag)").setChecked(false);
        widgetNamed(dialog, "OF (Overflow Flag)").setChecked(true);
        click(dialog, "OK");
    });
    registers.doubleClick("FLAGS");
    EXPECT_EQ(registers.value("FLAGS"), "Z-O");

    calls.doubleClick("on_sys_init");
    EXPECT_EQ(shownLine(), 18);
    EXPECT_THAT(calls.rows(), ElementsAre("twice", "on_sys_init blue"));
    GetActiveEditor()->GotoLine(0);
    calls.doubleClick("on_sys_init");
    EXPECT_EQ(GetActiveEditor()->GetCurrentLine(), 17);
    EXPECT_EQ(locals.value("count"), "42 (&h002a)");
    EXPECT_EQ(locals.value("name"), "3: abc");
    EXPECT_EQ(locals.text("name/name(0)"), "name(0)||char|'a' 97 (&h61)");
    calls.doubleClick("twice");
    EXPECT_EQ(locals.value("n"), "42 (&h002a) red");

    lineAfter(Command::stepOut);
    modifyString(locals, "name", "abcdef");
    EXPECT_EQ(locals.value("name"), "6: abcdef red");
    EXPECT_EQ(locals.value("name/name(2)") + locals.value("name/name(3)"), "'c' 99 (&h63)'d' 100 (&h64) red");
    modifyString(locals, "name", "0123456789ABCD");
    EXPECT_EQ(locals.value("name"), "10: 0123456789 red");
    locals.doubleClick("name/name(0)", 3);
    EXPECT_THAT(ide.user.heard, ElementsAre("Strings can only be modified as a whole"));
}

TEST_F(Debugger, AChangedValueShowsInTheFrameAndThePaneWhereItWasTyped) {
    stopInBasic(9);
    calls.doubleClick("on_sys_init");
    modify(dialogs, locals, "count", "50");
    activateFrame();
    EXPECT_EQ(app().frame().focusWidget(), app().frame().pane(Command::localsPane).content());
    EXPECT_EQ(locals.value("count"), "50 (&h0032) red");
    EXPECT_THAT(calls.rows(), ElementsAre("twice", "on_sys_init blue"));
    EXPECT_EQ(lineAfter(Command::stepOver), 10);
    EXPECT_EQ(locals.value("n"), "100 (&h0064)");
}

TEST_F(Debugger, NoMarkOfAStepOutlivesARestart) {
    stopIn({{"main.kbs", "Dim n As Word\nSub on_sys_init()\n    n = 6\n    n = 0\nEnd Sub\n"}}, 4);
    watch("n");
    EXPECT_EQ(watches.value("n"), "6 (&h0006)");
    EXPECT_EQ(lineAfter(Command::stepOver), 5);
    EXPECT_EQ(watches.value("n"), "0 (&h0000) red");
    Ide::run(Command::restart);
    EXPECT_TRUE(eventually([&] { return watches.value("n") == "0 (&h0000)"; })) << watches.value("n");
}

TEST_F(Debugger, WatchesVariablesPropertiesAndExpressions) {
    stopInBasic(25);
    EXPECT_THAT(calls.rows(), ElementsAre("on_sys_timer yellow", "wait", "on_sys_init"));
    watch("count");
    EXPECT_EQ(watches.value("count"), "<identifier 'count' not found>");
    calls.doubleClick("on_sys_init");
    EXPECT_EQ(shownLine(), 21);
    EXPECT_EQ(watches.value("count"), "42 (&h002a)");

    watch("filler(1, 2); path, path(1).x + 1, nosuch, sys.timer, sys.model, net.ip, 2 * 3");
    EXPECT_EQ(watches.value("filler(1, 2)"), "<empty string>");
    lineAfter(Command::stepOver);
    EXPECT_EQ(watches.value("filler(1, 2)"), "4: tick red");
    Ide::run(Command::clearHighlighting);
    EXPECT_EQ(watches.value("filler(1, 2)"), "4: tick");

    EXPECT_EQ(watches.text("path/path(1)/x"), "x||integer|42 (&h002a)");
    EXPECT_EQ(watches.value("path(1).x + 1"), "43 (&h002b)");
    EXPECT_EQ(watches.text("nosuch"), "nosuch|BASIC|<?>|<identifier 'nosuch' not found>");
    for (const char* row : {"path(1).x + 1", "2 * 3", "sys.model", "path/path(0)", "nosuch"})
        watches.doubleClick(row, 3);
    EXPECT_THAT(
        ide.user.heard,
        ElementsAre("The value of this expression cannot be modified",
                    "The value of this expression cannot be modified",
                    "The value of this expression cannot be modified",
                    EndsWith("point' cannot be modified as a whole.\nYou can only modify elements of 'path(0)'.")));

    EXPECT_EQ(watches.value("sys.timer"), "'2' 50 (&h32)");
    EXPECT_EQ(modify(dialogs, watches, "sys.timer", "20"), "50");
    EXPECT_EQ(watches.value("sys.timer"), "'.' 20 (&h14) red");
    modifyString(watches, "net.ip", "10.9.8.7");
    EXPECT_EQ(watches.value("net.ip"), "8: 10.9.8.7 red");
    modifyString(watches, "path/path(1)/label", "123456789");
    EXPECT_EQ(watches.value("path/path(1)/label"), "8: 12345678 red");
    EXPECT_EQ(watches.value("path/path(0)"), "structure");

    QTest::mouseMove(watches.view().viewport(), watches.pointOf("path/path(1)", 2));
    const auto isTipShown = [] {
        return std::ranges::any_of(QApplication::topLevelWidgets(), [](QWidget* window) {
            return dynamic_cast<CHtmlTooltip*>(window) && window->isVisible();
        });
    };
    EXPECT_TRUE(eventually(isTipShown));
    lineAfter(Command::stepOver);
    EXPECT_FALSE(isTipShown());
}

TEST_F(Debugger, KeepsTheWatchesThatTheUserAddsEditsRemovesAndDrags) {
    open(basicProgram);
    typeWatch("Add to Watch List", "a, b, c");
    Ide::run(Command::addToWatch);
    watches.view().setColumnWidth(0, 50);
    EXPECT_EQ(watches.text("c"), "c|<?>|<?>|<?> grey");
    typeWatch("Edit Watch Entry", "m(1, 2); d");
    watches.press("b", Qt::Key_F2);
    typeWatch("Edit Watch Entry", " ; ");
    watches.doubleClick("a");
    watches.press("c", Qt::Key_Delete);
    EXPECT_EQ(app().watchList->expressions(), "a, m(1, 2), d");
    EXPECT_EQ(watches.view().columnWidth(0), 50);
    EXPECT_EQ(watches.view().currentIndex().data(), "d");

    QWidget* const area = watches.view().viewport();
    const QPoint from = watches.pointOf("a"), to = watches.pointOf("d");
    QTest::mousePress(area, Qt::LeftButton, {}, from);
    QTest::mouseMove(area, to);
    QTest::mouseRelease(area, Qt::LeftButton, {}, to);
    ide.quit();
    ide.start();
    Ide::open(project);
    EXPECT_EQ(app().watchList->expressions(), "m(1, 2), d, a");
    watches.view().setCurrentIndex(watches.row("d"));
    EXPECT_TRUE(Ide::run(Command::removeFromWatch));
    EXPECT_EQ(app().watchList->expressions(), "m(1, 2), a");
    app().projects->CloseProject();
    EXPECT_THAT(watches.rows(), IsEmpty());
}

TEST_F(Debugger, ArrowKeysWalkTheTreeAndTheFormatFollowsThePreferences) {
    stopInBasic(25);
    watch("path");
    std::string walked;
    for (const Qt::Key key : {Qt::Key_Right, Qt::Key_Right, Qt::Key_Right, Qt::Key_Right, Qt::Key_Right, Qt::Key_Left,
                              Qt::Key_Left, Qt::Key_Left}) {
        QTest::keyClick(&watches.view(), key);
        walked += fromQt(watches.view().currentIndex().data().toString()) + " ";
    }
    EXPECT_EQ(walked, "path path(0) path(0) x x path(0) path(0) path ");

    QTreeView& view = watches.view();
    view.collapseAll();
    for (const QModelIndex& row : {watches.row("path"), view.model()->index(1, 0, watches.row("path"))})
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, view.visualRect(row).topLeft() + QPoint(-8, 8));
    EXPECT_TRUE(view.isExpanded(rowAt(*view.model(), "path/path(1)")));
    watches.doubleClick("path/path(1)");
    EXPECT_FALSE(view.isExpanded(rowAt(*view.model(), "path/path(1)")));

    CPreferencesDlg preferences(PreferencesPage::watch);
    preferences.findChild<QComboBox*>()->setCurrentText("DEC (HEX, C Style)");
    widgetNamed(preferences, "Display hex values in capitals").setChecked(true);
    EXPECT_EQ(widgetNamed<QLineEdit>(preferences, "Preview:").text(), "32315 (0x00007E3B)");
    preferences.apply();
    EXPECT_EQ(watches.value("path/path(1)/x"), "42 (0x002A)");
}

TEST_F(Debugger, DumpsMemoryThatFollowsAChange) {
    stopInBasic(25);
    dialogs.expect("Dump Memory", [](QWidget& dialog) {
        widgetNamed<QLineEdit>(dialog, "Address (hex):").setText("10030");
        widgetNamed<QLineEdit>(dialog, "Length (hex):").setText("1g");
        click(dialog, "OK");
        widgetNamed<QLineEdit>(dialog, "Length (hex):").setText("2");
        click(dialog, "OK");
    });
    Ide::run(Command::dumpMemory);
    EXPECT_THAT(ide.user.heard, ElementsAre("Invalid hex number"));
    const auto dump = [] {
        ShownList{Command::watchPane}.view();
        app().frame().pane(Command::memoryPane).ShowPane(true);
        QApplication::processEvents();
        awaitReads();
        return fromQt(static_cast<QPlainTextEdit*>(app().frame().pane(Command::memoryPane).content())->toPlainText());
    };
    EXPECT_THAT(dump(), StartsWith("@10030  2a 00"));
    watch("path(1).x");
    modify(dialogs, watches, "path(1).x", "'A'");
    EXPECT_THAT(dump(), StartsWith("@10030  41 00"));
    static_cast<CMemoryView*>(app().frame().pane(Command::memoryPane).content())->DumpMemory(0xFFFFFFFF, 0x100);
    EXPECT_THAT(dump(), MatchesRegex("@ffffffff  00 +[.] *\n")); // and not what lies at 0

    dialogs.expect("Memory Breakpoint", [](QWidget& dialog) {
        EXPECT_EQ(widgetNamed<QLineEdit>(dialog, "Address (hex):").text(), "0000");
        EXPECT_EQ(widgetNamed<QLineEdit>(dialog, "Length (hex):").text(), "1");
        EXPECT_EQ(dialog.findChild<QComboBox*>()->currentText(), "Accessed for Writing");
        click(dialog, "Cancel");
    });
    Ide::run(Command::addMemoryBreakpoint);
}

TEST_F(Debugger, DisassemblyAndBreakpointPaneAgreeWithTheDevice) {
    stopInBasic(25);
    EXPECT_THAT(disassembly.rows(), Contains(ContainsRegex("^@[0-9a-f]{6} .F:twice")));
    QTreeView& view = disassembly.view();
    const auto rowOf = [&](uint32_t address) {
        return view.model()
            ->match(view.model()->index(0, 0), Qt::DisplayRole, QString::asprintf("@%06x", address))
            .value(0);
    };
    const QModelIndex stop = rowOf(app().executionPoint.place()->address), second = stop.siblingAtRow(stop.row() + 1);
    EXPECT_NE(stop.data(Qt::DecorationRole).value<QIcon>().cacheKey(),
              second.data(Qt::DecorationRole).value<QIcon>().cacheKey());
    EXPECT_EQ(stop.data(Qt::BackgroundRole), second.data(Qt::BackgroundRole));
    EXPECT_NE(stop.data(Qt::BackgroundRole), stop.siblingAtRow(stop.row() - 1).data(Qt::BackgroundRole));
    view.selectionModel()->select(QItemSelection(stop, stop.siblingAtRow(stop.row() + 2)),
                                  QItemSelectionModel::Select | QItemSelectionModel::Rows);
    app().commands.run(Command::copy, &view);
    EXPECT_EQ(QGuiApplication::clipboard()->text().count("\r\n"), 3);

    app().documents.closeWithoutAsking();
    for (const size_t count : {0, 1}) {
        disassembly.press(second.data().toString(), Qt::Key_F9);
        EXPECT_THAT(breakpoints.rows(), AllOf(SizeIs(count), Each("main.kbs (25) yellow")));
    }
    const auto expectLineAndClose = [] {
        ASSERT_NE(GetActiveEditor(), nullptr);
        EXPECT_EQ(GetActiveEditor()->GetCurrentLine(), 24);
        app().documents.closeWithoutAsking();
    };
    disassembly.doubleClick(second.data().toString());
    expectLineAndClose();
    breakpoints.doubleClick("main.kbs (25)");
    expectLineAndClose();
    EXPECT_TRUE(app().commands.run(Command::goToBreakpoint, &breakpoints.view()));
    expectLineAndClose();

    const int nextRow = second.row();
    EXPECT_EQ(lineAfter(Command::stepInstruction), 25);
    EXPECT_EQ(rowOf(app().executionPoint.place()->address).row(), nextRow);
    breakpoints.press("main.kbs (25)", Qt::Key_Delete);
    toggleBreakpoint("main.kbs", 26);
    lineAfter(Command::run);
    EXPECT_EQ(lineAfter(Command::run), 26);
    EXPECT_TRUE(RenameItem(*app().project->FindItem("main.kbs"), "first.kbs"));
    EXPECT_THAT(breakpoints.rows(), ElementsAre("first.kbs (26)"));
}

TEST_F(Debugger, ShowsAndChangesTheVariablesOfC) {
    stopInC(16);
    EXPECT_THAT(locals.rows(), ElementsAre(StartsWith("any|C|"), "calls|C|int|1 (&h0001)", StartsWith("either|C|"),
                                           "letter|C|char|'A' 65 (&h41)", StartsWith("p|C|")));
    EXPECT_EQ(locals.value("either/bytes/bytes[1]"), "'.' 18 (&h12)");
    EXPECT_EQ(locals.value("p/*p/next/*next/value"), "9 (&h0009)");
    EXPECT_EQ(locals.value("any/*any"), "");

    watch("m[1], bits, ratio, state, &nodes[1], p, bits.lwo");
    EXPECT_THAT(watches.value("bits.lwo"), HasSubstr("lwo"));
    EXPECT_EQ(watches.value("m[1]/m[1][2]"), "60000 (&hea60)");
    EXPECT_THAT(watches.text("m[1]"), StartsWith("m[1]|C|"));
    lineAfter(Command::stepOver);
    EXPECT_EQ(watches.value("bits/low") + watches.value("bits/middle"), "2 (&h0002) red-3 (&hfffd)");
    modify(dialogs, watches, "bits/middle", "-7");
    EXPECT_THAT(rowTexts(*watches.view().model(), watches.row("bits")),
                ElementsAre(EndsWith("|2 (&h0002) red"), EndsWith("|-7 (&hfff9) red"), EndsWith("|200 (&h00c8)")));

    modify(dialogs, watches, "p", "0");
    modify(dialogs, watches, "p", toQt(watches.value("&nodes[1]")));
    EXPECT_EQ(watches.value("p/*p/value"), "8 (&h0008)");
    modify(dialogs, watches, "p", "0xfffffffe");
    EXPECT_THAT(watches.value("p/*p/value"), Not(StartsWith("8")));

    EXPECT_EQ(modify(dialogs, watches, "ratio", std::nullopt), "1.23457");
    EXPECT_EQ(watches.value("ratio"), "1.23457");
    dialogs.expect("Modify Value", [](QWidget& dialog) {
        auto& list = widgetNamed<QComboBox>(dialog, "New value:");
        EXPECT_EQ(list.currentText(), "BUSY - 1");
        list.setCurrentIndex(2);
        click(dialog, "OK");
    });
    watches.doubleClick("state", 3);
    EXPECT_THAT(watches.value("state"), AllOf(StartsWith("-300"), EndsWith("LOST red")));

    EXPECT_EQ(lineAfter(Command::stepOver), 18);
    EXPECT_THAT(locals.rows(), AllOf(Contains("letter|C|int|5 (&h0005) red"), Contains(StartsWith("letter|C|char|"))));
}

TEST_F(Debugger, AWatchTakesTheLanguageThatUnderstandsIt) {
    stopIn({{"main.kbs", "Dim n As Word\nSub on_sys_init()\n    n = 5\nEnd Sub\n"},
            {"other.kc", "struct pair { int a, b; };\nstruct pair both;\n"}},
           3);
    watch("both, n, n >> 1");
    EXPECT_THAT(watches.rows(), ElementsAre(StartsWith("both|C|"), StartsWith("n|BASIC|"), StartsWith("n >> 1|C|")));

    // The device answers Run before its machine has moved. On a busy computer the pause overtakes the machine's thread,
    // and rightly finds the program in its code.
    ASSERT_TRUE(eventually([] {
        if (app().session.state() == State::stopped) Ide::run(Command::run);
        if (app().session.state() == State::running) Ide::run(Command::pause);
        return app().session.state() == State::paused;
    }));
    EXPECT_THAT(watches.value("n"), StartsWith("5 (&h0005)"));
    EXPECT_THAT(locals.rows(), IsEmpty());
    EXPECT_THAT(calls.rows(), IsEmpty());

    const QModelIndex n = watches.row("n");
    Ide::run(Command::run);
    EXPECT_TRUE(eventually([&] { return rowText(n).ends_with(" grey"); }));
    Ide::run(Command::stop);
    EXPECT_THAT(rowText(n), EndsWith(" grey"));
}

TEST_F(Debugger, SaysWhatFailedAndWhere) {
    stopIn({{"main.kbs", R"(Dim r As Real
Dim a(4) As Byte
Dim n As Byte = 9
Sub on_sys_init()
    r = 1 / r
    n = 1
    n = 2
End Sub
)"}},
           5);
    watch("a(n), 5 Mod (n - 9), a(9)");
    EXPECT_EQ(watches.value("a(n)"), "<index 9 is out of range: the array has 4 elements>");
    EXPECT_EQ(watches.value("5 Mod (n - 9)"), "<integer division by zero>");
    EXPECT_EQ(watches.value("a(9)"), "<index 9 is out of range: the array has 4 elements>");
    EXPECT_EQ(lineAfter(Command::run), 5);
    EXPECT_THAT(calls.rows(), ElementsAre("on_sys_init yellow"));
    EXPECT_EQ(lineAfter(Command::stepOver), 6);
    EXPECT_EQ(lineAfter(Command::stepOver), 7); // which still has the stop code
}

TEST_F(Debugger, ShowsATextThatIsLongerThanItsParameter) {
    stopIn({{"main.kbs", R"(Sub show(ByRef s As String(3))
    s = s
End Sub
Sub on_sys_init()
    Dim ten As String(12) = "0123456789"
    show(ten)
End Sub
)"}},
           2);
    watch("s");
    EXPECT_EQ(watches.value("s") + " " + locals.value("s"), "10: 0123456789 10: 0123456789");
    modifyString(locals, "s", "0123456789ABCD");
    EXPECT_EQ(locals.value("s"), "12: 0123456789AB red");
}

// Neither the number of elements nor the capacity of strings is the parameter's.
TEST_F(Debugger, ShowsAndChangesAPassedArrayAsItsOwnerHasDeclaredIt) {
    stopIn({{"main.kbs", R"(Dim names(3) As String(6)
Dim m(2, 5) As Short
Sub show(ByRef a(2) As String, ByRef m(2, 2) As Word)
    a(0) = a(1)
    m(0, 0) = m(1, 1)
End Sub
Sub on_sys_init()
    names(0) = "zero"
    names(1) = "one"
    names(2) = "two"
    m(1, 1) = 11
    show(names, m)
End Sub
)"}},
           4);
    const auto elements = [](const ShownList& list) {
        return list.value("a/a(0)") + " " + list.value("a/a(1)") + " " + list.value("a/a(2)");
    };
    watch("a, names, m(1, 1)");
    EXPECT_EQ(elements(locals), "4: zero 3: one 3: two");
    EXPECT_EQ(elements(watches), "4: zero 3: one 3: two");
    EXPECT_EQ(locals.value("m/m(1)/m(1)(1)") + " " + watches.value("m(1, 1)"), "11 (&h000b) 11 (&h000b)");

    modifyString(locals, "a/a(1)", "changed");
    modifyString(watches, "a/a(2)", "too");
    EXPECT_EQ(watches.value("names/names(0)") + " " + watches.value("names/names(1)") + " " +
                  watches.value("names/names(2)"),
              "4: zero 6: change red 3: too red");
    EXPECT_EQ(lineAfter(Command::stepOver), 5);
    EXPECT_EQ(elements(locals), "6: change red 6: change 3: too");
}

TEST_F(Debugger, ShowsAPassedArrayInCAsTheProgramReadsItThere) {
    stopIn({{"sum.kc", "#includeb \"sum.kbh\"\n"
                       "int seen;\n"
                       "int sum(int __basic (&m)[2][3]) {\n"
                       "    seen = m[1][1];\n"
                       "    return seen;\n"
                       "}\n"},
            {"sum.kbh", "Declare Function sum(ByRef m(2, 3) As Short) As Short\n"},
            {"main.kbs", "Include \"sum.kbh\"\nDim m(2, 5) As Short = {{10, 11, 12, 13, 14}, {20, 21, 22, 23, 24}}\n"
                         "Sub on_sys_init()\nsum(m)\nEnd Sub\n"}},
           5);
    watch("seen, m[1][1]");
    EXPECT_EQ(watches.value("m[1][1]"), watches.value("seen"));
    EXPECT_EQ(locals.value("m/m[1]/m[1][1]"), watches.value("seen"));
}

TEST_F(Debugger, StepsFromAHaltToTheLineBehindIt) {
    stopIn({{"main.kbs", R"(Dim s As String(8)
Dim n As Byte
Sub on_sys_init()
    s = "one"
    n = 1
    sys.halt()
    n = 2
    s = "two"
    n = 3
End Sub
)"}},
           4);
    EXPECT_EQ(lineAfter(Command::run), 6);
    watch("n");
    EXPECT_EQ(lineAfter(Command::stepOver), 7);
    modify(dialogs, watches, "n", "5");
    EXPECT_EQ(shownLine(), 7);
    EXPECT_EQ(lineAfter(Command::stepOver), 8);
    GetActiveEditor()->GotoLine(4);
    EXPECT_EQ(lineAfter(Command::jumpToCursor), 5); // behind a system call
    EXPECT_EQ(lineAfter(Command::stepOver), 6);
}

// The machine stands already where it is to stop, and the user doesn't see it there yet.
TEST_F(Debugger, NoCommandRunsPastABreakpointBehindAHaltOrAFault) {
    open({{"main.kc", "int n, zero;\n"
                      "char* nowhere;\n"
                      "void fail() {\n"
                      "    sys.halt();\n"
                      "    n = 1;\n"
                      "    *nowhere = 1;\n"
                      "    n = 2;\n"
                      "    n / zero;\n"
                      "    n = 3;\n"
                      "    n = 4;\n"
                      "}\n"
                      "void on_sys_init() {\n"
                      "    nowhere = (char*)0x20000;\n"
                      "    while (1) fail();\n"
                      "}\n"}});
    for (const int line : {5, 7, 9})
        toggleBreakpoint("main.kc", line);
    const auto runTo = [](int further) {
        GetActiveEditor()->GotoLine(shownLine() + further - 1);
        return lineAfter(Command::runToCursor);
    };
    const std::pair<const char*, std::function<int()>> ways[] = {
        {"run", [] { return lineAfter(Command::run); }},
        {"run with a caller in view",
         [&] {
             calls.doubleClick("on_sys_init");
             EXPECT_EQ(shownLine(), 14);
             return lineAfter(Command::run);
         }},
        {"step out", [] { return lineAfter(Command::stepOut); }},
        {"step into", [] { return lineAfter(Command::stepInto); }},
        {"step over", [] { return lineAfter(Command::stepOver); }},
        {"step instruction", [] { return lineAfter(Command::stepInstruction); }},
        {"run to the next line", [&] { return runTo(1); }},
        {"run further", [&] { return runTo(2); }},
    };
    for (const auto& [name, goOn] : ways)
        for (const int line : {4, 6, 8}) {
            ASSERT_EQ(lineAfter(Command::run), line) << name;
            ASSERT_EQ(goOn(), line + 1) << name;
        }
}

TEST_F(Debugger, ShowsOnlyWhatTheUserHasDeclared) {
    stopIn({{"main.kc", R"(void on_sys_init() {
    static int calls = 3;
    struct pair { int a, b; } both;
    both.a = calls;
}
)"}},
           4);
    EXPECT_THAT(locals.rows(), ElementsAre("both|C|struct pair|structure", StartsWith("calls|C|int|3 ")));
}

TEST_F(Debugger, ShowsTheVariablesOfAPage) {
    open({{"index.html", "<p>\n<?\nDim visits$ As Word\nvisits$ = 3\nvisits$ = 4\n?>\n"},
          {"main.kbs", "Sub on_sys_init()\n    net.ip = \"127.0.0.1\"\nEnd Sub\n"}});
    toggleBreakpoint("main.kbs", 2);
    ASSERT_EQ(lineAfter(Command::run), 2);
    const auto page = app().database.lineFrom(fullPathOf(*app().project->FindItem("index.html")), 3);
    modify(dialogs, registers, "PC (24-bit)", QString::number(page.value().address));
    EXPECT_EQ(lineAfter(Command::stepOver), 5);
    EXPECT_THAT(locals.rows(), ElementsAre(StartsWith("visits$|BASIC|word|3 (&h0003)")));
}

TEST_F(Debugger, AHiddenPaneFillsWhenItIsShown) {
    stopInBasic(9);
    watch("n");
    const QAbstractItemModel &watched = *watches.view().model(), &local = *locals.view().model();
    for (const Command pane : {Command::watchPane, Command::localsPane})
        app().frame().pane(pane).ShowPane(false);
    lineAfter(Command::stepOver);
    EXPECT_EQ(rowText(rowAt(watched, "n"), 3) + rowText(rowAt(local, "n"), 3), "21 (&h0015)21 (&h0015)");
    EXPECT_EQ(watches.value("n") + locals.value("n"), "42 (&h002a) red42 (&h002a) red");
}

TEST_F(Debugger, AProgramThatOnlyPrintsLeavesNoFrames) {
    stopIn({{"main.kbs", "Sub on_sys_init()\nsys.timer = 9\nWhile True\nsys.debugprint(\"x\")\nWend\nEnd Sub\n"}}, 2);
    const QAbstractItemModel& frames = *calls.view().model();
    EXPECT_EQ(frames.rowCount(), 1);
    Ide::run(Command::run);
    ASSERT_TRUE(Ide::waitFor(State::runningTrace));
    EXPECT_EQ(frames.rowCount(), 0);
    EXPECT_EQ(frames.data({}), QVariant()); // which the key Copy asks for
}

TEST_F(Debugger, CallsInAFileThatTheProjectDoesNotListCanBeChosen) {
    files::replace(ide.home / "twice.kbh", "Function twice(n As Word) As Word\ntwice = n + n\nEnd Function\n");
    stopIn({{"main.kbs", "Include \"../twice.kbh\"\nSub on_sys_init()\nDim n As Word = 4\nn = twice(n)\nEnd Sub\n"}},
           4);
    EXPECT_EQ(lineAfter(Command::stepInto), 2);
    calls.doubleClick("on_sys_init");
    EXPECT_THAT(calls.rows(), ElementsAre("twice", "on_sys_init blue"));
    calls.doubleClick("twice");
    EXPECT_THAT(calls.rows(), ElementsAre("twice yellow", "on_sys_init"));
    EXPECT_THAT(locals.rows(), ElementsAre(StartsWith("n|BASIC|word|4 "), StartsWith("twice|")));
}

TEST_F(Debugger, WritesNothingWhenTheMachineHasGoneOnBehindTheDialog) {
    stopInBasic(17);
    dialogs.expect("Modify Value", [&](QWidget& dialog) {
        auto& edit = widgetNamed<QLineEdit>(dialog, "New value:");
        edit.setText("'AB'");
        click(dialog, "OK");
        edit.setText("7");
        lineAfter(Command::stepOver);
        click(dialog, "OK");
    });
    locals.doubleClick("count", 3);
    EXPECT_THAT(ide.user.heard, ElementsAre("Invalid value for this variable or register"));
    EXPECT_EQ(locals.value("count"), "21 (&h0015)");
}

TEST_F(Debugger, OutlastsHastyStepsARebuildAndADeadDevice) {
    stopInBasic(16);
    watch("path, filler, net.ip, name, count");
    watches.row("path/path(1)/x");
    for (int step = 0; step < 12; ++step) {
        Ide::run(Command::stepInto);
        ASSERT_TRUE(Ide::waitFor(State::stopped));
        if (step == 5) app().watchList->AddToWatch("more", false);
    }
    EXPECT_THAT(watches.value("path/path(1)/x"), StartsWith("42 "));

    Ide::run(Command::stop);
    app().documents.closeWithoutAsking();
    files::replace(path::join(path::folderOf(project), "main.kbs"),
                   fromQt(toQt(basicProgram).replace("x As Short", "x As Long")));
    Ide::run(Command::rebuildAll);
    ASSERT_TRUE(Ide::waitFor(State::built));
    EXPECT_EQ(watches.text("path"), "path|<?>|<?>|<?> grey");
    EXPECT_THAT(locals.rows(), IsEmpty());
    ASSERT_EQ(lineAfter(Command::run), 16);
    EXPECT_EQ(watches.text("path/path(1)/x"), "x||long|0 (&h00000000)");

    QTreeView& view = watches.view();
    simulator.kill();
    watch("path(0), sys.timer");
    EXPECT_FALSE(app().commands.isEnabled(Command::removeFromWatch));
    QTest::keyClick(&view, Qt::Key_Delete);
    Ide::run(Command::stop);
    EXPECT_EQ(watches.value("path(0)"), "<Reading value...> grey");
    EXPECT_TRUE(app().commands.isEnabled(Command::removeFromWatch));
}

// The initialisation and the event each have their own copy of what waits.
TEST_F(Debugger, StopsInEveryCopyOfAFunctionThatWaits) {
    stopIn({{"main.kc", "int waited(int by) {\n"
                        "    static int sum;\n"
                        "    sum += by;\n"
                        "    doevents;\n"
                        "    return by + 1;\n"
                        "}\n"
                        "int first = waited(1);\n"
                        "void on_sys_init() {\n"
                        "    int second = waited(50);\n"
                        "}\n"}},
           5);
    EXPECT_THAT(calls.rows(), ElementsAre("waited yellow", "on_sys_init", "waited", _));
    EXPECT_THAT(locals.rows(), ElementsAre(StartsWith("by|C|int|50 "), StartsWith("sum|C|int|51 ")));
    EXPECT_EQ(lineAfter(Command::stepOver), 10);
    EXPECT_EQ(lineAfter(Command::run), 5);
    EXPECT_THAT(locals.rows(), ElementsAre(StartsWith("by|C|int|1 "), StartsWith("sum|C|int|51 ")));
}

// Each source that includes the header has its own copy of the function and of what it counts.
TEST_F(Debugger, StopsInEveryCopyOfAHeadersFunctionAndTellsNamesakesApart) {
    stopIn({{"counter.kh", "static int calls;\n"
                           "static int counted(int by) {\n"
                           "    return calls += by;\n"
                           "}\n"},
            {"first.kc", "#include \"counter.kh\"\n"
                         "static int state = 1;\n"
                         "int first() { return state += counted(10); }\n"},
            {"second.kc", "#include \"counter.kh\"\n"
                          "static int state = 50;\n"
                          "int first();\n"
                          "void on_sys_init() {\n"
                          "    state += first();\n"
                          "    state += counted(20);\n"
                          "}\n"}},
           3);
    EXPECT_THAT(calls.rows(), ElementsAre("counted yellow", "first", "on_sys_init"));
    watch("state");
    calls.doubleClick("first");
    EXPECT_THAT(watches.value("state"), StartsWith("1 "));
    calls.doubleClick("on_sys_init");
    EXPECT_THAT(watches.value("state"), StartsWith("50 "));

    EXPECT_EQ(lineAfter(Command::run), 3);
    EXPECT_THAT(calls.rows(), ElementsAre("counted yellow", "on_sys_init"));
}

TEST_F(Debugger, RunsToTheCursorOfAProjectThatWasNeverBuilt) {
    open();
    GetActiveEditor()->GotoLine(6);
    EXPECT_EQ(lineAfter(Command::runToCursor), 7);
}

TEST_F(Debugger, RunsToTheCursorInWhicheverCopyComesFirstAndJumpsWithinIt) {
    stopIn({{"second.kc", "#include \"twice.kh\"\n"
                          "int first(int n);\n"
                          "int n;\n"
                          "void on_sys_init() {\n"
                          "    n = 1;\n"
                          "    n = twice(n);\n"
                          "    n = first(n);\n"
                          "    n = twice(n);\n"
                          "    n = 0;\n"
                          "}\n"},
            {"first.kc", "#include \"twice.kh\"\n"
                         "int first(int n) { return twice(n); }\n"},
            {"twice.kh", "static int twice(int n) {\n"
                         "    n = n + n;\n"
                         "    return n;\n"
                         "}\n"}},
           5);
    toggleBreakpoint("second.kc", 9);
    const auto runToCursor = [] {
        app().documents.OpenDocumentByPath("twice.kh");
        GetActiveEditor()->GotoLine(1);
        return lineAfter(Command::runToCursor);
    };
    EXPECT_EQ(runToCursor(), 2);
    EXPECT_THAT(calls.rows(), ElementsAre("twice yellow", "on_sys_init"));
    EXPECT_EQ(runToCursor(), 2);
    EXPECT_THAT(calls.rows(), ElementsAre("twice yellow", "first", "on_sys_init"));

    const auto pc = [] { return app().session.machine().m_Registers[registerPc]; };
    const auto start = pc();
    EXPECT_EQ(lineAfter(Command::stepOver), 3);
    GetActiveEditor()->GotoLine(1);
    EXPECT_EQ(lineAfter(Command::jumpToCursor), 2);
    EXPECT_EQ(pc(), start);
    EXPECT_EQ(lineAfter(Command::run), 9);
}
