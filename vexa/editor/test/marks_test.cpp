#include "system/properties.h"
#include "testing/devices/simulator_process.h"
#include "vexa/editor/test/editing.h"
#include "vexa/editor/views/markers.h"

using namespace vexa;
using testing::ElementsAre;
using testing::ElementsAreArray;

class Marks : public Editing {
protected:
    static std::vector<int> storedBookmarks() {
        std::vector<int> lines;
        for (auto bookmark = com::get(app().project->file(), &IPlixFile::get_FirstBookmark); bookmark;
             bookmark = com::get(*bookmark, &IPlixBookmark::get_Next))
            lines.push_back(com::get(*bookmark, &IPlixBookmark::get_Line));
        std::ranges::sort(lines);
        return lines;
    }
    static void markBoth(int line) {
        editor().GotoLine(line);
        press(Qt::Key_B, Qt::ControlModifier);
        press(Qt::Key_F9);
    }
    static void expectBoth(const std::vector<int>& lines) {
        EXPECT_EQ(editor().markedLines(marker::bookmark), lines);
        EXPECT_EQ(editor().markedLines(marker::breakpoint), lines);
        EXPECT_EQ(storedBookmarks(), lines);
        EXPECT_THAT(app().breakpoints.linesOf(document().item()), ElementsAreArray(lines));
    }
};

TEST_F(Marks, StayWithTheirLines) {
    open({{"main.kbs", ""}});
    const struct {
        TextRange selection;
        const char* keys;
        std::vector<int> lines;
    } cases[] = {
        {{5, 5}, "\n", {1, 3, 5}}, {{5, 5}, "\n\b", {1, 2, 4}}, {{3, 3}, "\n", {2, 3, 5}}, {{3, 3}, "\b", {0, 1, 3}},
        {{3, 5}, "\b", {1, 2, 4}}, {{3, 6}, "\b", {1, 3}},      {{6, 6}, "\b", {1, 3}},    {{4, 10}, "\b", {1, 2}},
        {{4, 10}, "\n", {1, 3}},   {{12, 12}, "\b", {1, 2, 3}}, {{0, 14}, "\b", {}},
    };
    for (const auto& [selection, keys, lines] : cases) {
        SCOPED_TRACE(text::format("%d to %d", selection.start, selection.end));
        set("'a\n'b\n'c\n'd\n'e");
        for (const int line : {4, 1, 2})
            markBoth(line);
        editor().SetSel(selection);
        type(keys);
        expectBoth(lines);
        for (const int line : lines) // of two that have met, none is left
            markBoth(line);
        expectBoth({});
    }
}

TEST_F(Marks, MoveDownWithTheTextOfAnIndentedLine) {
    open({{"main.kbs", "Sub s()\n\tx = 1\nEnd Sub\n"}});
    markBoth(1);
    press(Qt::Key_Home);
    type("\n");
    EXPECT_EQ(shown(), "Sub s()\n\t\n\t|x = 1\nEnd Sub\n");
    expectBoth({2});
    ide.run(Command::undo);
    expectBoth({1});
}

TEST_F(Marks, FollowUndoAndSurviveReloadAndRestart) {
    open({{"main.kbs", lines(200)}});
    markBoth(100);
    editor().GotoLine(0);
    type("\n");
    expectBoth({101});
    ide.run(Command::undo);
    expectBoth({100});

    editor().GotoLine(190);
    ide.run(Command::toggleBookmark);
    files::replace(pathOf("main.kbs"), lines(150));
    ASSERT_TRUE(app().documents.reload(document()));
    expectBoth({100});

    editor().MoveCaret(777);
    editor().scrollToLine(70);
    ide.quit();
    ide.start();
    ASSERT_TRUE(ide.open(pathOf("demo.kpr")));
    expectBoth({100});
    QApplication::processEvents();
    EXPECT_EQ(editor().GetCurrentPos(), 777);
    EXPECT_EQ(editor().GetFirstVisibleLine(), 70);
}

