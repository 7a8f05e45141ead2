#include "testing/devices/simulator_process.h"
#include "vexa/editor/control/source_edit_ctrl.h"
#include "vexa/editor/test/assisting.h"

#include <QMenu>

namespace vexa {
namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

TEST(Tooltip, StaysOnTheScreen) {
    const std::pair<QRect, QPoint> cases[] = {
        {{10, 10, 40, 20}, {10, 30}},
        {{950, 10, 40, 20}, {790, 30}},
        {{10, 560, 40, 20}, {10, 460}},
        {{-300, -200, 0, 0}, {0, 0}},
    };
    for (const auto& [anchor, corner] : cases)
        EXPECT_EQ(placeBeside(anchor, {200, 100}, {0, 0, 1000, 600}), corner);
}

TEST(Tooltip, WrapsAtFiveHundredPixels) {
    CHtmlTooltip tooltip(nullptr);
    tooltip.LayOut("some words");
    const QSize oneLine = tooltip.size();
    EXPECT_LT(oneLine.width(), 120);
    for (const QString& text : {QString("some words ").repeated(20), QString(300, 'x')}) {
        tooltip.LayOut(text);
        EXPECT_EQ(tooltip.width(), 500);
        EXPECT_GT(tooltip.height(), oneLine.height());
    }
    tooltip.LayOut(QString::fromStdString(plainTextAsHtml("<b>a</b>\n&lt;")));
    EXPECT_EQ(tooltip.accessibleDescription(), "<b>a</b>\n&lt;");
}

class Tips : public Assisting {
protected:
    void runTo(const std::string& name, const std::string& source, std::string_view line) {
        simulator.emplace();
        open({{name, source}}, simulator->mac());
        editor().MoveCaret(positionOf(line));
        ide.run(Command::toggleBreakpoint);
        ide.run(Command::run);
        ASSERT_TRUE(ide.waitFor(State::stopped));
    }

    std::optional<SimulatorProcess> simulator;
};

TEST_F(Tips, SayWhatAWordMeans) {
    open({{"main.kbs", "Sub on_key(action As Byte, key As Byte)\nkey = 1\nzz = 1\nEnd Sub\n"}});
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(tipOver("key = "), "key as byte");
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(450));
    EXPECT_TRUE(editor().hasFocus());
    EXPECT_EQ(tipOver("zz"), "unknown identifier: zz");
    type("'");
    EXPECT_EQ(tip(), "");

    type("\b");
    editor().MoveCaret(positionOf("key = "));
    ide.run(Command::quickInfoTip);
    EXPECT_EQ(awaitTip(), "key as byte");
    hover("action");
    EXPECT_EQ(tip(), "key as byte");
    type("\x06");
    EXPECT_TRUE(eventually([] { return tip().empty(); }));
}

TEST_F(Tips, NeverCoverAMenu) {
    CHtmlTooltip tooltip(nullptr);
    QMenu menu;
    menu.addAction("Remove");
    menu.popup({});
    tooltip.ShowSoon();
    QApplication::processEvents();
    EXPECT_FALSE(tooltip.isVisible());

    menu.close();
    tooltip.ShowSoon();
    EXPECT_TRUE(eventually([&] { return tooltip.isVisible(); }));
}

TEST_F(Tips, OfArgumentsFollowFastTyping) {
    open({{"main.kbs", ""}});
    set("Sub two(a As Word, b As Word)\nEnd Sub\nSub s()\n|\nEnd Sub\n");
    type("two(12");
    EXPECT_EQ(awaitTip(), "sub two(a as word, b as word)");
    const QImage first = window("Tip")->grab().toImage();
    type(", 3");
    EXPECT_TRUE(eventually([&] { return window("Tip") && window("Tip")->grab().toImage() != first; }));
    type(")");
    EXPECT_TRUE(eventually([] { return tip().empty(); }));
}

TEST_F(Tips, NameItemsForOtherViews) {
    open({{"main.kbs", "Const LIMIT = 300\nSub s()\nDim own As Long\nown = 1\nEnd Sub\n"}});
    const auto found = [](const char* name, std::optional<SourcePlace> place = {}) {
        const Ref<IKvSrcItem> item = GetExpressionAtPosition(name, place);
        return item ? GetQualifiedName(*item) : "none";
    };
    EXPECT_EQ(found("lamp.play.x"), "lamp.play");
    EXPECT_EQ(found("lamp.nothing"), "lamp");
    EXPECT_EQ(found("own"), "none");
    EXPECT_EQ(found("own", SourcePlace{pathOf("main.kbs"), 3, 0}), "own");
    GetMainHoverTip().ShowForSourceItem("LIMIT", {}, app().languages[EKvLang_Basic]);
    EXPECT_THAT(awaitTip(), StartsWith("const LIMIT = 300 (&h"));
}

