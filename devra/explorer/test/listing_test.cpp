#include "devra/explorer/test/stage.h"
#include "system/files.h"

namespace {

using testing::ElementsAre;

std::string keysOf(const DeviceList& list) {
    std::string keys;
    for (const DeviceListEntry& row : list.rows())
        keys += std::to_string(row.key);
    return keys;
}

TEST(DeviceList, SumsUpItsSelection) {
    const std::pair<const char*, const char*> cases[] = {
        {"ds", "No devices selected"},
        {"Ds", "This is a programmable KvOS Device."},
        {"dU", "This is a \"fixed firmware\" Device Server. This Device is not programmable."},
        {"DDs", "2 KvOS Devices selected"},
        {"dSU", "2 \"fixed firmware\" Device Servers selected"},
        {"DSD", "3 devices selected (2 KvOS Devices, 1 \"fixed firmware\" Device Servers)"},
    };
    for (auto [rows, summary] : cases) {
        Stage stage;
        stage.addRows(rows);
        EXPECT_EQ(stage.explorer->list.selectionSummary(), summary);
    }
}

TEST(DeviceList, SortsOnlyWhenItIsAsked) {
    DeviceList list;
    list.add({.kind = DeviceKind::server, .key = 1, .application = "b"});
    list.add({.kind = DeviceKind::server, .key = 2, .application = "D", .isReachable = true});
    list.add({.key = 3, .application = "c", .state = KPCM_MODE_STOPPED_BUSY});
    list.add({.key = 4, .application = "A", .state = KPCM_MODE_RUNNING});
    const std::pair<int, const char*> clicks[] = {
        {applicationColumn, "4132"}, {applicationColumn, "2314"}, {pictureColumn, "1234"}, {pictureColumn, "4321"}};
    for (auto [column, keys] : clicks) {
        list.sort(column);
        EXPECT_EQ(keysOf(list), keys);
    }
    list.add({.kind = DeviceKind::server, .key = 5});
    EXPECT_EQ(keysOf(list), "54321");
}

TEST(DeviceList, AStaleRowShowsOnlyItsMacAddress) {
    DeviceListEntry row{
        .mac = "1", .ip = "2", .application = "4", .latency = 5, .adapters = {{"b", "B\r\n"}, {"a", "A\r\n"}}};
    EXPECT_EQ(row.tooltip(), "MAC\t\t1\r\nIP\t\t2\r\nApplication\t4\r\nLatency\t\t5 ms\r\n"
                             "\r\nVisible through the following PC interface(s):\r\n\r\nA\r\n\r\nB\r\n");
    row.makeStale();
    EXPECT_EQ(row.text(macColumn), "1");
    EXPECT_EQ(row.text(ipColumn), "");
    EXPECT_EQ(row.picture(), DevicePicture::none);
    EXPECT_EQ(row.tooltip(), "");
    EXPECT_TRUE(row.adapters.empty());
}

TEST(DeviceList, MacAddressesHaveOneSpelling) {
    const std::pair<const char*, std::optional<std::string>> cases[] = {
        {"000.001.02.3.4.200", "0.1.2.3.4.200"},
        {"1x.2.3.4.5.263.9", "1.2.3.4.5.7"},
        {"1.2.3.4.5", std::nullopt},
        {"1.2.3.4.5.", std::nullopt},
        {"", std::nullopt},
    };
    for (auto& [text, canonical] : cases)
        EXPECT_EQ(canonicalMac(text), canonical) << text;
}

TEST(Discovery, IsCompleteWhenBothKindsAre) {
    Stage stage;
    stage.memory.settings.showsServers = true;
    stage.run(ExplorerCommand::refresh);
    stage.run(ExplorerCommand::refresh);
    stage.devices->events.fire(_IKvRefreshEvents::OnDeviceFound, {1}); // of which nothing can be learnt
    stage.devices->Abort();
    stage.servers->events.fire(_IKvRefreshEvents::OnRefreshProgress, {51});
    EXPECT_EQ(stage.fileProgress.back(), 75);
    EXPECT_EQ(stage.statuses.back(), "Refreshing Device list, please wait...");
    stage.servers->Abort();
    EXPECT_EQ(stage.statuses.back(), "Refresh complete.\n");
    EXPECT_TRUE(stage.showsNoDevices);
    EXPECT_FALSE(stage.explorer->isEnabled(ExplorerCommand::abort));
}

TEST(Discovery, ServersThatAreNoLongerWantedDoNotCompleteTheNextRefresh) {
    Stage stage;
    stage.memory.settings.showsServers = true;
    stage.run(ExplorerCommand::refresh);
    stage.memory.settings.showsServers = false;
    stage.explorer->settingsChanged();
    EXPECT_THAT(stage.log, ElementsAre("refresh", "refresh servers", "refresh"));
    EXPECT_FALSE(stage.servers->isRunning);
    EXPECT_EQ(stage.statuses.back(), "Refreshing Device list, please wait...");
}

TEST(Discovery, AMissingObjectLeavesItsMessage) {
    Stage stage(u"norik.udprefresh");
    stage.run(ExplorerCommand::refresh);
    EXPECT_EQ(stage.statuses.back(), "Unable to create UDP refresh object for KvOS Devices");
    EXPECT_FALSE(stage.explorer->isEnabled(ExplorerCommand::abort));
}

TEST(ExplorerSettings, AreThereForTheNextExplorer) {
    Stage stage;
    const std::string longPath = "/" + std::string(400, 'a');
    ExplorerSettings{true, true, {1, 2, 3, 4, 5, 0xF6}, longPath, "/b.bin", "/dev/a"}.save();
    settings::Key key("Kavor/Dv170BrowseDlg");
    EXPECT_EQ(key.number("adapter_address"), 0xF60504030201);
    EXPECT_THAT(key.values(), testing::UnorderedElementsAre("udp_upload_method", "show_fxd_devices", "adapter_address",
                                                            "application_path", "firmware_path"));
    ExplorerSettings next;
    next.load(true);
    EXPECT_TRUE(next.uploadsByCapture && next.showsServers);
    EXPECT_THAT(next.adapter, ElementsAre(1, 2, 3, 4, 5, 0xF6));
    EXPECT_EQ(next.applicationPath, longPath);
    EXPECT_EQ(next.firmwarePath, "/b.bin");
    next.load(false);
    EXPECT_FALSE(next.uploadsByCapture);
    key.set("refresh_delay", 5000);
    EXPECT_EQ(ExplorerSettings::refreshDelay().count(), 5000);
}

TEST(SerialPorts, AreTheTerminalsWithSomethingBehindThem) {
    const TemporaryFolder sys;
    auto addTerminal = [&](const std::string& name, const std::string& device, const char* driver) {
        files::makeFolders(sys / ("tty/" + name));
        files::makeFolders(sys / device);
        std::filesystem::create_symlink(sys / device, sys / ("tty/" + name + "/device"));
        std::filesystem::create_symlink(sys / driver, sys / (device + "/driver"));
    };
    files::makeFolders(sys / "tty/console");
    addTerminal("ttyS0", "board/a/0", "port");
    std::filesystem::create_symlink(sys / "serial", sys / "board/driver");
    addTerminal("ttyS1", "board/a/1", "serial");
    addTerminal("ttyUSB10", "usb/1-1/1-1:1.0/ttyUSB10", "cable");
    addTerminal("ttyUSB2", "usb/1-2/1-2:1.0/ttyUSB2", "cable");
    files::replace(sys / "tty/ttyS0/type", "4\n");
    files::replace(sys / "tty/ttyS1/type", "0\n");
    files::replace(sys / "usb/1-2/product", "Debug Cable\n");
    EXPECT_THAT(listSerialPorts(sys / "tty/"), ElementsAre(SerialPort{"/dev/ttyS0", "/dev/ttyS0 (serial)"},
                                                           SerialPort{"/dev/ttyUSB2", "/dev/ttyUSB2 (Debug Cable)"},
                                                           SerialPort{"/dev/ttyUSB10", "/dev/ttyUSB10 (cable)"}));
}

}