TEST_F(Marks, ShowWhatTheBrowserFindsInUnsavedText) {
    open({{"main.kbs", "Sub a()\n\nEnd Sub\n#if 0\nold\n#endif\n"},
          {"index.html", "<p>\n<?\nDim b As Byte\n?>\n<p>\n"}});
    EXPECT_THAT(editor().markedLines(marker::delimiter), ElementsAre(2));
    EXPECT_TRUE(editor().HasMarker(4, marker::excludedCode));
    EXPECT_FALSE(editor().HasMarker(2, marker::excludedCode));
    editor().GotoLine(1);
    type("zz = 1");
    EXPECT_TRUE(eventually([] { return editor().HasIndicator(indicator::error, 9); }));

    // Neither discarded text nor the text before a reload is remembered.
    app().documents.closeWithoutAsking(document());
    const auto file = browserFileOf(*app().project->FindItem("main.kbs"));
    const auto errorCount = [&] {
        const auto errors = com::get(*file, &IKvBrowserFile::get_ErrorList);
        return errors ? com::get(*errors, &IKvErrorList::get_Count) : 0;
    };
    EXPECT_EQ(errorCount(), 0u);
    show("main.kbs");
    files::replace(pathOf("main.kbs"), "Sub a()\nyy = 1\nEnd Sub\n");
    app().documents.reload(document());
    EXPECT_EQ(errorCount(), 1u);

    show("index.html");
    std::string strip;
    for (int line = 0; line < 5; ++line)
        strip += editor().send(Editor::SCI_MARGINGETSTYLE, line) == margin::codeStripStyle ? '#' : '.';
    EXPECT_EQ(strip, ".###.");
}

TEST_F(Marks, FollowTheProgram) {
    const SimulatorProcess simulator;
    open({{"main.kbs", "Dim n As Word\nSub on_sys_init()\n' from here\nn = 1\nn = 2\nn = 3\nn = 4\nEnd Sub\n"}},
         simulator.mac());
    ide.run(Command::build);
    ASSERT_TRUE(ide.waitFor(State::built));
    QTest::mouseClick(editor().viewport(), Qt::LeftButton, {}, {5, editor().TextHeight() * 2 + 3});
    ASSERT_TRUE(eventually([] { return editor().HasMarker(3, marker::breakpoint); }));

    const auto standsOn = [](int line) {
        return eventually([=] {
            return app().session.state() == State::stopped &&
                   editor().markedLines(marker::executionArrow) == std::vector{line};
        });
    };
    ide.run(Command::run);
    ASSERT_TRUE(standsOn(3));
    EXPECT_TRUE(editor().HasMarker(3, marker::executionLine));
    EXPECT_FALSE(editor().HasMarker(3, marker::currentLine));
    editor().GotoLine(5);
    press(Qt::Key_F10, Qt::ControlModifier);
    ASSERT_TRUE(standsOn(5));
    editor().GotoLine(4);
    press(Qt::Key_F11, Qt::ControlModifier);
    ASSERT_TRUE(standsOn(4));

    struct : Disassembly {
        void ShowInDisassembly(uint32_t address) override { shown = address; }
        uint32_t shown = 0;
    } disassembly;
    app().disassembly = &disassembly;
    const QPoint point = editor().PointFromPosition(editor().GetCurrentPos()) + QPoint(2, 2);
    QTest::mouseClick(editor().viewport(), Qt::LeftButton, {}, point);
    QTest::mouseDClick(editor().viewport(), Qt::LeftButton, Qt::ControlModifier, point);
    EXPECT_TRUE(eventually([&] { return disassembly.shown == app().executionPoint.place()->address; }));
    app().disassembly = nullptr;
    editor().GotoLine(4);

    editor().HighlightMatches("n");
    press(Qt::Key_Escape);
    EXPECT_EQ(app().session.state(), State::stopped);
    type("x");
    EXPECT_THAT(ide.user.heard, ElementsAre("This will end the debug session, are you sure?"));
    EXPECT_EQ(editor().GetLine(4), "xn = 2");
    EXPECT_THAT(editor().markedLines(marker::executionLine), ElementsAre());
}
