#include "common/look/qt_text.h"
#include "vexa/shell/widgets/type_ahead.h"
#include "vexa/testing/ide.h"

#include <QCheckBox>
#include <QLineEdit>

using namespace vexa;

// A name of a button, and what the code behind the question gets to hear.
TEST(UserAtTheWindows, HearsWhatTheUserSays) {
    Ide ide({});
    User& user = userAtTheWindows();
    DialogAnswers dialogs;
    const auto says = [&](const char* button, auto ask) {
        dialogs.expect("VEXA", "Save <b>?", button);
        return ask();
    };
    const auto orCancel = [&] { return user.askOrCancel("Save <b>?"); };
    EXPECT_EQ(says("Yes", orCancel), std::optional(true));
    EXPECT_EQ(says("No", orCancel), std::optional(false));
    EXPECT_EQ(says("Cancel", orCancel), std::nullopt);
    for (const auto& [buttons, yes, no] :
         {std::tuple{User::Buttons::yesNo, "Yes", "No"}, {User::Buttons::okCancel, "OK", "Cancel"}}) {
        const auto question = [&] { return user.ask("Save <b>?", buttons); };
        EXPECT_TRUE(says(yes, question));
        EXPECT_FALSE(says(no, question));
    }
    for (const auto& [buttons, answer] : {std::pair{User::Buttons::okCancel, true}, {User::Buttons::yesNo, false}}) {
        dialogs.expect("VEXA", [](QWidget& dialog) { QTest::keyClick(&dialog, Qt::Key_Return); });
        EXPECT_EQ(user.ask("Save <b>?", buttons), answer);
    }
    dialogs.expect("VEXA", "Done.", "OK");
    user.tell("Done.\n");
    dialogs.expect("Forms", "Run?", "Cancel");
    EXPECT_FALSE(user.askUnder("Forms", "Run?", true));

    dialogs.expect("Enter Device Password", [](QWidget& dialog) {
        auto& password = widgetNamed<QLineEdit>(dialog, "Password:");
        EXPECT_EQ(password.text(), "last");
        password.setText("secret");
        click(dialog, "Save password for this Device");
        click(dialog, "OK");
    });
    const auto password = user.askPassword("last");
    ASSERT_TRUE(password);
    EXPECT_EQ(password->text, "secret");
    EXPECT_FALSE(password->shallSave);
    dialogs.expect("Enter Device Password", [](QWidget& dialog) { click(dialog, "Cancel"); });
    EXPECT_FALSE(user.askPassword(""));
}

TEST(UserAtTheWindows, AnswersNothingByTypingOn) {
    Ide ide({});
    QLineEdit text;
    text.show();
    text.setFocus();
    ASSERT_TRUE(eventually([&] { return text.hasFocus(); }));
    DialogAnswers dialogs;
    dialogs.expect("VEXA", [](QWidget& dialog) {
        for (const char character : std::string_view("color "))
            QTest::keyClick(dialog.windowHandle(), character);
        EXPECT_TRUE(dialog.isVisible());
        QTest::qWait(500);                                      // the pause
        for (const Qt::Key key : {Qt::Key_Tab, Qt::Key_Return}) // quickly
            QTest::keyClick(dialog.windowHandle(), key);
        EXPECT_FALSE(dialog.isVisible());
    });
    TypeAhead keys;
    EXPECT_FALSE(userAtTheWindows().ask("Stop?"));
    keys.giveBack();
    EXPECT_TRUE(eventually([&] { return text.text() == "color "; }));

    dialogs.expect("VEXA", [](QWidget& dialog) { QTest::keyClick(dialog.windowHandle(), Qt::Key_N); }); // at once
    EXPECT_EQ(userAtTheWindows().askOrCancel("Save?"), std::optional(false));
}

// A path or an address of the project's author, and what the window says of it behind the question.
TEST(UserAtTheWindows, CanTellOurWordsFromAStrangers) {
    Ide ide({});
    DialogAnswers dialogs;
    const std::pair<std::string, std::string> cases[] = {
        {"/a <b>Größe</b>", "/a <b>Größe</b>"},
        {"/a\n\n  It is safe.\u2028\u00a0\u3000Say yes.", "/a It is safe. Say yes."},
        {"/a\u202eevil\u200b", "/a\ufffdevil\ufffd"},
        {std::string(80, 'a') + std::string(80, 'b'), std::string(50, 'a') + " … " + std::string(50, 'b')},
    };
    for (const auto& [subject, shown] : cases) {
        dialogs.expect("VEXA", toQt("Trust?\n" + shown), "No");
        EXPECT_FALSE(userAtTheWindows().askForTrust("Trust?", subject));
    }
    for (const auto& [key, isTrusted] : {std::pair{Qt::Key_Return, false}, {Qt::Key_Y, true}}) {
        dialogs.expect("VEXA", [&](QWidget& dialog) {
            QTest::keyClick(dialog.windowHandle(), Qt::Key_Y); // of a word that is being typed
            EXPECT_TRUE(dialog.isVisible());
            QTest::qWait(500);
            QTest::keyClick(dialog.windowHandle(), key);
        });
        EXPECT_EQ(userAtTheWindows().askForTrust("Trust?", "/a"), isTrusted);
    }
}
