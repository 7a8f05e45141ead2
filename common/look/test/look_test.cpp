#include "common/look/alt_keys.h"
#include "common/look/look.h"
#include "common/look/loop_hook.h"
#include "common/look/message_boxes.h"
#include "common/look/password_dialog.h"
#include "common/look/qt_text.h"
#include "system/message_loop.h"
#include "testing/windows/widgets.h"

#include <QLineEdit>
#include <QMainWindow>
#include <QMessageBox>
#include <QProxyStyle>
#include <QPushButton>
#include <QSocketNotifier>

namespace {

struct Look : testing::Test {
    Look() {
        look::apply();
        look::hookMessageLoop();
    }
    DialogAnswers dialogs;
};

TEST_F(Look, IconsOfTheThemeCanBeDrawn) {
    for (const char* name : {"view-refresh", "dialog-error"})
        EXPECT_FALSE(look::icon(name).pixmap(16).isNull()) << name;
}

TEST_F(Look, TheDesktopsStyleTouchesNoWidget) {
    struct DesktopsStyle : QProxyStyle {
        using QProxyStyle::polish;
        void polish(QWidget* widget) override { widget->setPalette(Qt::black); }
    };
    QWidget window;
    window.show();
    for (const char* sheet : {"QLabel { color: red }", ""}) // a desktop may bring one as well
        qApp->setStyleSheet(sheet);
    for (int change = 0; change < 2; ++change) {
        QApplication::setStyle(new DesktopsStyle);
        EXPECT_FALSE(dynamic_cast<DesktopsStyle*>(QApplication::style()));
        EXPECT_EQ(window.palette(), QApplication::palette());
        QApplication::processEvents();
    }
}

TEST_F(Look, NoTwoControlsShareAnAltKey) {
    QWidget window;
    for (const char* text : {"Source set", "Select", "Sort", "Pr&int", "Insert", "Cancel", "..."})
        new QPushButton(text, &window);
    (new QLabel("Name:", &window))->setBuddy(new QLineEdit(&window));
    new QLabel("A note", &window);
    look::giveAltKeys(window);
    QStringList texts;
    for (const QObject* control : window.children())
        texts << control->property("text").toString();
    EXPECT_EQ(texts.join('|'), "&Source set|S&elect|S&ort|Pr&int|Inse&rt|Cancel|...|&Name:||A note");
}

TEST_F(Look, X11StandsBehindWhatTheUserPrefers) {
    const struct {
        const char *display, *chosen, *platforms;
    } cases[] = {
        {":1", "", "xcb;wayland"},
        {":1", "wayland", "wayland;xcb"},
        {"", "wayland", "wayland"},
        {"", "offscreen", "offscreen"}, // for the next tests
    };
    for (const auto& [display, chosen, platforms] : cases) {
        qputenv("DISPLAY", display);
        qputenv("QT_QPA_PLATFORM", chosen);
        for (int start = 0; start < 2; ++start)
            look::adaptEnvironment();
        EXPECT_EQ(qgetenv("QT_QPA_PLATFORM"), platforms);
    }
}

TEST_F(Look, TextThatIsNotUtf8SurvivesQt) { EXPECT_EQ(fromQt(toQt("gr\xC3\xBCn \xFF\xC3")), "gr\xC3\xBCn \xFF\xC3"); }

TEST_F(Look, TheMessageLoopRunsInADialogThatOneOfItsCallsHasOpened) {
    look::hookMessageLoop();
    EXPECT_EQ(qApp->findChildren<QSocketNotifier*>("kavorMessageLoop").size(), 1);
    loop::Timer timer;
    bool isClosed = false;
    loop::MessageLoop::current().post(this, [&] {
        timer.startOnce(loop::Milliseconds(1), [] { look::frontWindow()->close(); });
        look::tell(look::Sign::none, "Waiting", "for the timer");
        isClosed = true;
    });
    EXPECT_TRUE(eventually([&] { return isClosed; }));
}

TEST_F(Look, AFailureInTheMessageLoopIsToldAsPlainText) {
    bool isTold = false;
    dialogs.expect("Error", [&](QWidget& box) {
        EXPECT_EQ(labelsOf(box), "<b>-1.0> failed");
        EXPECT_EQ(static_cast<QMessageBox&>(box).textFormat(), Qt::PlainText);
        click(box, "OK");
        isTold = true;
    });
    loop::MessageLoop::current().post(this, [] { throw std::runtime_error("<b>-1.0> failed"); });
    EXPECT_TRUE(eventually([&] { return isTold; }));
}

TEST_F(Look, OnlyYesConfirms) {
    dialogs.expect("Upload", "Proceed?", "Yes");
    dialogs.expect("Upload", "Proceed?", "No");
    dialogs.expect("Upload", [](QWidget& box) { QTest::keyClick(&box, Qt::Key_Escape); });
    for (bool expected : {true, false, false})
        EXPECT_EQ(look::confirm(look::Sign::warning, "Upload", "Proceed?"), expected);
}

TEST_F(Look, ThePasswordIsMaskedAndTypingReplacesIt) {
    dialogs.expect("Enter Device Password", [](QWidget& dialog) {
        auto& field = widgetNamed<QLineEdit>(dialog, "Password:");
        EXPECT_EQ(field.displayText(), "***");
        QTest::keyClicks(dialog.focusWidget(), "s3cret");
        click(dialog, "Show password");
        EXPECT_EQ(field.displayText(), "s3cret");
        click(dialog, "Save password for this Device");
        QTest::keyClick(&field, Qt::Key_Return);
    });
    CPasswordDlg dialog("old", false);
    EXPECT_EQ(dialog.exec(), QDialog::Accepted);
    EXPECT_EQ(dialog.password(), "s3cret");
    EXPECT_TRUE(dialog.shallSave());
}

TEST_F(Look, AMessageHasAnOwnerWhileNoWindowIsActive) {
    QMainWindow window;
    window.show();
    QWidget().show(); // and gone, with the activity that it has taken
    ASSERT_EQ(QApplication::activeWindow(), nullptr);
    EXPECT_EQ(look::frontWindow(), &window);
}

TEST_F(Look, AMessageDoesNotBelongToAMenuThatIsAboutToGo) {
    QMainWindow window;
    window.show();
    QMenu menu(&window);
    menu.addAction("Copy");
    menu.popup({});
    menu.close();
    QApplication::processEvents(); // only now it becomes the active window
    EXPECT_EQ(look::frontWindow(), &window);
}

}