TEST_F(Tips, ShowTheValuesOfBasic) {
    runTo("main.kbs", R"(Const LIMIT = 900
Type spot
x As Byte
End Type
Dim total As Word
Dim where As Spot
Sub other()
Dim n1 As Byte
n1 = 0 ' elsewhere
End Sub
Sub on_sys_init()
Dim n1 As Word
n1 = 41
sys.timer = 20
total = n1 + LIMIT
where.x = 1
other()
End Sub
)",
          "where.x");
    EXPECT_THAT(tipOver("n1 = 41"), AllOf(StartsWith("n1 as word"), HasSubstr("41 (&h"), Not(HasSubstr("belongs"))));
    EXPECT_THAT(tipOver("n1 = 0"), AllOf(HasSubstr("41"), EndsWith("a variable from a different scope")));
    EXPECT_THAT(tipOver("total = "), AllOf(HasSubstr("941 (&h"), EndsWith("a global variable")));
    EXPECT_THAT(tipOver("timer"), AllOf(HasSubstr("sys.timer"), HasSubstr("20 (&h")));
    EXPECT_THAT(tipOver("LIMIT\n"), StartsWith("const LIMIT = 9"));
    EXPECT_EQ(tipOver("where.x"), "where as type spot");
    EXPECT_EQ(tipOver("other()\nEnd"), "sub other()");

    press(Qt::Key_Escape);
    EXPECT_EQ(tip(), "");
    EXPECT_EQ(app().session.state(), State::stopped);
}

TEST_F(Tips, TellALoopsNamesFromThoseOfItsCondition) {
    runTo("main.kbs", R"(Sub on_sys_init()
Dim n1 As Word
n1 = 1
While n1 < 40
Dim n1 As Word
n1 = 77
sys.timer = 20
Exit While
Wend
End Sub
)",
          "While");
    EXPECT_THAT(tipOver("n1 < 40"), EndsWith("1 (&h0001)"));
    editor().MoveCaret(positionOf("sys.timer"));
    ide.run(Command::runToCursor);
    ASSERT_TRUE(ide.waitFor(State::stopped));
    EXPECT_THAT(tipOver("n1 = 77"), EndsWith("77 (&h004d)"));
    EXPECT_THAT(tipOver("n1 < 40"), AllOf(HasSubstr("77"), EndsWith("a variable from a different scope")));
}

TEST_F(Tips, ShowTheValuesOfCUnderTheirOwnNames) {
    runTo("main.kc", R"(enum mood { SAD, GLAD };
struct spot { int x; } where;
char letters[8];
int numbers[2];
struct link { int x; struct link* next; };
int room[sizeof(struct link)];
void on_sys_init() {
int number = 77;
int* pointer = &number;
struct spot* far = &where;
letters[0] = 'h'; numbers[0] = GLAD; room[0] = 1;
{ int number = 5;
  far->x = number; }
number = *pointer + far->x;
}
)",
          "number = *");
    EXPECT_THAT(tipOver("number; }"), AllOf(HasSubstr("77"), EndsWith("a variable from a different scope")));
    hover("number = *");
    EXPECT_TRUE(eventually([] { return tip().ends_with("77 (&h004d)"); })) << tip();
    EXPECT_THAT(tipOver("room[0]"), HasSubstr("room[6]")); // pointers have 4 bytes on this platform
    EXPECT_THAT(tipOver("pointer +"), AllOf(HasSubstr("pointer"), HasSubstr(" -> 77")));
    EXPECT_THAT(tipOver("GLAD;"), AllOf(HasSubstr("GLAD"), Not(HasSubstr("pointer"))));
    EXPECT_THAT(tipOver("letters[0]"), HasSubstr("\"h\""));
    EXPECT_THAT(tipOver("numbers[0]"), AllOf(HasSubstr("numbers[2]"), Not(HasSubstr("array"))));

    // The target of the one is no value, that of the other is still being read.
    const LanguageDefinition& c = app().languages[EKvLang_C];
    for (const char* pointer : {"far", "pointer"}) {
        Listening listening;
        bool isRead = false;
        app().memory->idle.listen(listening, [&] { isRead = true; });
        ASSERT_TRUE(GetMainHoverTip().EvaluateExpression(pointer, {}, c));
        if (pointer[0] == 'f') eventually([&] { return isRead; });
        GetMainHoverTip().EvaluateExpression("number", {}, c);
        EXPECT_THAT(awaitTip(), AllOf(HasSubstr("77"), Not(HasSubstr("->"))));
    }
}

using Definitions = Assisting;

