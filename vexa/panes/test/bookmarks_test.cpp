#include "vexa/panes/test/panes.h"

#include "vexa/editor/views/markers.h"
#include "vexa/project/commands/items.h"

using namespace vexa;

namespace {

class Bookmarks : public PanesTest {
protected:
    Bookmarks() {
        open({{"a.kbs", "'\n'\n'\n'\n"}, {"b.kbs", "\n\n\n"}});
        for (const auto& [name, line] : {std::pair("a.kbs", 3), {"b.kbs", 2}, {"a.kbs", 1}}) {
            show(name);
            editor().GotoLine(line - 1);
            ide.run(Command::toggleBookmark);
        }
    }
    static QTreeWidget& list() { return treeOf(Command::bookmarksPane); }
    static std::string rows() { return captionsBelow(*list().invisibleRootItem()); }
};

}

TEST_F(Bookmarks, FollowEditsAndAreVisitedInTurn) {
    EXPECT_EQ(rows(), "a.kbs (3)|b.kbs (2)|a.kbs (1)");
    ide.run(Command::nextBookmark);
    insert(1, "'\n'\n");
    EXPECT_EQ(rows(), "a.kbs (5)|b.kbs (2)|a.kbs (1)");
    for (const auto& [modifier, expected] :
         {std::pair(Qt::NoModifier, "b.kbs:2"), {Qt::ShiftModifier, "a.kbs:5"}, {Qt::ShiftModifier, "a.kbs:1"}}) {
        QTest::keyClick(&editor(), Qt::Key_F2, modifier);
        EXPECT_EQ(place(), expected);
    }
    doubleClickOn(*list().topLevelItem(1));
    EXPECT_EQ(place(), "b.kbs:2");

    ide.run(Command::saveAll);
    ide.run(Command::closeProject);
    EXPECT_EQ(rows(), "");
    EXPECT_FALSE(ide.run(Command::nextBookmark));
    openProject(folder + "demo.kpr");
    EXPECT_EQ(list().topLevelItemCount(), 3);
    EXPECT_TRUE(ide.run(Command::nextBookmark));
}

TEST_F(Bookmarks, AreRemovedWithTheirMarkers) {
    QTest::keyClick(&list(), Qt::Key_Delete);
    EXPECT_EQ(rows(), "a.kbs (3)|b.kbs (2)");
    EXPECT_EQ(editor().markedLines(marker::bookmark), std::vector{2});
    EXPECT_EQ(menuOf(*list().topLevelItem(0)), "Go to Bookmark||Remove|Remove All");

    ide.user.answers = {false};
    app().commands.run(Command::removeAllBookmarks, &list());
    EXPECT_EQ(rows(), "a.kbs (3)|b.kbs (2)");
    app().commands.run(Command::removeAllBookmarks, &list());
    EXPECT_EQ(rows(), "");
    EXPECT_THAT(editor().markedLines(marker::bookmark), testing::IsEmpty());
}

TEST_F(Bookmarks, GoWithTheirFile) {
    RenameItem(*app().project->FindItem("b.kbs"), "c.kbs");
    EXPECT_EQ(rows(), "a.kbs (3)|c.kbs (2)|a.kbs (1)");
    RemoveItem(*app().project->FindItem("a.kbs"));
    EXPECT_EQ(rows(), "c.kbs (2)");
    ide.run(Command::toggleBookmark);
    EXPECT_THAT(rows(), testing::Not(testing::HasSubstr("a.kbs")));
}
