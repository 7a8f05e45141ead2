// The window as a user's mouse finds it.

#include "common/look/qt_text.h"
#include "simulator/window/main_window.h"
#include "testing/devices/simulator_process.h"
#include "testing/files/temporary_folder.h"
#include "testing/windows/widgets.h"

#include <QMenuBar>
#include <QWindow>
#include <gmock/gmock.h>

namespace {

const bool isInOwnNetwork = hasOwnNetwork(); // before any thread is there

std::string ownHome(const TemporaryFolder& home) {
    setenv("HOME", (home / "").c_str(), 1);
    unsetenv("XDG_DOCUMENTS_DIR");
    settings::useFolder(home / "settings");
    return home / "Documents/KvOS Simulator/";
}

// A device that is switched on, without the threads that would run an application.
struct Desk {
    Desk() {
        computer.prepareEeprom();
        computer.prepareFlashDisk();
        computer.prepareFlash();
        computer.chooseTransport();
        computer.endPowerCycle = [this](RestartCause) { ++restarts; };
        window.show();
    }
    void choose(const QString& entry) {
        for (QAction* action : window.findChildren<QAction*>())
            if (action->text().remove('&') == entry) return action->trigger();
        throw std::runtime_error("There is no \"" + entry.toStdString() + "\"");
    }

    Computer computer;
    int restarts = 0;
    Device device{computer};
    MainWindow window{device, computer, false};
};

struct Window : testing::Test {
    const TemporaryFolder home;
    const std::string folder = ownHome(home);
    DialogAnswers dialogs;
};

}

TEST_F(Window, EachChipIsErasedAlone) {
    for (const auto& [entry, chip] : {std::pair{"Clear the Program Flash", "flash"},
                                      {"Clear the EEPROM (stor.)", "eeprom"},
                                      {"Clear the Data Flash (fd.)", "fd"}}) {
        {
            Desk desk;
            desk.choose(entry);
            EXPECT_EQ(desk.restarts, 1);
        }
        for (const std::string other : {"flash", "eeprom", "fd"})
            EXPECT_EQ(files::exists(folder + "kvos/" + other), other != chip) << entry << ": " << other;
    }
}

TEST_F(Window, SaysThatAnotherProgramHasItsPort) {
    if (!isInOwnNetwork) GTEST_SKIP() << "needs the right to make networks";
    const auto saysSo = [] {
        Computer computer;
        computer.chooseTransport();
        Device device(computer);
        return MainWindow(device, computer, false).menuBar()->cornerWidget() != nullptr;
    };
    EXPECT_FALSE(saysSo());
    const network::UdpSocket other({network::anyAddress, protocol::devicePort});
    EXPECT_TRUE(saysSo());
}

TEST_F(Window, KeysAndMenusReachTheDevice) {
    Desk desk;
    Panel& panel = desk.device.panel;
    for (const auto& [name, key] : {std::pair{toQt(panel.keypadLabels()[6]), 6}, {"MD", -1}}) {
        QWidget& button = widgetNamed(desk.window, name);
        QTest::mousePress(&button, Qt::LeftButton);
        EXPECT_TRUE(key < 0 ? panel.mdButton.load() : panel.key == key);
        QTest::mouseRelease(&button, Qt::LeftButton);
        EXPECT_TRUE(!panel.mdButton && panel.key == Panel::noKey);
    }
    click(desk.window, "RST");
    EXPECT_EQ(desk.restarts, 1);

    panel.SetKeypadLabel(0, "own");
    panel.SetLcdPixel(1, 1, {255, 0, 0});
    panel.RefreshLcd();
    desk.choose("Reset Keypad Labels");
    desk.choose("Clear the LCD");
    EXPECT_EQ(panel.keypadLabels(), Panel().keypadLabels());
    uint32_t version = 0;
    std::vector<Panel::Colour> picture;
    EXPECT_TRUE(panel.readLcd(version, picture));
    EXPECT_THAT(picture, testing::Each(Panel::Colour{}));
}

TEST_F(Window, SettingsAndSerialNumberOutlastARestartAndTheLogIsShown) {
    std::string number;
    {
        Desk desk;
        dialogs.expect("Settings", [](QWidget& dialog) {
            click(dialog, "Use WinPcap to enable net. and sock. objects");
            click(dialog, "OK");
        });
        desk.choose("Settings...");
        EXPECT_EQ(desk.restarts, 1);
        number = desk.computer.serialNumber();
        EXPECT_THAT(number, testing::MatchesRegex("[0-9A-F]{32}"));
    }
    Desk desk;
    EXPECT_EQ(desk.computer.settings.number("UseWinPcap"), 1);
    EXPECT_EQ(desk.computer.serialNumber(), number);

    desk.choose("Show Log Window");
    QListWidget& lines = *desk.window.findChild<QListWidget*>();
    EXPECT_FALSE(lines.findItems("Restarting...", Qt::MatchEndsWith).empty());
    click(*lines.window(), "Clear");
    EXPECT_EQ(lines.count(), 0);
    EXPECT_EQ(files::size(folder + "log.txt"), 0);
}

TEST_F(Window, StaysWhereItIsWhenItComesOnTopOfAllOthers) {
    bool hasGone = false; // then the desktop takes it for a new one, and may announce it or put it behind
    Desk desk;
    QObject::connect(desk.window.windowHandle(), &QWindow::visibleChanged, [&] { hasGone = true; });
    for (const bool isOnTop : {true, false}) {
        desk.choose("Always On Top");
        EXPECT_EQ(desk.window.windowHandle()->flags().testFlag(Qt::WindowStaysOnTopHint), isOnTop);
        EXPECT_FALSE(hasGone);
    }
}

TEST_F(Window, StaysMaximisedAndGetsItsSizeBack) {
    const QSize size(700, 500);
    const auto visit = [](bool wasMaximized, const auto& change) {
        Desk desk;
        EXPECT_EQ(desk.window.isMaximized(), wasMaximized);
        change(desk.window);
        desk.window.close();
    };
    visit(false, [&](MainWindow& window) {
        window.resize(size);
        QTest::qWait(1000);
        window.resize(2 * size); // as some window managers do first
        window.showMaximized();
    });
    visit(true, [&](MainWindow& window) {
        window.showNormal();
        EXPECT_TRUE(eventually([&] { return window.size() == size; }));
    });
    visit(false, [](MainWindow&) {});
}
