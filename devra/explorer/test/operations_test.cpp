#include "devra/explorer/test/stage.h"

namespace {

using enum ExplorerCommand;
using testing::ElementsAre;
using Passwords = std::map<std::string, std::string>;

struct Story {
    const char* name;
    const char* rows;
    ExplorerCommand command;
    Passwords stored{};
    std::deque<std::string> device{};
    std::deque<std::string> user{};
    Lines log{};
    Lines statuses{}; // some of those that are shown
    std::optional<Passwords> storedAfter{};
    std::u16string_view missing{};
};

void check(const Story& story) {
    SCOPED_TRACE(story.name);
    Stage stage(story.missing);
    stage.addRows(story.rows);
    for (auto& [address, password] : story.stored)
        stage.memory.passwords.Write(address, password);
    stage.deviceAnswers = story.device;
    stage.userAnswers = story.user;
    stage.run(story.command);

    EXPECT_EQ(stage.log, story.log);
    EXPECT_THAT(stage.statuses, testing::IsSupersetOf(story.statuses));
    EXPECT_THAT(stage.statuses, testing::Not(testing::Contains("Connection closed")));
    EXPECT_TRUE(stage.explorer->isFree());
    EXPECT_FALSE(stage.showsProgress);
    Passwords stored;
    for (const std::string& address : settings::Key("Kavor/Passwords/Devices").values())
        stored[address] = stage.memory.passwords.Read(address);
    EXPECT_EQ(stored, story.storedAfter.value_or(story.stored));
}

const std::string first = "0.0.0.0.0.1", second = "0.0.0.0.0.2";
const std::string toFirst = "norik.udpdevice " + first, toSecond = "norik.udpdevice " + second;
const std::string needsPassword = "This Device Server is password-protected. Please, enter the password.";

TEST(Operations, Buzz) {
    check({.name = "each selected row through its own object, without a password",
           .rows = "DdSU",
           .command = buzz,
           .stored = {{first, "pw"}},
           .device = {"A", "A", "A"},
           .log = {toFirst, "send B", "fxd.udpdevice 10.0.0.3", "send B", "fxd.udpbcastdevice 0.0.0.0.0.4", "send B"},
           .statuses = {"Buzzing the Device at '10.0.0.3'...", "Operation completed successfully"}});
    check({.name = "a busy device is told of, and the run goes on",
           .rows = "DD",
           .command = buzz,
           .device = {"B", "A"},
           .log = {toFirst, "send B", "box: " + first + ": This Device Server is in use.", toSecond, "send B"}});
    check({.name = "a failed connection ends the run",
           .rows = "DD",
           .command = buzz,
           .device = {"connect:31 No way"},
           .log = {toFirst, "Error: " + first + ": No way"}});
    check({.name = "so does a call that fails",
           .rows = "DD",
           .command = buzz,
           .device = {"connect:refused"},
           .log = {toFirst, "Error: " + first + ": Refused"}});
    check({.name = "and a missing object",
           .rows = "DSD",
           .command = buzz,
           .device = {"A"},
           .log = {toFirst, "send B"},
           .statuses = {"Unable to create cmdtarget object to communicate with device"},
           .missing = u"fxd.udpdevice"});
}

TEST(Operations, Reboot) {
    check({.name = "with the stored password",
           .rows = "D",
           .command = reboot,
           .stored = {{first, "pw"}},
           .device = {"A"},
           .log = {"norik.udpdevice pw@" + first, "send EC", "wait 2000", "refresh"},
           .statuses = {"Rebooting the Device at '0.0.0.0.0.1'..."}});
    check({.name = "a server always logs in, and is not waited for",
           .rows = "S",
           .command = reboot,
           .log = {"fxd.udpdevice @10.0.0.1", "send at once E", "wait 2000", "refresh"}});
    check({.name = "asks until the password is right",
           .rows = "D",
           .command = reboot,
           .device = {"D", "connect:5 Access denied", "A"},
           .user = {"", "pw,save"},
           .log = {toFirst, "send EC", "password? ", "norik.udpdevice @" + first, "password? ",
                   "norik.udpdevice pw@" + first, "send EC", "wait 2000", "refresh"},
           .statuses = {needsPassword, "Logging in...", "Retrying with new password..."},
           .storedAfter = {{{first, "pw"}}}});
    check({.name = "a password that is not to be saved removes the old one",
           .rows = "D",
           .command = reboot,
           .stored = {{first, "old"}},
           .device = {"connect:5 Access denied", "connect:5 Access denied"},
           .user = {"new", "cancel"},
           .log = {"norik.udpdevice old@" + first, "password? ", "norik.udpdevice new@" + first, "password? new"},
           .storedAfter = Passwords{}});
    check({.name = "no wait when none has accepted",
           .rows = "DD",
           .command = reboot,
           .device = {"C", "D"},
           .user = {"cancel"},
           .log = {toFirst, "send EC", toSecond, "send EC", "password? "}});
    check({.name = "a wait when any has",
           .rows = "DD",
           .command = reboot,
           .device = {"A", "C"},
           .log = {toFirst, "send EC", toSecond, "send EC", "wait 2000", "refresh"}});
}

TEST(Operations, ChangeAddress) {
    const std::string askMac = "Change MAC? MAC-address: " + first;
    check({.name = "the password moves to the address as it will be listed, and still serves for the reboot",
           .rows = "D",
           .command = changeMac,
           .stored = {{first, "pw"}},
           .device = {"A", "A"},
           .user = {"002.0.0.0.0.07"},
           .log = {askMac, "norik.udpdevice pw@" + first, "send H002.0.0.0.0.07", "norik.udpdevice pw@" + first,
                   "send EC", "wait 2000", "refresh"},
           .statuses = {"Changing the MAC address of the Device from '0.0.0.0.0.1' to '002.0.0.0.0.07'..."},
           .storedAfter = {{{"2.0.0.0.0.7", "pw"}}}});
    check({.name = "a refused address changes nothing",
           .rows = "D",
           .command = changeMac,
           .stored = {{first, "pw"}},
           .device = {"C"},
           .user = {"x"},
           .log = {askMac, "norik.udpdevice pw@" + first, "send Hx"},
           .statuses = {"Device returned error code"}});
    check({.name = "cancelled", .rows = "D", .command = changeMac, .user = {"cancel"}, .log = {askMac}});
    check({.name = "a server's password travels in the command",
           .rows = "U",
           .command = changeIp,
           .stored = {{first, "old"}},
           .device = {"D", "A"},
           .user = {"10.0.0.9", "pw,save"},
           .log = {"Change IP? IP-address: 10.0.0.1", "fxd.udpdevice 255.255.255.255", "send A0.0.0.0.0.1/old/10.0.0.9",
                   "password? ", "send A0.0.0.0.0.1/pw/10.0.0.9", "refresh"},
           .statuses = {"Changing the IP address of the Device from '10.0.0.1' to '10.0.0.9'...",
                        "Changing IP-address..."},
           .storedAfter = {{{"10.0.0.9", "pw"}}}});
}

TEST(Operations, SetPassword) {
    const std::string sendAbc = "send K900150983cd24fb0d6963f7d28e17f72";
    check({.name = "saved",
           .rows = "D",
           .command = setPassword,
           .device = {"A"},
           .user = {",abc,save"},
           .log = {"passwords? ,", toFirst, sendAbc},
           .statuses = {"Settings the password for the Device from '0.0.0.0.0.1'..."},
           .storedAfter = {{{first, "abc"}}}});
    check({.name = "an empty one removes it",
           .rows = "D",
           .command = setPassword,
           .stored = {{first, "pw"}},
           .device = {"A"},
           .user = {"pw,,save"},
           .log = {"passwords? pw,pw", "norik.udpdevice pw@" + first, "send K"},
           .storedAfter = Passwords{}});
    check({.name = "each refusal asks for both again",
           .rows = "D",
           .command = setPassword,
           .device = {"D", "connect:5 Access denied", "A"},
           .user = {",", "bad,x", "pw,abc"},
           .log = {"passwords? ,", toFirst, "send K", "passwords? ,", "norik.udpdevice bad@" + first,
                   "passwords? bad,x", "norik.udpdevice pw@" + first, sendAbc},
           .statuses = {"Setting new password...", "Retrying with new password..."}});
    check({.name = "a busy device keeps its password",
           .rows = "D",
           .command = setPassword,
           .stored = {{first, "pw"}},
           .device = {"B"},
           .user = {"pw,abc,save"},
           .log = {"passwords? pw,pw", "norik.udpdevice pw@" + first, sendAbc, "box: This Device Server is in use."}});
}

TEST(Operations, UploadThroughTheNetwork) {
    check({.name = "firmware to every kind",
           .rows = "DSU",
           .command = networkFirmware,
           .device = {"0", "0", "0"},
           .user = {"box-2.bin"},
           .log = {"bin? ", toFirst, "load box-2.bin 0", "[Network Upload]", "fxd.udpdevice @10.0.0.2",
                   "load box-2.bin 8", "fxd.udpbcastdevice @0.0.0.0.0.3", "load box-2.bin 8", "wait 2000", "refresh"},
           .statuses = {"Uploading firmware into the Device at '10.0.0.2'..."}});
    check({.name = "the password is for the run's current device",
           .rows = "DD",
           .command = networkApplication,
           .device = {"0", "5 Protected", "0"},
           .user = {"a.kpc", "pw,save"},
           .log = {"kpc? ", toFirst, "load a.kpc 7", "[Network Upload]", toSecond, "load a.kpc 7", "password? ",
                   "norik.udpdevice pw@" + second, "load a.kpc 7", "wait 2000", "refresh"},
           .statuses = {"Uploading application into the Device at '0.0.0.0.0.2'...", needsPassword},
           .storedAfter = {{{second, "pw"}}}});
    check({.name = "a cancelled password ends the run without a word",
           .rows = "DD",
           .command = networkApplication,
           .device = {"5 Protected"},
           .user = {"a.kpc", "cancel"},
           .log = {"kpc? ", toFirst, "load a.kpc 7", "[Network Upload]", "password? "}});
    check({.name = "a failure ends it with its text",
           .rows = "D",
           .command = networkApplication,
           .device = {"8 No room"},
           .user = {"a.kpc"},
           .log = {"kpc? ", toFirst, "load a.kpc 7", "[Network Upload]", "Device Explorer: No room"}});
    check({.name = "and of several devices with the one that has failed",
           .rows = "DDD",
           .command = networkApplication,
           .device = {"0", "8 No room"},
           .user = {"a.kpc"},
           .log = {"kpc? ", toFirst, "load a.kpc 7", "[Network Upload]", toSecond, "load a.kpc 7",
                   "Device Explorer: " + second + ": No room\n\nDone: 1 of 3 devices."}});
    check({.name = "which may not even answer",
           .rows = "DD",
           .command = networkApplication,
           .device = {"connect:31 No way"},
           .user = {"a.kpc"},
           .log = {"kpc? ", toFirst, "Error: " + first + ": No way\n\nDone: 0 of 2 devices."}});
    check({.name = "a refused file",
           .rows = "D",
           .command = networkApplication,
           .device = {"refused"},
           .user = {"a.kpc"},
           .log = {"kpc? ", toFirst, "load a.kpc 7", "Error: Invalid file format"}});
    check({.name = "a missing object, in the middle of the run",
           .rows = "DS",
           .command = networkFirmware,
           .device = {"0"},
           .user = {"box-2.bin"},
           .log = {"bin? ", toFirst, "load box-2.bin 0", "[Network Upload]"},
           .statuses = {"Unable to create network loader"},
           .missing = u"fxd.udpdevice"});
}

TEST(Operations, UploadThroughASerialPort) {
    check({.name = "the password is the port's, whatever is selected; no wait follows",
           .rows = "D",
           .command = serialApplication,
           .stored = {{"/dev/a", "old"}, {first, "other"}},
           .device = {"connect:5 Access denied", "0"},
           .user = {"a.kpc", "/dev/a", "pw,save"},
           .log = {"kpc? ", "port? ", "norik.serialdevice old@/dev/a", "password? ", "norik.serialdevice pw@/dev/a",
                   "[Serial Upload]", "load a.kpc 7"},
           .statuses = {"Uploading firmware into the Device connected via '/dev/a'...", "Done"},
           .storedAfter = {{{"/dev/a", "pw"}, {first, "other"}}}});
    check({.name = "XModem",
           .rows = "",
           .command = xmodemFirmware,
           .device = {"0"},
           .user = {"any", "/dev/a"},
           .log = {"bin? ", "port? ", "fxd.serialloader /dev/a", "load any 0", "[Serial Upload]",
                   "[Loading firmware, please wait...]", "wait 2000", "refresh"}});
    check({.name = "XModem has no passwords, and a port that fails at once no progress",
           .rows = "",
           .command = xmodemFirmware,
           .device = {"connect:5 Denied"},
           .user = {"any", "/dev/a"},
           .log = {"bin? ", "port? ", "fxd.serialloader /dev/a", "Error: Denied"}});
    check({.name = "a missing object",
           .rows = "",
           .command = serialFirmware,
           .user = {"any", "/dev/a"},
           .log = {"bin? ", "port? "},
           .statuses = {"Unable to create serial loader"},
           .missing = u"norik.serialdevice"});
}

TEST(Operations, FirmwareForAnotherModelIsQuestioned) {
    const std::tuple<const char*, const char*, bool> cases[] = {
        {"<BOX-1.00.00>", "/a-b/Box-2.bin", false},
        {"<BOX-1.00.00>", "kvos-box-2.bin", false},
        {"<A-BOX-1.00>", "box-2.bin", false},
        {"<BOX-1.00.00>", "other-2.bin", true},
        {"<BOX-1.00.00>", "box-2-1.bin", true},
        {"<BOX-1.00.00>", "box.bin", true},
        {"box", "box-2.bin", true},
        {"box", "box", true},
    };
    for (auto [version, file, isQuestioned] : cases) {
        Stage stage;
        stage.explorer->list.add({.version = version, .isSelected = true});
        stage.userAnswers = {file, "cancel"};
        stage.run(serialFirmware);
        EXPECT_THAT(stage.log, ElementsAre("bin? ", isQuestioned ? "Firmware Upload?" : "port? ")) << file;
        EXPECT_EQ(stage.memory.settings.firmwarePath, file);
    }
}

TEST(Operations, PacketCaptureIsForProgrammableDevicesOnOtherComputers) {
    const std::tuple<const char*, bool, bool, const char*> cases[] = {
        {"D", true, true, "norik.winpcapdevice "}, {"D", true, false, "norik.udpdevice "},
        {"D", false, true, "norik.udpdevice "},    {"L", true, true, "norik.udpdevice "},
        {"S", true, true, "fxd.udpdevice "},
    };
    for (auto [row, canCapture, isWanted, progId] : cases) {
        Stage stage;
        stage.equipment.canCapture = canCapture;
        stage.memory.settings.uploadsByCapture = isWanted;
        stage.addRows(row);
        stage.userAnswers = {"box-1"};
        stage.deviceAnswers = {"0"};
        stage.run(networkFirmware);
        EXPECT_THAT(stage.log.at(1), testing::StartsWith(progId)) << row << canCapture << isWanted;
    }
}

TEST(Operations, TheOverallProgressCountsFinishedDevices) {
    Stage stage;
    stage.addRows("DDD");
    stage.userAnswers = {"a.kpc"};
    stage.deviceAnswers = {"0", "0", "0"};
    stage.run(networkApplication);
    EXPECT_THAT(stage.overallProgress, ElementsAre(16, 33, 50, 66, 83, 100));
    EXPECT_THAT(stage.fileProgress, testing::Each(testing::AnyOf(0, 50)));
}

TEST(Operations, AbortEndsTheWholeRunQuietly) {
    const std::tuple<ExplorerCommand, std::deque<std::string>, Lines> cases[] = {
        {reboot, {"connect:silence"}, {}},
        {reboot, {"A", "silence"}, {"cancel"}},
        {networkApplication, {"0", "silence"}, {"cancel"}},
        {serialApplication, {"silence"}, {"cancel"}},
    };
    for (auto& [command, answers, afterwards] : cases) {
        Stage stage;
        stage.addRows("DDD");
        stage.userAnswers = {"a.kpc", "/dev/a"};
        stage.deviceAnswers = answers;
        stage.run(command);
        ASSERT_FALSE(stage.explorer->isFree());
        stage.log.clear();
        stage.run(abort);
        EXPECT_EQ(stage.log, afterwards);
        EXPECT_EQ(stage.statuses.back(), "3 KvOS Devices selected");
        EXPECT_TRUE(stage.explorer->isFree());
        EXPECT_FALSE(stage.showsProgress);
    }
}

TEST(Operations, AnOutcomeThatIsStillOnItsWayDiesWithItsOperation) {
    Stage stage;
    stage.addRows("D");
    stage.explorer->run(reboot);
    stage.explorer->run(abort);
    stage.deviceAnswers = {"connect:silence"};
    stage.run(buzz);
    EXPECT_THAT(stage.log, ElementsAre(toFirst, toFirst));
}

TEST(Operations, ARowMayVanishUnderAQuestion) {
    const std::tuple<ExplorerCommand, const char*, Lines> cases[] = {
        {changeMac, "x", {"Change MAC? MAC-address: " + first, toFirst, "send Hx"}},
        {setPassword, ",", {"passwords? ,", toFirst, "send K"}},
        {networkApplication, "a.kpc", {"kpc? "}},
    };
    for (auto& [command, answer, log] : cases) {
        Stage stage;
        stage.addRows("D");
        stage.duringQuestions = [&] { stage.devices->events.fire(_IKvRefreshEvents::OnDeviceRemoved, {1}); };
        stage.userAnswers = {answer};
        stage.deviceAnswers = {"C"};
        stage.run(command);
        EXPECT_EQ(stage.log, log);
        EXPECT_TRUE(stage.explorer->list.rows().empty());
        EXPECT_TRUE(stage.explorer->isFree());
    }
}

TEST(Operations, NewSettingsRefreshWhenTheOperationHasEnded) {
    Stage stage;
    stage.addRows("D");
    stage.deviceAnswers = {"silence"};
    stage.run(buzz);
    stage.memory.settings.adapter = {2, 0, 0, 0, 0, 200};
    stage.explorer->settingsChanged();
    EXPECT_EQ(stage.explorer->list.rows()[0].text(ipColumn), "10.0.0.1");
    stage.run(abort);
    EXPECT_THAT(stage.log, ElementsAre(toFirst, "send B", "cancel", "refresh on 2.0.0.0.0.200"));
}

TEST(Operations, CommandsAreEnabledByStateAndSelection) {
    const std::pair<ExplorerCommand, const char*> names[] = {
        {refresh, " refresh"},
        {abort, " abort"},
        {buzz, " buzz"},
        {reboot, " reboot"},
        {setPassword, " password"},
        {changeMac, " mac"},
        {changeIp, " ip"},
        {networkFirmware, " firmware"},
        {networkApplication, " application"},
        {xmodemFirmware, " xmodem"},
    };
    const std::tuple<const char*, std::optional<ExplorerCommand>, const char*> cases[] = {
        {"ds", {}, " refresh xmodem"},
        {"Ds", {}, " refresh buzz reboot password mac firmware application xmodem select"},
        {"dS", {}, " refresh buzz reboot ip firmware xmodem"},
        {"DD", {}, " refresh buzz reboot firmware application xmodem"},
        {"DS", {}, " refresh buzz reboot firmware xmodem"},
        {"Ds", refresh, " refresh abort buzz reboot password mac firmware application xmodem select"},
        {"Ds", buzz, " abort"},
    };
    for (auto [rows, running, expected] : cases) {
        Stage stage;
        stage.addRows(rows);
        stage.deviceAnswers = {"silence"};
        if (running) stage.run(*running);
        std::string enabled;
        for (auto [command, name] : names)
            if (stage.explorer->isEnabled(command)) enabled += name;
        EXPECT_EQ(enabled + (stage.explorer->choice() ? " select" : ""), expected) << rows;
    }
}

}
