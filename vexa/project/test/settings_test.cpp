#include "vexa/project/test/project_test.h"

#include <QPlainTextEdit>
#include <QTreeWidget>

namespace vexa {
namespace {

class Settings : public ProjectTest {
protected:
    void edit(DialogAnswers::Answer answer) {
        dialogs.expect("Project Settings for p", std::move(answer));
        ASSERT_TRUE(ide.run(Command::projectSettings));
    }
    static void doubleClick(QTreeWidget& list, int row) {
        const QPoint place = list.visualItemRect(list.topLevelItem(row)).center();
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, place);
        QTest::mouseDClick(list.viewport(), Qt::LeftButton, {}, place);
    }
    static bool shows(QWidget& dialog, const char* words) { return labelsOf(dialog).contains(words); }
    static std::string defines() { return com::get(app().project->file(), &IPlixFile::get_Defines); }

    const std::string addresses =
        "[address1]\ntransport=UDP\naddress=0.1.1.1.1.1\n[address2]\nplatform=TQ\ntransport=udp\naddress=0.2.2.2.2.2\n";
};

TEST_F(Settings, CustomizeDefinitionsForBrowserAndBuild) {
    const std::string path =
        writeProject(addresses, "#if A = 1\n  Dim v As nothing_known\n#endif\nSub on_sys_init()\nEnd Sub\n");
    write("p/p.kpr", text::replaceAll(read("p/p.kpr"), "defines=", "defines=/dMY=1 -iboards "));
    ASSERT_TRUE(ide.open(path));
    ide.run(Command::build);
    ASSERT_TRUE(ide.waitFor(State::built));
    edit([&](QWidget& dialog) {
        EXPECT_EQ(entriesOf(box(dialog, "Source library set:")), "1.2.3|1.10.0 beta|2.0.0 (the latest)");
        dialogs.expect("Customize Project", [&](QWidget& customize) {
            auto& list = widgetNamed<QTreeWidget>(customize, "Platform Settings:");
            ASSERT_EQ(list.topLevelItemCount(), 2);
            EXPECT_EQ(list.topLevelItem(0)->text(1), "Off");
            dialogs.expect("Customize Platform Setting", [](QWidget& setting) {
                choose(setting, "Option A", "On");
                click(setting, "OK");
            });
            doubleClick(list, 0);
            EXPECT_EQ(widgetNamed<QPlainTextEdit>(customize, "Platform definitions:").toPlainText(),
                      "FIXED=7\nA=1\nB=5");

            for (const char* name : {"GONE", "MY"}) {
                dialogs.expect("Custom definition", [=](QWidget& custom) {
                    for (const auto& [tried, value] :
                         {std::pair{"", "1"}, {"A=B", "1"}, {name, "a b"}, {name, "\"x\""}}) {
                        type(custom, "Definition:", tried);
                        type(custom, "Value:", value);
                        click(custom, "Add");
                    }
                });
                heard();
                click(customize, "Add");
            }
            auto& customs = widgetNamed<QTreeWidget>(customize, "Custom definitions:");
            customs.setCurrentItem(customs.topLevelItem(0));
            click(customize, "Remove");
            click(customize, "OK");
        });
        click(dialog, "Customize");
        click(dialog, "OK");
    });
    EXPECT_THAT(heard(),
                ElementsAre("Define name must not be empty", "Define name must not contain spaces, quotes or '='",
                            "Define value must not contain any spaces", "Remove definition 'GONE'?"));
    EXPECT_THAT(read("p/p.kpr"), HasSubstr(R"(defines=/dA=1 /dB=5 /dMY=\"x\" -iboards)"));
    EXPECT_EQ(app().session.state(), State::editing);
    EXPECT_NE(errorCount(*item("main.kbs")), 0u);
}

TEST_F(Settings, ShowTheAddressOfThePlatformUntilOneIsTyped) {
    ASSERT_TRUE(ide.open(writeProject(addresses)));
    edit([&](QWidget& dialog) {
        QLineEdit& address = field(dialog, "Target address:");
        const auto expectAddress = [&](const char* text, bool isChanged) {
            EXPECT_EQ(address.text(), text);
            EXPECT_EQ(shows(dialog, "Target changed"), isChanged) << text;
            EXPECT_EQ(address.palette().base().color() == QColor("#FFFFB6"), isChanged) << text;
        };
        expectAddress("0.1.1.1.1.1", false);
        choose(dialog, "Platform:", "TQ");
        expectAddress("0.2.2.2.2.2", true);
        choose(dialog, "Platform:", "TP");
        expectAddress("0.1.1.1.1.1", false);
        QTest::keyClicks(&address, "7");
        choose(dialog, "Platform:", "TQ");
        expectAddress("0.1.1.1.1.17", false);
        address.setText("hello");
        click(dialog, "OK");
        address.setText("0.1.1.1.1.17");
        click(dialog, "OK");
    });
    EXPECT_THAT(heard(), ElementsAre("'hello' is not a valid target address."));
    EXPECT_EQ(app().project->GetTargetAddress(), "0.1.1.1.1.17");
    EXPECT_EQ(defines(), "/dQ=9 /dA=0 /dB=5");
    EXPECT_THAT(read("p/p.kpr"), HasSubstr("address=0.1.1.1.1.1\n"));
}

TEST_F(Settings, ExplainThemselvesInBalloonsAndTakeTheOutputFromTheProjectsFolder) {
    ASSERT_TRUE(ide.open(writeProject(addresses)));
    files::makeFolders(ide.home / "p/bin");
    edit([&](QWidget& dialog) {
        choose(dialog, "Platform:", "TQ");
        QStringList titles;
        for (QLabel* label : dialog.findChildren<QLabel*>()) {
            if (!label->text().contains("href")) continue;
            Q_EMIT label->linkActivated("#");
            for (QFrame* balloon : label->findChildren<QFrame*>(Qt::FindDirectChildrenOnly)) {
                titles << balloon->accessibleName();
                balloon->close();
            }
        }
        EXPECT_EQ(titles.join('|'),
                  "Target address|Target changed|Source library set not found|Output binary filename");
        dialogs.expect("Save As", [](QWidget& files) {
            files.findChild<QLineEdit*>()->setText("bin/image");
            click(files, "Save");
        });
        click(dialog, "Browse");
        click(dialog, "OK");
    });
    EXPECT_EQ(app().project->imagePath(), ide.home / "p/bin/image.kpc");
    EXPECT_THAT(read("p/p.kpr"), HasSubstr("output=bin\\image.kpc"));
}

TEST_F(Settings, StayAsTheyWereWhenTheNewPlatformHasNoWorkingTransport) {
    const std::string path = writeProject(), before = read("p/p.kpr");
    ASSERT_TRUE(ide.open(path));
    ide.user.answers = {false};
    edit([](QWidget& dialog) {
        choose(dialog, "Platform:", "broken");
        click(dialog, "OK");
        click(dialog, "OK");
    });
    const auto warning = StartsWith("Target address for the selected transport is not yet set.");
    EXPECT_THAT(heard(), ElementsAre(warning, warning, "Fatal error: unable to create transport object"));
    EXPECT_EQ(app().target.progId(), "norik.udpdevice");
    EXPECT_EQ(app().project->transport().name, "udp");
    ide.run(Command::closeProject);
    EXPECT_EQ(read("p/p.kpr"), before);
}

TEST_F(Settings, MoveLibraryFilesToTheChosenSet) {
    const std::string path =
        writeProject(addresses + "[file2]\npath=lib.kbs\ntype=basic\nlocation=commonlib\nopened=yes\n"
                                 "[file3]\npath=late.txt\ntype=text\nlocation=commonlib\n");
    ASSERT_TRUE(ide.open(path));
    std::filesystem::remove_all(ide.home / "platforms/src/2.0");
    edit([](QWidget& dialog) {
        EXPECT_TRUE(shows(dialog, "Not selected"));
        choose(dialog, "Source library set:", "1.2.3");
        EXPECT_FALSE(shows(dialog, "Not selected"));
        click(dialog, "OK");
    });
    EXPECT_THAT(heard(), ElementsAre(StartsWith("Source library version branch was changed")));
    const std::string moved = ide.home / "platforms/src/1.2.3/lib.kbs";
    EXPECT_EQ(com::get(*browserFileOf(*item("lib.kbs")), &IKvBrowserFile::get_FilePath), moved);
    EXPECT_TRUE(app().documents.FindOpenDocument(moved));
    EXPECT_THAT(com::get(*app().browser, &IKvBrowser::get_ProjectDefines), HasSubstr(" /dSRC_LIB_VER=66051"));
    EXPECT_EQ(defines(), "/dA=0 /dB=5");
}

}
}