TEST_F(Definitions, AreReachedByKeyAndByLink) {
    files::replace(ide.home / "far.kbh", "Declare Sub far_away()\n"); // as of a library
    open({{"main.kbs", "Include \"../far.kbh\"\nSub near()\nEnd Sub\nSub s()\nnear() ' 1\nfar_away() ' 2\n"
                       "lamp.play(\"\", True)\nEnd Sub\n"},
          {"other.kbs", "\n\nSub far_away()\nEnd Sub\n"}});
    const auto isLink = [](const char* text) {
        return editor().HasIndicator(indicator::definitionLink, positionOf(text));
    };
    hover("play", Qt::ControlModifier);
    awaitTip();
    EXPECT_FALSE(isLink("play"));
    hover("near() '");
    QTest::keyPress(&editor(), Qt::Key_Control);
    ASSERT_TRUE(eventually([&] { return isLink("near() '"); }));
    QTest::mouseClick(editor().viewport(), Qt::LeftButton, Qt::ControlModifier, pointOf("near() '"));
    EXPECT_EQ(editor().GetCurrentLine(), 1);
    EXPECT_FALSE(isLink("near() '"));
    hover("far_away() '", Qt::ControlModifier);
    EXPECT_TRUE(eventually([&] { return isLink("far_away() '"); }));

    editor().MoveCaret(positionOf("far_away() '"));
    EXPECT_EQ(nameOf(*sourceEditorOf(&document())->GetScopeAtCaret()), "s");
    press(Qt::Key_F12);
    EXPECT_EQ(document().path(), pathOf("other.kbs"));
    EXPECT_EQ(editor().GetCurrentLine(), 2);
}

TEST_F(Definitions, InFilesThatTheProjectDoesNotListLeadToNoNamesake) {
    files::replace(ide.home / "twice.kbh", "Sub twice()\nEnd Sub\n");
    open({{"main.kbs", "Include \"../twice.kbh\"\nSub s()\ntwice() ' call\nEnd Sub\n"}, {"twice.kbh", ""}});
    editor().MoveCaret(positionOf("twice() '"));
    ASSERT_TRUE(ide.run(Command::goToDefinition));
    EXPECT_EQ(document().path(), pathOf("main.kbs"));
    EXPECT_TRUE(labelsOf(app().frame().status()).contains("No file of the project defines this"));
}

TEST_F(Definitions, LeadBackHoweverNearTheyAreAndWhateverIsWrittenThere) {
    open({{"main.kbs", "\nSub near()\nEnd Sub\nSub s()\nnear() ' call\nEnd Sub\n"}});
    editor().MoveCaret(positionOf("near() '"));
    press(Qt::Key_F12);
    EXPECT_EQ(editor().GetCurrentLine(), 1);
    type("Const LIMIT = 5\n");
    ide.run(Command::goBack);
    EXPECT_EQ(editor().GetCurrentPos(), positionOf("near() '"));
}

TEST_F(Definitions, AreThoseUnderTheMouseAfterScrolling) {
    open({{"main.kbs", lines(100, "Sub p%d()\nEnd Sub\n") + "Sub s()\n" + lines(100, "p%d() ' call\n") + "End Sub\n"}});
    const std::function<void(QPoint)> ways[] = {turnWheelDown,
                                                [](QPoint) { press(Qt::Key_Down, Qt::ControlModifier); }};
    for (const auto& scroll : ways) {
        hover("p50() '");
        const QPoint mouse = pointOf("p50() '");
        scroll(mouse);
        editor().viewport()->repaint();
        const int position = editor().PositionFromPointClose(mouse);
        const std::string call = editor().GetLine(editor().LineFromPosition(position));
        ASSERT_THAT(call, Not(StartsWith("p50")));
        QTest::keyPress(&editor(), Qt::Key_Control);
        ASSERT_TRUE(eventually([&] { return editor().HasIndicator(indicator::definitionLink, position); }));
        QTest::mouseClick(editor().viewport(), Qt::LeftButton, Qt::ControlModifier, mouse);
        EXPECT_EQ(editor().GetLine(editor().GetCurrentLine()) + " ' call", "Sub " + call);
    }
}

TEST_F(Definitions, AreOfTheTextAsItIsNow) {
    struct Views : WatchList, ProjectBrowser {
        void AddToWatch(const std::string& expression, bool) override { heard += "watch " + expression + ";"; }
        bool hasItem(const std::string& name) override { return name != "v"; }
        void showItem(const std::string& name, const std::string&) override { heard += "show " + name + ";"; }
        std::string heard;
    } views;
    open({{"main.kbs", ""}});
    app().watchList = &views;
    app().projectBrowser = &views;
    for (const auto& [statement, isProcedure] :
         {std::pair{"|s()", true}, {"|v = 1", false}, {"sys.ti|mer = 1", false}, {"^v + 1|", false}}) {
        set(std::string("Dim v As Byte\nSub s()\n") + statement + "\nEnd Sub\n");
        EXPECT_EQ(app().commands.isEnabled(Command::showCallTree), isProcedure) << statement;
        ide.run(Command::addToWatch);
        ide.run(Command::showInBrowser);
    }
    EXPECT_EQ(views.heard, "watch s;show s;watch v;watch sys.timer;show sys.timer;watch v + 1;");
    app().watchList = nullptr;
    app().projectBrowser = nullptr;
}

}
}
