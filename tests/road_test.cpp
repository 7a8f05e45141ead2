// The road that every application takes: it is built, uploaded to the simulator, stopped in a line, looked into,
// changed and sent on.

#include "common/protocol/messages.h"
#include "launch/session.h"
#include "testing/devices/application.h"
#include "testing/devices/device_client.h"
#include "testing/devices/simulator_process.h"
#include "testing/files/locations.h"
#include "testing/projects/guide_example.h"

#include <gmock/gmock.h>

namespace {

// A variable as it is when the program reaches a line, named by its text.
struct Stop {
    const char* line;
    const char* variable;
    uint32_t size, value;
};

struct Journey {
    const char* project;
    Stop first;
    uint32_t changed;
    Stop second;
};

// The printed name of a test's parameter.
void PrintTo(const Journey& journey, std::ostream* out) { *out << journey.project; }

class Projects : public testing::TestWithParam<Journey> {};

LONG lineOf(const std::string& source, std::string_view text) {
    LONG number = 1;
    for (const std::string& line : text::split(files::readText(source), '\n')) {
        if (line.find(text) != line.npos) return number;
        ++number;
    }
    throw std::runtime_error("no line " + std::string(text));
}

TEST_P(Projects, LeadsFromSourceToAChangedVariable) {
    auto [project, first, changed, second] = GetParam();
    ProjectCopy copy(project);
    copy.change(copy.name() + ".kpr", "debug=off", "debug=on");
    process::Result result = make(copy.file());
    ASSERT_EQ(result.exitCode, 0) << result.output;

    SimulatorProcess simulator;
    auto client = com::make<Client>(com::create<IUnknown>(u"norik.udpdevice"));
    IKvDebuggee* debuggee = client->debuggee.get();
    std::string address(simulator.address, 2, simulator.address.size() - 3); // of "_[2.66.172.17.0.2]"
    EXPECT_EQ(client->connect(address), "UDP connection established");
    EXPECT_EQ(client->load(copy.image()), "Application file successfully loaded into the target.");
    client->stateAfter(debuggee->BeginDebug());

    ProgramDatabase database(copy.database());
    std::string source = copy / copy.mainSource();
    uint32_t firstLine = database.line(source, lineOf(source, first.line));
    uint32_t secondLine = database.line(source, lineOf(source, second.line));
    uint32_t variable = database.variable(first.variable, firstLine);
    EXPECT_EQ(client->pcAfter(debuggee->RunTo(firstLine)), firstLine);
    EXPECT_EQ(client->valueAt(variable, first.size), first.value);
    client->outcome(debuggee->WriteMemory(variable, first.size, &changed));
    EXPECT_EQ(client->pcAfter(debuggee->RunTo(secondLine)), secondLine);
    EXPECT_EQ(client->valueAt(database.variable(second.variable, secondLine), second.size), second.value);
    client->leave();
}

INSTANTIATE_TEST_SUITE_P(
    Road, Projects,
    testing::Values(
        Journey{"samples/lamps", {"If seconds = 4", "seconds", 1, 1}, 4, {"current = (current + 1)", "seconds", 1, 0}},
        Journey{"samples/counter", {"number = number +", "number", 2, 0}, 99, {"number = number +", "number", 2, 100}},
        Journey{"samples/diary", {"If fd.size > lines", "start", 4, 1}, 5, {"fd.seek(start)", "start", 4, 5}},
        Journey{"samples/echo", {"sock.number = number", "number", 1, 0}, 3, {"sys.allocate()", "number", 1, 4}},
        Journey{"samples/page", {"sock.number = number", "number", 1, 0}, 7, {"sys.allocate()", "number", 1, 8}},
        Journey{"samples/stopwatch", {"keypad.label(key", "key", 2, 0}, 9, {"keypad.label(key", "key", 2, 10}},
        Journey{"tests/language", {"If i = 2", "i", 2, 0xFFFF}, 2, {"If i = 8", "i", 2, 3}}),
    [](auto& info) { return std::string(path::fileNameOf(info.param.project)); });

TEST(Road, WrongLineIsNamedAndTheOldApplicationStays) {
    ProjectCopy project("samples/lamps");
    ASSERT_EQ(make(project.file()).exitCode, 0);
    SimulatorProcess simulator;
    Session(*protocol::parseRequest(simulator.address)->address).load(project.image());
    simulator.waitForDevice();
    std::string running = simulator.command("X");
    EXPECT_TRUE(running.ends_with("/lamps")) << running;

    project.change("main.kbs", "seconds = 0", "seconds = zero");
    process::Result result = make(project.file());
    EXPECT_NE(result.exitCode, 0);
    EXPECT_THAT(result.output, testing::HasSubstr("main.kbs(16): error C1013: undeclared identifier 'zero'"));
    EXPECT_EQ(simulator.command("X"), running);
}

TEST(Road, ImageReplacesAnApplicationThatRebootsAtItsStart) {
    ProjectCopy rebooting("samples/echo"), lamps("samples/lamps");
    rebooting.change("main.kbs", "sys.allocate()", "sys.reboot()");
    SimulatorProcess simulator;
    for (const ProjectCopy* project : {&rebooting, &lamps}) {
        ASSERT_EQ(make(project->file()).exitCode, 0);
        Session(*protocol::parseRequest(simulator.address)->address).load(project->image());
    }
    simulator.waitForDevice();
    EXPECT_THAT(simulator.command("X"), testing::EndsWith("/lamps"));
}

TEST(Road, LaunchWarnsOfDebugImages) {
    SimulatorProcess simulator;
    for (bool isDebug : {false, true}) {
        ProjectCopy project("samples/lamps");
        if (isDebug) project.change("lamps.kpr", "debug=off", "debug=on");
        ASSERT_EQ(make(project.file()).exitCode, 0);
        process::Result result = process::run({programPath("launch"), project.image()});
        EXPECT_EQ(result.exitCode, 0);
        EXPECT_EQ(result.output.find("sys.debugprint") != std::string::npos, isDebug) << result.output;
    }
}

TEST(Road, TheGuidesCommandsBuildAndRun) {
    SimulatorProcess simulator;
    const std::string clock = simulator.home + "clock/", checkout = simulator.home + "my work/";
    files::makeFolders(clock);
    files::makeFolders(checkout);
    files::replace(clock + "clock.kpr", guideExample("tools", "The project file"));
    files::replace(clock + "main.kbs", files::read(sourcePath("samples/lamps/main.kbs")));
    std::filesystem::create_symlink(path::full("..", binFolder()), checkout + "build");
    std::filesystem::create_symlink(sourcePath("platforms"), checkout + "platforms");
    int count = 0;
    for (const std::string& commands : text::split(files::readText(sourcePath("docs/tools.md")), '`')) {
        if (!commands.starts_with("\nbuild/bin/")) continue;
        const process::Result result = process::run(
            {"/usr/bin/env", "-u", "XDG_CONFIG_HOME", "HOME=" + simulator.home, "sh", "-e", "-c", commands}, checkout);
        EXPECT_THAT(result.output, testing::HasSubstr("/clock\n")) << commands;
        ++count;
    }
    EXPECT_EQ(count, 2);
}

// With a home and a network of its own, which end with it.
process::Result runAlone(const TemporaryFolder& home, const std::string& script) {
    return process::run({"/usr/bin/env", "-u", "XDG_CONFIG_HOME", "-u", "XDG_DOCUMENTS_DIR", "-u", "SUDO_UID",
                         "HOME=" + home / "", "QT_QPA_PLATFORM=offscreen",
                         "PATH=" + binFolder() + ":/usr/sbin:/usr/bin:/sbin:/bin", "unshare", "--net", "--pid",
                         "--fork", "--kill-child", "--mount-proc", "sh", "-c", "ip link set lo up; " + script});
}

// In a copy of the samples, which other tests read at the same time.
TEST(Road, RunWithoutADisplayLeavesACountingDeviceAndSaysSo) {
    if (binFolder() != sourcePath("build/bin")) GTEST_SKIP() << "./run builds in build/";
    TemporaryFolder home;
    if (runAlone(home, "true").exitCode) GTEST_SKIP() << "needs the right to make networks";
    std::filesystem::copy(sourcePath("samples"), home / "samples", std::filesystem::copy_options::recursive);
    const auto run = [&](const std::string& arguments) {
        return runAlone(home, "unset DISPLAY WAYLAND_DISPLAY SUDO_USER; cd \"" + sourcePath("") +
                                  "\" && mount --bind ~/samples samples && CDPATH=. ./run " + arguments);
    };
    const process::Result counter = run("");
    EXPECT_EQ(counter.exitCode, 0);
    EXPECT_THAT(counter.output, testing::HasSubstr("/counter\n\nCounts on the display."));
    EXPECT_THAT(counter.output, testing::EndsWith("The IDE needs a display, and there is none.\n"));

    // The user's own, with a second "main" and what needs the network elsewhere.
    std::filesystem::copy(home / "samples/echo", home / "samples/mine");
    std::filesystem::rename(home / "samples/mine/main.kbs", home / "samples/mine/net.kbs");
    files::replace(home / "samples/mine/main.kbs", "' Mine.\n\nInclude \"net.kbs\"");
    files::replace(home / "samples/mine/main.kbh", "");
    const process::Result mine = run("mine && ip link show kavor0");
    EXPECT_EQ(mine.exitCode, 0);
    EXPECT_THAT(mine.output, testing::HasSubstr("/echo\n\nMine.\n"));

    const process::Result unknown = run("nothing");
    EXPECT_EQ(unknown.exitCode, 1);
    EXPECT_THAT(unknown.output, testing::HasSubstr("There is no sample \"nothing\". Choose one of counter "));
}

TEST(Road, RunOpensTheIdeThoughTheDeviceHasAPassword) {
    if (binFolder() != sourcePath("build/bin")) GTEST_SKIP() << "./run builds in build/";
    TemporaryFolder home;
    if (runAlone(home, "true").exitCode) GTEST_SKIP() << "needs the right to make networks";
    std::filesystem::copy(sourcePath("samples"), home / "samples", std::filesystem::copy_options::recursive);
    // Nothing has to be built, and the IDE only says what it opens.
    files::replace(home / "cmake", "#!/bin/sh\n");
    std::filesystem::permissions(home / "cmake", std::filesystem::perms::owner_all);
    const process::Result result =
        runAlone(home, "unset DISPLAY WAYLAND_DISPLAY SUDO_USER; cd \"" + sourcePath("") + R"("
            mount --bind ~/samples samples
            mount --bind ~/cmake /usr/bin/cmake
            printf '#!/bin/sh\necho "$@"' >~/ide; chmod +x ~/ide
            mount --bind ~/ide build/bin/vexa
            ./run lamps
            bash -c 'exec 3<>/dev/udp/127.0.0.1/65535; printf "_[0.1.2.3.4.200]K%032d" 7 >&3; head -c 1 <&3 >/dev/null'
            ./run lamps
            echo "without a display: $?"
            DISPLAY=:7 ./run lamps)");
    EXPECT_THAT(result.output, testing::HasSubstr("Target is password-protected\nwithout a display: 1\n"));
    EXPECT_THAT(result.output, testing::EndsWith("\n" + home / "Documents/VEXA/MyProjects/lamps/lamps.kpr" + "\n"));
}

// As in a network where only others reach it.
TEST(Road, TheIdeDoesNotWaitLongForADeviceThatIsOutOfReach) {
    TemporaryFolder home;
    if (runAlone(home, "true").exitCode) GTEST_SKIP() << "needs the right to make networks";
    const std::string copy = "launch --copy \"" + sourcePath("samples/lamps/lamps.kpr") + '"';
    const process::Result result =
        runAlone(home, copy + "; kill -STOP $(grep -lx simulator /proc/[0-9]*/comm | cut -d/ -f3); timeout 9 " + copy);
    EXPECT_EQ(result.exitCode, 0) << result.output;
}

// Where systemd-coredump is installed, a program that has given up root's rights can't look for its leaks.
const std::string asRootForUser1 = "SUDO_UID=1 ASAN_OPTIONS=$ASAN_OPTIONS:detect_leaks=0 ";

static std::string byUser(int number) {
    return text::format("setpriv --reuid %d --regid %d --clear-groups ", number, number);
}

// Nobody else reads what lies in root's own folder.
static bool mayLaunchAsUser(int number) {
    return !process::run({"/bin/sh", "-c", byUser(number) + "test -x " + quotedProgram("launch")}).exitCode;
}

// Whether it is on the computer's port or on the cable.
TEST(Road, LaunchLeavesTheDeviceOfAnotherUserAlone) {
    ProjectCopy lamps("samples/lamps"), page("samples/page");
    for (const ProjectCopy* project : {&lamps, &page})
        ASSERT_EQ(make(project->file()).exitCode, 0);
    TemporaryFolder home;
    if (!mayLaunchAsUser(2)) GTEST_SKIP() << "needs another user who may read this folder";
    const std::string first = "HOME=~/1 " + byUser(1) + "launch ";
    const std::string second = "HOME=~/2 " + byUser(2) + "launch ";
    const std::string output =
        runAlone(home, "mkdir ~/1 ~/2; chmod -R a+rwX ~ " + lamps / "" + " " + page / "" + ";" + first + lamps.image() +
                           ";" + second + page.image() + "; HOME=~/1 " + asRootForUser1 + "launch --network " +
                           page.image() + ";" + second + lamps.image())
            .output;
    const std::string refusal = "Another user of this computer runs a simulator, and only one can be reached. "
                                "Theirs must be closed first.\n";
    EXPECT_THAT(output, testing::HasSubstr("/lamps\n" + refusal));
    EXPECT_THAT(output, testing::EndsWith("/page\n" + refusal));
}

// As after an application that needed the cable. The test's own player is the first among the computer's programs.
TEST(Road, TheBuzzerIsHeardThoughTheDeviceMayCapturePackets) {
    ProjectCopy project("samples/lamps");
    files::replace(project / "main.kbs", "Sub on_sys_init()\nbuzzer.play(\"B~\", True)\nEnd Sub");
    ASSERT_EQ(make(project.file()).exitCode, 0);
    TemporaryFolder home;
    if (!mayLaunchAsUser(1)) GTEST_SKIP() << "needs another user who may read this folder";
    files::replace(home / "paplay", "#!/bin/sh\nhead -c 4 $1 >~/heard");
    const std::string output = runAlone(home, "mkfifo ~/heard; mkdir ~/bin; chmod -R a+rwx ~ " + project / "" + R"(
        mount --bind /usr/bin /mnt; ln -s /mnt/* ~/bin; ln -sf ~/paplay ~/bin; mount --bind ~/bin /usr/bin
        setpriv --reuid 1 --regid 1 --clear-groups --inh-caps +net_raw --ambient-caps +net_raw launch )" +
                                                  project.image() + "; timeout 9 head -c 4 ~/heard")
                                   .output;
    EXPECT_THAT(output, testing::EndsWith("/lamps\nRIFF"));
}

TEST(Road, LaunchStartsNothingWithoutAHomeOrForWhatIsNoImage) {
    ProjectCopy project("samples/lamps");
    ASSERT_EQ(make(project.file()).exitCode, 0);
    SimulatorProcess simulator; // for its network and its home
    simulator.kill();
    const std::vector<std::string> withoutHome{
        "/usr/bin/env", "-u", "XDG_CONFIG_HOME", "HOME=/dev/null", programPath("launch"), project.image()};
    EXPECT_THAT(process::run(withoutHome).output, testing::StartsWith("/dev/null/.config")); // and why

    files::replace(project.image(), files::readText(project.image()).substr(0, 128));
    for (const std::string& file : {project.file(), project.database(), project.image(), project / "missing.kpc"}) {
        process::Result result = process::run({"/usr/bin/env", "HOME=" + simulator.home, programPath("launch"), file});
        EXPECT_EQ(result.exitCode, 1);
        EXPECT_THAT(result.output, testing::HasSubstr(file));
    }
    EXPECT_EQ(simulator.ask("_?", 200), "");
}

TEST(Road, ASampleIsCopiedOnceAsADebugProjectForTheSimulator) {
    SimulatorProcess simulator;
    const auto copy = [&](const std::string& sample = sourcePath("samples/lamps/lamps.kpr"),
                          const std::string& settings = "-uXDG_CONFIG_HOME") {
        return process::run({"/usr/bin/env", "-u", "XDG_DOCUMENTS_DIR", settings, "HOME=" + simulator.home,
                             programPath("launch"), "--copy", sample})
            .output;
    };
    const std::string projects = simulator.home + "Documents/VEXA/MyProjects/", folder = projects + "lamps/";
    copy(sourcePath("samples/lamps/none.kpr"));
    EXPECT_FALSE(files::exists(simulator.home + "Documents/VEXA"));
    const std::string former = projects + "lamps.new/main.kbs"; // which the user has put away
    const std::string unfinished = projects + ".lamps.new/";    // of a call that was killed
    for (const std::string& file : {former, unfinished + "half.kbs"}) {
        files::makeFolders(path::folderOf(file));
        files::replace(file, "mine");
    }
    ASSERT_EQ(copy(), folder + "lamps.kpr\n");
    EXPECT_EQ(files::readText(former), "mine");
    EXPECT_FALSE(files::exists(unfinished) || files::exists(folder + "half.kbs"));
    const std::string project = files::readText(folder + "lamps.kpr");
    EXPECT_THAT(project, testing::HasSubstr("debug=on"));
    const std::string target = "address=" + protocol::macText(protocol::parseReply(simulator.ask("_?"))->address);
    EXPECT_THAT(project, testing::HasSubstr(target));
    files::replace(folder + "main.kbs", "mine");
    const std::string another = "address=1.2.3.4.5.6", formerCable = "address=0.1.2.3.4.200";
    for (const auto& [before, after] : {std::pair(another, another), {formerCable, target}}) {
        std::string changed = project;
        files::replace(folder + "lamps.kpr", changed.replace(project.find(target), target.size(), before));
        EXPECT_EQ(copy(), folder + "lamps.kpr\n");
        EXPECT_THAT(files::readText(folder + "lamps.kpr"), testing::HasSubstr(after + "\n"));
    }
    EXPECT_EQ(files::readText(folder + "main.kbs"), "mine");

    // Samples that the user has made of these.
    std::filesystem::copy(sourcePath("samples/lamps"), simulator.home + "changed");
    std::filesystem::create_symlink("me@here.4711", simulator.home + "changed/.#main.kbs"); // open in Emacs
    EXPECT_EQ(copy(simulator.home + "changed/lamps.kpr"), projects + "changed/lamps.kpr\n");
    std::filesystem::copy(sourcePath("samples/echo"), simulator.home + "lamps");
    for (const char* settings : {"XDG_CONFIG_HOME=/dev/null", "-uXDG_CONFIG_HOME"}) // the first can't be written
        EXPECT_EQ(copy(simulator.home + "lamps/echo.kpr", settings), projects + "lamps_/echo.kpr\n");
}

// The page and the echo need a network, which is made as ./run makes it; what they leave there goes with it. The device
// is the same one before and after: it has its address, its data, and the user who has called sudo.
TEST(Road, PageAndEchoAnswerOverTheNetworkOfTheSameDevice) {
    ProjectCopy lamps("samples/lamps"), page("samples/page"), echo("samples/echo");
    for (const ProjectCopy* project : {&lamps, &page, &echo})
        ASSERT_EQ(make(project->file()).exitCode, 0);
    TemporaryFolder home;
    const auto runInNetwork = [&](const std::string& script) { return runAlone(home, script); };
    if (runInNetwork("ip link add near type veth peer name far").exitCode)
        GTEST_SKIP() << "needs the right to make networks";
    // Where the test runs as root, the device is a plain user's: the one of the number 1, whom every system has.
    const std::string user = byUser(1);
    const bool hasUser = mayLaunchAsUser(1);
    if (hasUser) process::run({"/usr/bin/env", "chown", "-R", "1", home / "", lamps / "", page / "", echo / ""});
    const std::string asUser = hasUser ? user : "", asRoot = hasUser ? asRootForUser1 : "";
    if (hasUser) {
        const auto alone =
            runInNetwork("PATH=/nowhere; /usr/bin/" + user + quotedProgram("launch") + " --network " + page.image());
        EXPECT_THAT(alone.output, testing::HasSubstr("has no sudo"));
    }
    const std::string ofSimulator = "$(grep -lx simulator /proc/[0-9]*/comm | cut -d/ -f3)";
    // What a device without an address answers on the cable is dropped, as behind a firewall. Once it is there, it
    // takes the next application without root.
    std::string output = runInNetwork("echo 1 >/proc/sys/net/ipv4/conf/default/rp_filter; " //
                                      "ip link add eth1 type veth peer name eth0 address 02:00:00:00:00:07; " +
                                      asUser + "launch " + lamps.image() + ";" +                  //
                                      asRoot + "launch --network " + lamps.image() + ";" +        //
                                      asUser + "launch --network " + page.image() +               //
                                      "; curl -s -m 9 http://10.9.8.2/ http://10.9.8.2/style.css" //
                                      "; kill " +
                                      ofSimulator + ";" + asUser + "launch " + lamps.image() + ";" + //
                                      asRoot + "launch --network " + echo.image() +
                                      "; (echo hello; sleep 1) | curl -sN -m 2 telnet://10.9.8.2:7; ip neighbour" //
                                      "; stat -c 'device of user %u' /proc/" +
                                      ofSimulator)
                             .output;
    for (const std::string part : {"/lamps\n", "/page\n", "visit number 1.", "<td>9</td><td>81</td>",
                                   "text-align: right", "/echo\nhello\n", "lladdr 02:00:00:00:00:07"})
        EXPECT_THAT(output, testing::HasSubstr(part));
    EXPECT_THAT(output, testing::EndsWith(hasUser ? "device of user 1\n" : "device of user 0\n"));
    EXPECT_THAT(files::readText(home / "Documents/KvOS Simulator/log.txt"), testing::HasSubstr("kavor1"));
}

}
