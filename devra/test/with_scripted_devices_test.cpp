#include "devra/test/visit.h"
#include "testing/devices/scripted_devices.h"
#include "testing/devices/serial_line.h"

#include <QComboBox>
#include <QElapsedTimer>
#include <QProgressBar>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using WithScriptedDevices = Visit;

std::vector<ScriptedDevice> numberedDevices(uint8_t count) {
    std::vector<ScriptedDevice> devices;
    for (uint8_t number = 1; number <= count; ++number)
        devices.push_back({.mac = {0, 0, 0, 0, 0, number}});
    return devices;
}

const std::vector<ScriptedDevice> twoServers = {
    {.mac = {2, 0, 0, 0, 0, 1}, .ip = "127.0.0.11", .identity = "<TEST-2>/lab/door"},
    {.mac = {2, 0, 0, 0, 0, 2}, .ip = "192.168.7.7", .identity = "<TEST-2>/lab/gate"},
};

// "1 *2 3": the last numbers of the MAC addresses
std::string outline(const std::vector<std::string>& rows) {
    std::string outline;
    for (const std::string& row : rows)
        outline += (row.starts_with('*') ? " *" : " ") + text::split(text::split(row, '|').at(1), '.').back();
    return std::string(text::trim(outline));
}

TEST_F(WithScriptedDevices, ServersAreListedOnRequestAndAdministered) {
    ScriptedDevices devices(protocol::devicePort, numberedDevices(2)), servers(protocol::serverPort, twoServers);
    visit([&] {
        EXPECT_EQ(rows().size(), 2u);
        changeSettings([](QWidget& dialog) { click(dialog, "Show Kavor Device Servers"); });
        clickHeader(macColumn);
        EXPECT_EQ(rows().at(2), "server|2.0.0.0.0.1|127.0.0.11|<TEST-2>|lab/door");
        EXPECT_EQ(rows().at(3), "unreachable server|2.0.0.0.0.2|192.168.7.7|<TEST-2>|lab/gate");
        clickRow(0);
        QTest::mouseClick(list().viewport(), Qt::LeftButton, Qt::ShiftModifier, placeOf(2));
        EXPECT_EQ(status(), "3 devices selected (2 KvOS Devices, 1 \"fixed firmware\" Device Servers)");
        QMenu& menu = openUploadMenu();
        EXPECT_TRUE(menu.actions()[0]->isEnabled());
        EXPECT_FALSE(menu.actions()[1]->isEnabled());
        menu.close();

        selectAll();
        click(*window, "Buzz");
        EXPECT_TRUE(eventually([&] { return list().isEnabled(); }));
        click(*window, "Reboot");
        await("Refresh complete.");
        EXPECT_THAT(devices[1].commands, ElementsAre("B", "EC"));
        EXPECT_THAT(servers[0].commands, ElementsAre("B", "E"));
        EXPECT_THAT(servers[1].commands, ElementsAre("B", "E"));

        clickRow(3);
        QTest::mouseClick(list().viewport(), Qt::LeftButton, Qt::ControlModifier, placeOf(2));
        upload("Load Firmware Through the Network", fileOf("test-3.bin", 1024));
        await("Refresh complete.");
        EXPECT_EQ(servers[0].upload, std::string(1024, 'f'));
        EXPECT_EQ(servers[1].upload, std::string(1024, 'f'));

        clickRow(3);
        dialogs.expect("Change IP", [](QWidget& dialog) {
            type(dialog, "IP-address:", "127.0.0.12");
            click(dialog, "OK");
        });
        EXPECT_FALSE(widgetNamed(*window, "Change IP...").isVisible());
        widgetNamed(*window, "Change IP...").click();
        await("Refresh complete.");
        EXPECT_EQ(rows().at(3), "*server|2.0.0.0.0.2|127.0.0.12|<TEST-2>|lab/gate");
    });
    useExplorer();
    EXPECT_EQ(stored.number("show_fxd_devices"), 1);
    EXPECT_EQ(stored.text("firmware_path"), folder / "test-3.bin");
}

