#include "vexa/panes/test/panes.h"

#include <QColorDialog>
#include <QFontDialog>
#include <QLineEdit>
#include <QSpinBox>

using namespace vexa;

using PageSetupDialog = PanesTest;

TEST_F(PageSetupDialog, ChangesAllWithOkAndNothingWithCancel) {
    const PageSetup& setup = app().preferences.pageSetup;
    for (const bool isAccepted : {false, true}) {
        DialogAnswers answers;
        answers.expect("Page Setup", [&](QWidget& dialog) {
            widgetNamed<QSpinBox>(dialog, "Right").setValue(1000);
            QTest::keyClicks(&widgetNamed<QLineEdit>(dialog, "Header"), "%c%F");
            click(dialog, "Outline footer");
            answers.expect("Select Font", [](QWidget& fonts) {
                auto& chooser = static_cast<QFontDialog&>(fonts);
                chooser.setCurrentFont(QFont(chooser.currentFont().family(), 18));
                click(fonts, "OK");
            });
            click(dialog, "Font...");
            answers.expect("Select Color", [](QWidget& colours) {
                static_cast<QColorDialog&>(colours).setCurrentColor(0x102030);
                click(colours, "OK");
            });
            for (QAbstractButton* button : dialog.findChildren<QAbstractButton*>())
                if (button->accessibleName() == "Footer color") button->click();
            answers.expect("Page Setup", [](QWidget& list) {
                EXPECT_TRUE(labelsOf(list).contains("%W = day of week"));
                click(list, "OK");
            });
            click(dialog, "Learn about format specifiers...");
            click(dialog, isAccepted ? "OK" : "Cancel");
        });
        ide.run(Command::pageSetup);
        EXPECT_EQ(setup.margins[2], isAccepted ? 999 : 12);
        EXPECT_EQ(setup.header.format, isAccepted ? "%c%F" : "");
        EXPECT_EQ(setup.header.font.height, isAccepted ? -24 : 0);
        EXPECT_EQ(setup.footer.colour, isAccepted ? 0x302010u : 0u);
        EXPECT_EQ(setup.footer.isOutlined, !isAccepted);
    }
}
