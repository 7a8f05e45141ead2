#include "vexa/editor/call_tree/call_nodes.h"
#include "vexa/editor/call_tree/call_tree.h"
#include "vexa/editor/test/assisting.h"

#include <QTreeWidget>

namespace vexa {
namespace {

TEST(ItemLabels, FollowTheDisplayOptions) {
    using Options = BrowserDisplayOptions;
    const std::pair<Options, const char*> cases[] = {
        {{}, "Z (1 Byte), a, b (12 Bytes), "},
        {{Options::byName, true, true, false}, "b @ a.kbs, a, Z @ z.kbs, "},
        {{Options::byFileName, false, true}, "a, a.kbs: b (12 Bytes), z.kbs: Z (1 Byte), "},
        {{Options::byMemoryUsage}, "Z (1 Byte), b (12 Bytes), a, "},
        {{Options::byMemoryUsage, true}, "b (12 Bytes), Z (1 Byte), a, "},
    };
    for (const auto& [options, expected] : cases) {
        std::vector<ItemLabel> labels{{"a"}, {"b", "a.kbs", 12}, {"Z", "z.kbs", 1}};
        std::ranges::sort(labels, std::bind(comesBefore, std::placeholders::_1, std::placeholders::_2, options));
        std::string texts;
        for (const ItemLabel& label : labels)
            texts += MakeBrowserLabel(label, options) + ", ";
        EXPECT_EQ(texts, expected);
    }
}

TEST(CallTreePlace, IsInsideTheMainWindow) {
    EXPECT_EQ(fitInside({50, 50}, {100, 100}, {800, 600}, 14), QRect(50, 50, 100, 100));
    EXPECT_EQ(fitInside({750, 550}, {100, 100}, {800, 600}, 14), QRect(700, 500, 100, 100));
    EXPECT_EQ(fitInside({50, 50}, {100, 900}, {800, 600}, 14), QRect(50, 0, 114, 600));
    EXPECT_EQ(fitInside({50, 50}, {900, 100}, {800, 600}, 14), QRect(0, 50, 800, 114));
}

class CallTree : public Assisting {
protected:
    CallTree() {
        open({{"main.kbs", R"(Sub leaf(ignored As Byte)
End Sub
Sub middle()
Dim spare As Long
Dim used As Byte
used = 1
leaf(used)
sys.debugprint(str(used))
End Sub
Sub lonely()
middle() ' here
End Sub
Sub starter()
middle()
End Sub
Sub on_sys_init()
starter()
End Sub
)"}});
    }

    // "Calls (1) { leaf! }": a mark is a "!".
    static std::string outline(const std::vector<CallNode>& nodes) {
        std::string text;
        for (const CallNode& node : nodes) {
            text += node.label.name + (node.isMarked ? "! " : " ");
            if (node.canOpen()) text += "{ " + outline(node.children({})) + "} ";
        }
        return text;
    }
    static std::vector<CallNode> groupsOf(const char* name) { return callGroupsOf(*FindCodeItem(name)); }
    static QTreeWidget& tree() { return widgetNamed<QTreeWidget>(app().frame(), "Call Tree"); }
    void showTree() {
        editor().MoveCaret(positionOf("middle() '"));
        ASSERT_TRUE(ide.run(Command::showCallTree));
        ASSERT_TRUE(tree().isVisible() && tree().hasFocus());
    }
    static QRect reveal(int group, int row) {
        tree().topLevelItem(group)->setExpanded(true);
        const QRect place = tree().visualItemRect(tree().topLevelItem(group)->child(row));
        EXPECT_TRUE(tree().viewport()->rect().contains(place));
        return place;
    }
};

TEST_F(CallTree, ListsCallersCalleesAndLocals) {
    EXPECT_EQ(outline(groupsOf("middle")), "Called by (2) { lonely! starter { on_sys_init } } Calls (1) { leaf } "
                                           "Locals (2)! { spare! used } ");
    EXPECT_EQ(outline(groupsOf("sys")), "");
    ide.run(Command::build);
    ASSERT_TRUE(ide.waitFor(State::built));
    const std::vector<CallNode> groups = groupsOf("middle");
    EXPECT_THAT(outline(groups), testing::AllOf(testing::HasSubstr(" starter { on_sys_init } }"),
                                                testing::EndsWith("{ leaf } Locals (2)! { spare! used } ")));
    EXPECT_EQ(MakeBrowserLabel(groups[2].children({}).at(0).label, {.showFileNames = true}),
              "spare @ main.kbs (4 Bytes)");
}

TEST_F(CallTree, LeadsToThePageThatCalls) {
    ide.run(Command::closeProject);
    ide.open(ide.newProject(
        {{"main.kbs", "Public Sub put()\nEnd Sub\n"}, {"index.html", "<? Declare Sub put()\nput() ?>\n"}}));
    ide.run(Command::build);
    ASSERT_TRUE(ide.waitFor(State::built));
    const CallNode page = groupsOf("put").at(0).children({}).at(0);
    EXPECT_FALSE(page.isMarked);
    EXPECT_THAT(page.definition().value().path, testing::EndsWith("index.html"));
}

// The program database sees only whole variables.
TEST_F(CallTree, MarksNoLocalOfWhichAPartIsUsed) {
    ide.run(Command::closeProject);
    ide.open(ide.newProject({{"main.kbs", R"(Type spot
x As Byte
name As String
End Type
Sub parts()
Dim member As spot
Dim element(3) As Byte
Dim counted(3) As Byte
Dim spare As spot
member.name = "a"
element(2) = countof(counted)
End Sub
Sub on_sys_init()
parts()
End Sub
)"},
                             {"blocks.kc", R"(int half(int whole)
{
    int result = whole / 2;
    return result;
}
void on_sys_timer()
{
    half(4);
    { int again; again = 1; }
    {
        int again;
    }
    int sized = sizeof(sized);
}
)"}}));
    for (const State state : {State::editing, State::built}) {
        ASSERT_TRUE(ide.waitFor(state));
        EXPECT_THAT(outline(groupsOf("parts")), testing::EndsWith("Locals (4)! { counted element member spare! } "));
        EXPECT_THAT(outline(groupsOf("on_sys_timer")), testing::EndsWith("Locals (3)! { again again! sized } "));
        EXPECT_THAT(outline(groupsOf("half")), testing::EndsWith("Locals (2) { result whole } "));
        ide.run(Command::build);
    }
}

TEST_F(CallTree, LeadsToDefinitionsBeforeAndAfterABuild) {
    for (int round = 0; round < 2; ++round) {
        for (const auto& [group, row, line] : {std::tuple{1, 0, 0}, {2, 1, 4}}) {
            showTree();
            QTest::mouseDClick(tree().viewport(), Qt::LeftButton, {}, reveal(group, row).center());
            EXPECT_EQ(editor().GetCurrentLine(), line) << round;
            EXPECT_FALSE(tree().isVisible());
        }
        ide.run(Command::build);
        ASSERT_TRUE(ide.waitFor(State::built));
    }
}

TEST_F(CallTree, ExplainsItsRowsAndServesTheKeyboard) {
    showTree();
    const QRect spare = reveal(2, 0);
    moveMouse(*tree().viewport(), spare.topLeft() + QPoint(6, 6));
    EXPECT_EQ(awaitTip(), "This item is not used anywhere");
    moveMouse(*tree().viewport(), spare.center());
    EXPECT_EQ(awaitTip(), "spare as long");
    moveMouse(*tree().viewport(), tree().visualItemRect(tree().topLevelItem(2)).center());
    EXPECT_EQ(tip(), "");

    QTest::keyClick(&tree(), Qt::Key_Return); // on a group
    QTest::keyClick(&tree(), Qt::Key_Down);
    QTest::keyClick(&tree(), Qt::Key_Return);
    EXPECT_EQ(editor().GetLine(editor().GetCurrentLine()), "Dim spare As Long");

    showTree();
    QTreeWidgetItem& callers = *tree().topLevelItem(0);
    tree().setCurrentItem(&callers);
    QTest::keyClick(&tree(), Qt::Key_Asterisk);
    ASSERT_EQ(callers.childCount(), 2);
    EXPECT_EQ(callers.child(1)->childCount(), 0); // only one level
    const QPoint leaf = reveal(1, 0).center();
    QTest::mouseClick(tree().viewport(), Qt::RightButton, {}, leaf);
    QContextMenuEvent request(QContextMenuEvent::Mouse, leaf, tree().viewport()->mapToGlobal(leaf));
    QApplication::sendEvent(tree().viewport(), &request);
    chooseInMenu("Go to Definition");
    EXPECT_EQ(editor().GetCurrentLine(), 0);
}

TEST_F(CallTree, GoesWithEscapeOrAClickOutside) {
    showTree();
    QTest::keyClick(&tree(), Qt::Key_Escape);
    EXPECT_FALSE(tree().isVisible());
    EXPECT_TRUE(editor().hasFocus());

    int hidden = 0;
    ASSERT_TRUE(GetCallTree().Show({5000, 5000}, *FindCodeItem("middle"), [&] { ++hidden; }));
    tree().topLevelItem(0)->setExpanded(true);
    EXPECT_TRUE(app().frame().rect().contains(GetCallTree().geometry()));
    QTest::mouseClick(&app().frame().status(), Qt::LeftButton, {}, {3, 3});
    EXPECT_FALSE(tree().isVisible());
    showTree();
    GetCallTree().Hide();
    EXPECT_EQ(hidden, 1);
}

}
}
