#include "vexa/panes/hex/binary_document.h"

#include "vexa/editor/room.h"
#include "vexa/panes/room.h"
#include "vexa/project/room.h"
#include "vexa/testing/ide.h"

#include <QClipboard>
#include <QScrollBar>
#include <gmock/gmock.h>

using namespace vexa;
using namespace std::string_literals;
using testing::ElementsAre;

namespace {

class BinaryFile : public testing::Test {
protected:
    CBinaryView& open(const std::string& bytes) {
        ide.open(ide.newProject({{"data.bin", bytes}}));
        document = app().documents.OpenDocumentByPath("data.bin");
        return *static_cast<CBinaryView*>(document->view());
    }
    std::string saved() {
        ide.run(Command::save);
        return files::readText(document->path());
    }

    Ide ide{{installProject, installEditor, installPanes}};
    CVexaDocument* document = nullptr;
};

}

TEST_F(BinaryFile, TakesComposedCharactersAndLeavesTheKeyOfTheTabsAlone) {
    CBinaryView& view = open("");
    QTest::keyClick(&view, Qt::Key_Tab);
    QInputMethodEvent composed;
    composed.setCommitString("é");
    QApplication::sendEvent(&view, &composed);
    EXPECT_EQ(saved(), "é");

    QKeyEvent nextTab(QEvent::KeyPress, Qt::Key_Tab, Qt::ControlModifier);
    static_cast<QObject&>(view).event(&nextTab);
    EXPECT_FALSE(nextTab.isAccepted());
}

TEST_F(BinaryFile, IsEditedWithMouseKeysAndClipboard) {
    CBinaryView& view = open("\xAB");
    const double width = QFontMetricsF(view.font()).horizontalAdvance('0');
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, QPoint(int(4 + 11.5 * width), 5));
    QTest::keyClicks(&view, "CxD");
    EXPECT_TRUE(view.buffer().isMarked(1));
    EXPECT_EQ(saved(), "\xAC\xDB");
    EXPECT_FALSE(view.buffer().isMarked(1));

    QApplication::clipboard()->setText("00 ff");
    ide.run(Command::paste);
    QTest::keyClick(&view, Qt::Key_Tab);
    for (const Command command : {Command::selectAll, Command::cut, Command::paste})
        ide.run(command);
    QTest::keyClick(&view, Qt::Key_Tab); // among the digits too they are the same bytes
    ide.run(Command::paste);
    QTest::keyClick(&view, Qt::Key_Tab);
    QTest::sendKeyEvent(QTest::Click, &view, Qt::Key_unknown, QString("é"), {});
    EXPECT_EQ(saved(), "\xAC\xDB\0\xFF\xAC\xDB\0\xFFé"s);

    files::replace(document->path(), "z");
    app().documents.reload(*document);
    EXPECT_THAT(view.buffer().bytes(), ElementsAre('z'));
    EXPECT_FALSE(app().commands.isEnabled(Command::undo));
}

TEST_F(BinaryFile, KeepsThePageKeysAndBothDigitsInSight) {
    CBinaryView& view = open(std::string(4096, 'x'));
    app().frame().activateWindow();
    ASSERT_TRUE(eventually([&] { return view.hasFocus(); }));
    QTest::keyClick(&view, Qt::Key_PageDown, Qt::ControlModifier);
    EXPECT_EQ(view.buffer().caret().position, 16 * (view.verticalScrollBar()->pageStep() - 1));

    view.setFixedWidth(200);
    view.with([](HexBuffer& buffer) { buffer.SetCaret({15, HexBuffer::firstDigit}); });
    const int secondDigit = 10 + 3 * 15 + 1;
    EXPECT_EQ(view.horizontalScrollBar()->value() + view.horizontalScrollBar()->pageStep() - 1, secondDigit);
}