TEST_F(WithScriptedDevices, TheSelectionStaysWithItsDevices) {
    ScriptedDevices devices(protocol::devicePort, numberedDevices(5));
    devices.change(2, [](ScriptedDevice& device) { device.isOn = false; });
    visit([&] {
        auto drag = [&](QPoint from, QPoint to) {
            QTest::mousePress(list().viewport(), Qt::LeftButton, {}, from);
            QTest::mouseMove(list().viewport(), to);
            QTest::mouseRelease(list().viewport(), Qt::LeftButton, {}, to);
        };
        clickHeader(macColumn);
        QTest::keyClick(&list(), Qt::Key_Down);
        EXPECT_EQ(outline(rows()), "*1 2 4 5");
        drag(placeOf(2), placeOf(3) + QPoint(0, 100));
        EXPECT_EQ(outline(rows()), "1 2 *4 *5");
        drag(placeOf(2), placeOf(1));
        EXPECT_EQ(outline(rows()), "1 *2 *4 5");
        clickRow(0);
        clickHeader(macColumn);
        EXPECT_EQ(outline(rows()), "5 4 2 *1");

        QTest::mouseClick(list().viewport(), Qt::LeftButton, Qt::ControlModifier, placeOf(0));
        QTest::mouseClick(list().viewport(), Qt::LeftButton, Qt::ControlModifier, placeOf(1));
        devices.change(2, [](ScriptedDevice& device) { device.isOn = true; });
        devices.change(3, [](ScriptedDevice& device) { device.isOn = false; });
        refresh();
        EXPECT_EQ(outline(rows()), "3 *5 2 *1");
        click(*window, "Buzz");
        EXPECT_TRUE(eventually([&] { return list().isEnabled(); }));
        for (size_t index = 0; index < 5; ++index)
            EXPECT_EQ(devices[index].commands.size(), size_t(index == 0 || index == 4)) << index;
    });
}

TEST_F(WithScriptedDevices, InputIsReadAtEachShowingAndAStandaloneExplorerChoosesNothing) {
    ScriptedDevices devices(protocol::devicePort, numberedDevices(1));
    useExplorer();
    auto doubleClick = [&] {
        clickRow(0);
        QTest::mouseDClick(list().viewport(), Qt::LeftButton, {}, placeOf(0));
    };
    ::invoke(explorer.get(), 0x7A, DISPATCH_PROPERTYPUT, {u"0.0.0.0.0.1"});
    EXPECT_EQ(visit([&] {
                  EXPECT_EQ(outline(rows()), "*1");
                  doubleClick();
              }),
              1);
    Variant output, single;
    ::invoke(explorer.get(), 0x7B, DISPATCH_PROPERTYGET, {}, &output);
    EXPECT_EQ(bstrUtf8(output.bstrVal), "0.0.0.0.0.1");

    single.vt = VT_ARRAY | VT_BSTR;
    single.parray = safeArrayOf(std::vector<std::u16string>{u"0.0.0.0.0.1"});
    explorer->put_Input(single);
    explorer->put_Flags(DBDF_STANDALONE_MODE);
    EXPECT_EQ(visit([&] {
                  EXPECT_EQ(outline(rows()), "1");
                  EXPECT_FALSE(widgetNamed(*window, "Select").isVisible());
                  doubleClick();
              }),
              2);
}

TEST_F(WithScriptedDevices, CancelDuringTheSecondUploadLeavesTheThirdDeviceAlone) {
    ScriptedDevices devices(protocol::devicePort, numberedDevices(3));
    devices.change(1, [](ScriptedDevice& device) {
        device.script = [](const std::string& command) {
            std::this_thread::sleep_for(std::chrono::milliseconds(30)); // progress is told every 50 ms at most
            return command.starts_with(std::string("D\0\4", 3)) ? std::optional<std::string>("") : std::nullopt;
        };
    });
    visit([&] {
        clickHeader(macColumn);
        selectAll();
        upload("Load Firmware Through the Network", fileOf("test-1.bin", 1024));
        dialogs.expect("Network Upload", [&](QWidget& dialog) {
            EXPECT_EQ(labelsOf(dialog), "File upload progress:|Overall progress:");
            EXPECT_TRUE(eventually([&] { return devices[1].upload.size() == 512; }));
            auto& file = widgetNamed<QProgressBar>(dialog, "File");
            EXPECT_TRUE(eventually([&] { return file.value() >= 25; }));
            EXPECT_EQ(widgetNamed<QProgressBar>(dialog, "Overall").value(), (100 + file.value()) / 3);
            click(dialog, "Cancel");
        });
        await("3 KvOS Devices selected");
        EXPECT_TRUE(list().isEnabled());
        EXPECT_THAT(devices[0].commands, ElementsAre("QF", "N", "EC"));
        EXPECT_THAT(devices[2].commands, IsEmpty());

        devices.change(1, [](ScriptedDevice& device) { device.script = nullptr; });
        upload("Load Firmware Through the Network", folder / "test-1.bin");
        await("Refresh complete.");
        EXPECT_EQ(devices[1].upload.size() + devices[2].upload.size(), 2048u);
    });
}

