#include "devra/test/visit.h"
#include "testing/devices/application.h"
#include "testing/devices/serial_line.h"
#include "testing/devices/test_image.h"
#include "testing/network/own_network.h"

#include <QComboBox>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

std::string built(const ProjectCopy& project) {
    EXPECT_EQ(make(project.file()).exitCode, 0);
    return project.image();
}

class WithTheSimulator : public Visit {
protected:
    void SetUp() override {
        Visit::SetUp();
        if (IsSkipped()) return;
        stored.set("refresh_delay", 600'000); // expectRestart() ends the wait
        start();
    }
    void start(const std::vector<std::string>& options = {}) {
        simulator.reset();
        simulator.emplace();
        mac = protocol::macText(protocol::parseReply(simulator->address.substr(1))->address);
        launch(ProjectCopy("samples/lamps"), options);
    }
    void launch(const ProjectCopy& project, std::vector<std::string> options = {}) {
        options.push_back(built(project));
        simulator->launch(options);
    }
    void expectRestart() {
        dialogs.expect("Device Explorer", [this](QWidget& dialog) {
            EXPECT_EQ(labelsOf(dialog), "Please wait while the device is rebooting...");
            simulator->waitForDevice();
            dialog.close();
        });
    }
    void reboot() {
        expectRestart();
        click(*window, "Reboot");
        await("Refresh complete.");
    }
    void setPassword(const QString& password, bool shallSave) {
        dialogs.expect("Change Device Password", [=](QWidget& dialog) {
            type(dialog, "New password:", password);
            type(dialog, "Re-type new password:", password);
            if (shallSave) click(dialog, "Save password for this Device");
            click(dialog, "OK");
        });
        click(*window, "Set Password...");
        await("Operation completed successfully");
    }
    std::string rowWith(const std::string& application) const {
        return "*running|" + mac + "|127.0.0.1|<SIMULATOR-3.60.94>|" + application;
    }

    std::optional<SimulatorProcess> simulator;
    std::string mac;
};

TEST_F(WithTheSimulator, TheCurrentDeviceIsMarkedAndCanBeChosen) {
    explorer = com::create<IKvDialog>(u"devra.browsedlg");
    Variant input, output;
    input.vt = VT_ARRAY | VT_BSTR;
    input.parray = safeArrayOf(std::vector<std::u16string>{text::widen("0" + mac), u"norik.udpdevice", u""});
    EXPECT_EQ(explorer->put_Input(input), S_OK);
    EXPECT_EQ(visit([&] {
                  EXPECT_THAT(rows(), ElementsAre("*running, current|" + mac + "|127.0.0.1|<SIMULATOR-3.60.94>|lamps"));
                  EXPECT_THAT(tipOf(0), HasSubstr(">Version</td><td>&lt;SIMULATOR-3.60.94&gt;<"));
              }),
              2);
    explorer->get_Output(&output);
    EXPECT_EQ(output.vt, VT_EMPTY);

    EXPECT_EQ(visit([&] { click(*window, "Select"); }), 1);
    explorer->get_Output(&output);
    EXPECT_EQ(bstrUtf8(output.bstrVal), mac);
}

TEST_F(WithTheSimulator, ARefreshShowsABreakpointAndThenThatTheDeviceHasGone) {
    ProjectCopy project("samples/lamps");
    project.change("lamps.kpr", "debug=off", "debug=on");
    launch(project);
    visit([&] {
        EXPECT_THAT(rows(), ElementsAre(testing::StartsWith("running|")));
        simulator->command(text::format("CB%04x", ProgramDatabase(project.database()).line(project / "main.kbs", 14)));
        EXPECT_TRUE(eventually([&] { return simulator->command("PC").starts_with("A**B"); }));
        refresh();
        EXPECT_THAT(rows(), ElementsAre(testing::StartsWith("paused|")));

        clickRow(0);
        simulator.reset();
        refresh();
        EXPECT_THAT(rows(), ElementsAre());
        EXPECT_THAT(fromQt(labelsOf(*window)), HasSubstr("No devices were found."));
        EXPECT_FALSE(widgetNamed(*window, "Buzz").isEnabled());
        dialogs.expect("Settings", [](QWidget& dialog) { click(dialog, "Cancel"); });
        click(*window, "Select Network Interface...");
    });
}

TEST_F(WithTheSimulator, ASavedPasswordFollowsTheDeviceUntilTheCacheIsCleared) {
    visit([&] {
        clickRow(0);
        click(*window, "Buzz");
        await("Operation completed successfully");
        setPassword("s3cret-pw", true);
        reboot();
        for (auto& file : std::filesystem::recursive_directory_iterator(folder / "settings"))
            for (const char* spelling : {"s3cret-pw", "7333637265742d7077", "cznjcmv0lxb3"})
                EXPECT_TRUE(!file.is_regular_file() ||
                            text::lower(files::readText(file.path().string())).find(spelling) == std::string::npos);

        dialogs.expect("Change MAC", [](QWidget& dialog) {
            QTest::keyClicks(dialog.focusWidget(), "2.0.0.0.0.007");
            click(dialog, "OK");
        });
        expectRestart();
        click(*window, "Change MAC...");
        await("Refresh complete.");
        mac = "2.0.0.0.0.7";
        clickRow(0);
        EXPECT_THAT(rows(), ElementsAre(rowWith("lamps")));
        reboot();
        EXPECT_THAT(shownDialogs, testing::Not(testing::Contains("Enter Device Password")));

        changeSettings([&](QWidget& dialog) {
            dialogs.expect("Advanced Settings", "Password cache cleared", "OK");
            click(dialog, "Clear password cache");
            EXPECT_FALSE(widgetNamed(dialog, "Clear password cache").isEnabled());
        });
        shownDialogs.clear();
        enterPassword("wrong");
        dialogs.expect("Enter Device Password", "Password:", "Cancel");
        click(*window, "Reboot");
        await("This is a programmable KvOS Device.");
        EXPECT_THAT(shownDialogs, ElementsAre("Enter Device Password", "Enter Device Password"));
        EXPECT_TRUE(list().isEnabled());
    });
}

TEST_F(WithTheSimulator, TakesAnApplicationButNoFirmware) {
    const ProjectCopy counter("samples/counter");
    visit([&] {
        clickRow(0);
        upload("Load Application Through the Network", built(counter));
        expectRestart();
        await("Refresh complete.");
        EXPECT_THAT(rows(), ElementsAre(rowWith("counter")));

        const QString firmware = "Load Firmware Through the Network";
        const QString failure = "Target reported FLASH write failure, upload failed";
        upload(firmware, fileOf("other-1.bin", 256));
        dialogs.expect("Firmware Upload",
                       "The firmware you have chosen might not be compatible with the selected device(s). Do you still "
                       "want to proceed?",
                       "Yes");
        dialogs.expect("Device Explorer", failure, "OK");
        await(failure);
        upload(firmware, fileOf("simulator-1.bin", 256));
        dialogs.expect("Device Explorer", failure, "OK");
        await(failure);
        upload(firmware, fileOf("simulator-2.bin", 1000));
        dialogs.expect("Error", "Invalid file format", "OK");
        await("Invalid file format");
    });
}

TEST_F(WithTheSimulator, TakesAnApplicationThroughABadSerialLineWithAPassword) {
    files::replace(folder / "small.kpc",
                   TestImage{.code = {pcode::RET}, .constants = std::vector<uint8_t>(512)}.build());
    SerialRelay relay(protocol::devicePort, 10);
    useExplorer({{"/dev/none", "None"}, {relay.path(), "Relay"}});
    visit([&] {
        clickRow(0);
        setPassword("pw", false);
        upload("Load Application Through the Debug Serial Port", folder / "small.kpc");
        dialogs.expect("Select Serial Port", [](QWidget& dialog) {
            widgetNamed<QComboBox>(dialog, "Port Name").setCurrentText("Relay");
            click(dialog, "OK");
        });
        enterPassword("pw");
        await("Application file successfully loaded into the target.");
        EXPECT_GT(relay.damagedFrames(), 0u);
        simulator->waitForDevice();
        EXPECT_THAT(simulator->command("X"), testing::EndsWith("/demo"));
    });
}

// These change the network, so they have one of their own and leave a plain one.
class WithAdapters : public WithTheSimulator {
protected:
    void SetUp() override {
        if (geteuid() != 0 || !hasOwnNetwork() || !enterOwnNetwork())
            GTEST_SKIP() << "needs the right to make networks";
        WithTheSimulator::SetUp();
    }
    void TearDown() override {
        if (!IsSkipped()) enterOwnNetwork();
    }
    // On a busy computer a refresh can miss the device.
    void refreshUntilListed(const char* cell) {
        const auto isListed = ElementsAre(HasSubstr(cell));
        for (int refreshes = 0; refreshes < 10 && !testing::Value(rows(), isListed); ++refreshes)
            refresh();
        EXPECT_THAT(rows(), isListed);
    }
    static void ip(const std::string& arguments) {
        EXPECT_EQ(process::run(text::split("/usr/bin/env ip " + arguments, ' ')).exitCode, 0);
    }
};

TEST_F(WithAdapters, TheTipNamesEachOneAndTheSettingsChooseAmongThem) {
    ip("link add left address 02:00:00:00:01:09 type veth peer name right");
    ip("address add 10.0.0.2/24 dev left");
    ip("link set left up");
    ip("link set right up");
    auto choose = [](const char* adapter) {
        return [=](QWidget& dialog) { dialog.findChild<QComboBox*>()->setCurrentText(adapter); };
    };
    visit([&] {
        EXPECT_THAT(tipOf(0),
                    testing::AllOf(HasSubstr(">Ethernet - left<"), HasSubstr(">10.0.0.2<"), HasSubstr(">lo<")));
        changeSettings([&](QWidget& dialog) {
            choose("Ethernet (right)")(dialog);
            dialogs.expect("Device Explorer",
                           "The interface you've selected doesn't seem to have a working network connection. Falling "
                           "back to automatic detection.",
                           "OK");
        });
        changeSettings(choose("Ethernet (left)"));
        EXPECT_THAT(tipOf(0), testing::AllOf(HasSubstr(">Ethernet - left<"), testing::Not(HasSubstr(">lo<"))));
    });
    useExplorer();
    EXPECT_EQ(stored.number("adapter_address"), 0x090100000002);
    visit([&] {
        changeSettings(
            [](QWidget& dialog) { EXPECT_EQ(dialog.findChild<QComboBox*>()->currentText(), "Ethernet (left)"); });
    });
}

TEST_F(WithAdapters, OnTheVirtualCableAnUploadGoesByPacketCapture) {
    start({"--network"});
    std::vector<std::u16string> created;
    explorer = com::make<CDv170BrowseDlg>(Equipment{
        .create = [&](std::u16string_view progId) { return com::create<IUnknown>(created.emplace_back(progId)); }});
    const ProjectCopy counter("samples/counter");
    visit([&] {
        refreshUntilListed("|1.0.0.1|"); // not this computer's
        changeSettings([](QWidget& dialog) {
            dialog.findChild<QComboBox*>()->setCurrentText("Ethernet (kavor0)"); // where it is like one far away
        });
        refreshUntilListed("|1.0.0.1|");
        clickRow(0);
        upload("Load Application Through the Network", built(counter));
        expectRestart();
        await("Refresh complete.");
        refreshUntilListed("|counter");
        EXPECT_EQ(text::narrow(created.back()), "norik.winpcapdevice");
    });
}

}