TEST_F(BinaryFile, FollowsTheKeysAndTakesEditsBack) {
    CBinaryView& view = open(std::string(40, 'x'));
    const std::tuple<Qt::Key, Qt::KeyboardModifiers, int> moves[] = {
        {Qt::Key_Down, {}, 16},
        {Qt::Key_End, {}, 31},
        {Qt::Key_Up, {}, 15},
        {Qt::Key_Home, {}, 0},
        {Qt::Key_End, Qt::ControlModifier, 39},
        {Qt::Key_Home, Qt::ControlModifier, 0},
    };
    for (const auto& [key, modifiers, position] : moves) {
        QTest::keyClick(&view, key, modifiers);
        EXPECT_EQ(view.buffer().caret().position, position) << key;
    }
    QTest::keyClicks(&view, "4142");
    ide.run(Command::undo);
    ide.run(Command::undo);
    EXPECT_EQ(saved(), "A" + std::string(40, 'x'));
    ide.run(Command::redo);
    ide.run(Command::redo);
    EXPECT_EQ(saved(), "AB" + std::string(40, 'x'));
    QTest::keyClick(&view, Qt::Key_Home);
    QTest::keyClick(&view, Qt::Key_End, Qt::ShiftModifier);
    ide.run(Command::copy);
    EXPECT_EQ(QApplication::clipboard()->text(), "41 42 " + QString("78 ").repeated(14));
}

TEST_F(BinaryFile, ADragStaysInItsArea) {
    CBinaryView& view = open(std::string(64, 'x'));
    const QFontMetricsF metrics(view.font());
    const auto pointOf = [&](QPoint cell) {
        return QPoint(int(4 + (cell.x() + 0.5) * metrics.horizontalAdvance('0')),
                      int((cell.y() + 0.5) * metrics.height()));
    };
    constexpr int digits = 10, characters = 59;
    const struct {
        QPoint from, to;
        int64_t start, end;
    } cases[] = {
        {{digits + 3, 0}, {digits + 7, 1}, 1, 19},       {{digits + 3, 0}, {characters + 2, 1}, 1, 32},
        {{characters + 4, 2}, {digits + 30, 1}, 16, 36}, {{characters + 4, 2}, {characters + 20, 2}, 36, 48},
        {{digits + 6, 1}, {characters, -2}, 0, 18},      {{digits + 6, 3}, {digits, 9}, 50, 64},
    };
    for (const auto& [from, to, start, end] : cases) {
        view.horizontalScrollBar()->setValue(0);
        QTest::mousePress(view.viewport(), Qt::LeftButton, {}, pointOf(from));
        QTest::mouseMove(view.viewport(), pointOf(to));
        QTest::mouseRelease(view.viewport(), Qt::LeftButton, {}, pointOf(to));
        EXPECT_EQ(view.buffer().selection().start, start);
        EXPECT_EQ(view.buffer().selection().end, end);
    }
}

TEST_F(BinaryFile, TakesItsSearchDialogAlongWhenItCloses) {
    open("abc");
    DialogAnswers answers;
    answers.expect("Find HEX data", [&](QWidget& dialog) {
        app().documents.closeWithoutAsking();
        EXPECT_TRUE(eventually([&] { return !dialog.isVisible(); }));
        dialog.close();
    });
    ide.run(Command::find);
}

TEST_F(BinaryFile, ReplaceTakesOnlyMatchesAndRespectsTheLock) {
    CBinaryView& view = open("abAcad");
    app().projects->SetItemLock(document->item(), true);
    ide.user.answers = {false};
    DialogAnswers answers;
    answers.expect("Replace HEX data", [&](QWidget& dialog) {
        QTest::keyClicks(&widgetNamed<CHexEditCtrl>(dialog, "Find what:"), "61");
        QTest::keyClicks(&widgetNamed<CHexEditCtrl>(dialog, "Replace with:"), "2e2e");
        for (int count = 0; count < 5; ++count) // selects, is refused, and replaces three times
            click(dialog, "Replace");
        click(dialog, "Cancel");
    });
    ide.run(Command::replace);
    EXPECT_EQ(saved(), "..b..c..d");
    const std::string question = "This file is currently locked. Would you like to unlock it?";
    EXPECT_THAT(ide.user.heard, ElementsAre(question, question, "Can't find the pattern"));

    answers.expect("Go to Offset", [](QWidget& dialog) {
        dialog.findChild<QLineEdit*>()->setText("4");
        click(dialog, "OK");
    });
    ide.run(Command::goToLine);
    EXPECT_EQ(view.buffer().caret().position, 4);
}