TEST_F(WithScriptedDevices, ASilentDeviceCanBeLeftByAbortAndByClosing) {
    ScriptedDevices devices(protocol::devicePort, numberedDevices(1));
    visit([&] {
        devices.change(0, [](ScriptedDevice& device) { device.isOn = false; });
        clickRow(0);
        click(*window, "Buzz");
        EXPECT_EQ(status(), "Buzzing the Device at '0.0.0.0.0.1'...");
        for (const char* button :
             {"Refresh", "Buzz", "Reboot", "Upload...", "Set Password...", "Change MAC...", "Select"})
            EXPECT_FALSE(widgetNamed(*window, button).isEnabled()) << button;
        click(*window, "Abort");
        EXPECT_FALSE(widgetNamed(*window, "Abort").isEnabled());
        click(*window, "Reboot");
        click(*window, "Close");
    });
    EXPECT_THAT(shownDialogs, ElementsAre("Device Explorer"));
}

TEST_F(WithScriptedDevices, TheWaitForARebootLastsAsLongAsTheUserHasSet) {
    ScriptedDevices devices(protocol::devicePort, numberedDevices(1));
    stored.set("refresh_delay", 300);
    visit([&] {
        clickRow(0);
        QElapsedTimer time;
        time.start();
        click(*window, "Reboot");
        await("Refreshing Device list, please wait...");
        EXPECT_GE(time.elapsed(), 300);
    });
}

TEST_F(WithScriptedDevices, ANewPasswordHasToBeTypedTwice) {
    ScriptedDevices devices(protocol::devicePort, numberedDevices(1));
    visit([&] {
        clickRow(0);
        dialogs.expect("Change Device Password", [&](QWidget& dialog) {
            type(dialog, "New password:", "abc");
            dialogs.expect("Set Password", "Password and re-typed password do not match", "OK");
            click(dialog, "OK");
            EXPECT_EQ(dialog.focusWidget(), &widgetNamed<QLineEdit>(dialog, "Re-type new password:"));
            click(dialog, "Cancel");
        });
        click(*window, "Set Password...");
        EXPECT_THAT(devices[0].commands, IsEmpty());
    });
}

TEST_F(WithScriptedDevices, SerialPortsThatAreMissingOrGoAwayAreToldOf) {
    const QString xmodem = "Load Firmware Through the Serial Port (XModem)";
    auto choosePort = [&](const QString& preselected, const QString& port) {
        dialogs.expect("Select Serial Port", [=](QWidget& dialog) {
            EXPECT_EQ(widgetNamed<QComboBox>(dialog, "Port Name").currentText(), preselected);
            widgetNamed<QComboBox>(dialog, "Port Name").setCurrentText(port);
            click(dialog, "OK");
        });
    };
    auto expectError = [&](const QString& title, const std::string& port) {
        dialogs.expect(title, [=](QWidget& box) {
            EXPECT_THAT(fromQt(labelsOf(box)), testing::HasSubstr(port));
            click(box, "OK");
        });
        EXPECT_TRUE(eventually([&] { return dialogs.areGiven() && QApplication::activeModalWidget() == window; }));
        EXPECT_TRUE(list().isEnabled());
    };
    PseudoTerminal terminal;
    useExplorer({{terminal.path(), "Cable"}, {"/dev/none", "None"}});
    visit([&] {
        upload(xmodem, fileOf("a.bin", 1000));
        choosePort("Cable", "None");
        expectError("Error", "/dev/none");
        EXPECT_THAT(shownDialogs, testing::Not(testing::Contains("Serial Upload")));

        upload(xmodem, folder / "a.bin");
        choosePort("None", "Cable");
        dialogs.expect("Serial Upload", [&](QWidget& dialog) {
            EXPECT_EQ(labelsOf(dialog), "Power up your device with the MD (setup) button pressed");
            terminal.write("C");
            EXPECT_TRUE(eventually([&] { return !terminal.read().empty(); }));
            terminal.write("\x06");
            EXPECT_TRUE(eventually([&] { return labelsOf(dialog) == "Loading firmware, please wait..."; }));
            terminal.unplug();
        });
        expectError("Device Explorer", "");
    });

    useExplorer();
    visit([&] {
        upload(xmodem, folder / "a.bin");
        dialogs.expect("Select Serial Port", [](QWidget& dialog) {
            click(dialog, "OK");
            click(dialog, "Cancel");
        });
        EXPECT_TRUE(eventually([&] { return dialogs.areGiven() && QApplication::activeModalWidget() == window; }));
    });
}

}
