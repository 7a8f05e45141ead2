#include "vexa/testing/ide.h"

#include <QLineEdit>
#include <QMenu>
#include <gmock/gmock.h>

using namespace vexa;

TEST(Commands, GoToTheFocusFirstAndDoNothingWhenDisabled) {
    Ide ide({});
    auto* field = new QLineEdit;
    app().frame().pane(Command::watchPane).setContent(field);
    std::string done;
    bool isEnabled = true;
    app().commands.on(Command::comment, [&] { done += "application "; });
    for (const Command command : {Command::paste, Command::undo, Command::selectAll})
        app().commands.on(command, [&] { done += "in the source behind the pane "; });
    app().commands.on(field, Command::comment, [&] { done += "field "; }).enabledIf([&] { return isEnabled; });

    ide.run(Command::comment);
    app().frame().pane(Command::watchPane).ShowPane(true, true);
    ide.run(Command::comment);
    for (const Command command : {Command::paste, Command::undo, Command::selectAll})
        ide.run(command);
    isEnabled = false;
    ide.run(Command::comment);
    delete field;
    QTest::keyClick(&app().frame(), Qt::Key_K, Qt::ControlModifier);
    EXPECT_EQ(done, "application field application ");
}

TEST(Commands, TheKeyOfADigitIsTheSameWhereItTakesShift) {
    Ide ide({});
    int runs = 0;
    app().commands.on(Command::outputPane, [&] { ++runs; });
    QKeyEvent french(QEvent::KeyPress, Qt::Key_QuoteDbl, Qt::AltModifier, 12, 0, 0, "\"");
    QApplication::sendEvent(app().frame().windowHandle(), &french);
    EXPECT_EQ(runs, 1);
}

TEST(Commands, AMenuOutlivesItsCommandAndDropsASecondClickMeanwhile) {
    Ide ide({});
    QPointer<QMenu> menu;
    int runs = 0;
    app().commands.on(Command::comment, [&] {
        QApplication::processEvents(); // as whatever waits for the page of a form
        ASSERT_TRUE(menu);
        if (++runs == 1) menu->actions().front()->trigger();
    });
    app().commands.showContextMenu(&app().frame(), {Command::comment}, {});
    menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    QTest::keyClick(menu, Qt::Key_Down);
    QTest::keyClick(menu, Qt::Key_Return);
    EXPECT_EQ(runs, 1);
}

TEST(Commands, ARightClickOfAMovingHandChoosesNothing) {
    Ide ide({});
    int runs = 0;
    app().commands.on(Command::comment, [&] { ++runs; });
    QTest::mousePress(&app().frame(), Qt::RightButton);
    app().commands.showContextMenu(&app().frame(), {Command::comment}, {});
    QWidget* menu = QApplication::activePopupWidget();
    for (int x = 5; x < 15; ++x)
        QTest::mouseMove(menu, {x, 10});
    QTest::mouseRelease(menu, Qt::RightButton, {}, {15, 10});
    EXPECT_EQ(runs, 0);
    QTest::mouseClick(menu, Qt::LeftButton, {}, {15, 10});
    EXPECT_EQ(runs, 1);
}

TEST(Commands, AFailureIsToldAndTheIdeGoesOn) {
    Ide ide({});
    app().commands.on(Command::comment, [] { throw com::ComError(E_FAIL, u"no luck"); });
    ide.run(Command::comment);
    EXPECT_THAT(ide.user.heard, testing::ElementsAre("no luck"));
}
