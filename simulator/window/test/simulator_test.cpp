#include "common/protocol/messages.h"
#include "system/text.h"
#include "testing/devices/simulator_process.h"
#include "testing/devices/test_image.h"

#include "common/pcode/instructions.h"
#include "testing/files/locations.h"
#include <gtest/gtest.h>

namespace {

// Sends the first blocks of an image, or all of them.
void sendBlocks(SimulatorProcess& simulator, const std::vector<uint8_t>& image, size_t count) {
    EXPECT_EQ(simulator.command("Q"), "A");
    for (size_t block = 0; block < count; ++block) {
        std::string index{char(block >> 8), char(block)};
        auto bytes = textOf(std::span(image).subspan(block * 128, 128));
        ASSERT_EQ(simulator.command("D" + index + std::string(bytes)), "A" + index);
    }
}

TEST(Simulator, StartsInAnEmptyHomeAndAnswers) {
    SimulatorProcess simulator;
    ASSERT_NE(simulator.address, "");
    EXPECT_EQ(files::size(simulator.storage("eeprom")), 2048);
    EXPECT_EQ(files::size(simulator.storage("flash")), 1048576);
    EXPECT_EQ(files::size(simulator.storage("fd")), 1081344);
    EXPECT_EQ(simulator.ask("_X", 200), "");
    EXPECT_EQ(simulator.command("X|0000002a"), "A<SIMULATOR-3.60.94>/|0000002a");
    EXPECT_EQ(simulator.command("Z"), "C");
}

TEST(Simulator, MendsFilesThatAnEarlierOneHasLeft) {
    SimulatorProcess simulator;
    simulator.kill();
    using std::filesystem::perms;
    const std::string eeprom = simulator.storage("eeprom"), log = simulator.home + "Documents/KvOS Simulator/log.txt";
    std::filesystem::permissions(eeprom, perms::group_read | perms::others_read, std::filesystem::perm_options::add);
    std::string lines;
    for (int i = 0; i < 100'000; ++i)
        lines += text::format("[line %d] Failed to send UDP packet\n", i);
    files::replace(log, lines);
    simulator.start();
    EXPECT_EQ(std::filesystem::status(eeprom).permissions(), perms::owner_read | perms::owner_write);
    const std::string left = files::readText(log);
    EXPECT_LT(left.size(), 1u << 20);
    EXPECT_TRUE(left.starts_with("[line ")) << left.substr(0, 100);
    EXPECT_NE(left.find("[line 99999]"), left.npos);
}

TEST(Simulator, SaysWhyItCantStart) {
    auto result = process::run({"/usr/bin/env", "-u", "XDG_CONFIG_HOME", "HOME=/dev/null", "QT_QPA_PLATFORM=offscreen",
                                programPath("simulator")});
    EXPECT_EQ(result.exitCode, 1);
    EXPECT_NE(result.output.find("/dev/null/.config/kavor: "), std::string::npos) << result.output;
}

TEST(Simulator, AnswersWhatItWasAskedDuringARestart) {
    SimulatorProcess simulator;
    for (int restarts = 0; restarts < 2; ++restarts) {
        EXPECT_NE(simulator.command("E"), "");
        EXPECT_EQ(simulator.command("X"), "A<SIMULATOR-3.60.94>/");
    }
}

TEST(Simulator, RestartsAlsoWhileOthersAreStarted) {
    SimulatorProcess simulator;
    std::vector<std::string> another = simulator.commandLine();
    another.insert(another.begin(), {"/usr/bin/timeout", "60"}); // it would run for ever
    std::atomic<bool> isOver = false;
    std::thread user([&] {
        while (!isOver) {
            const process::Result result = process::run(another);
            EXPECT_THAT(result.output, testing::HasSubstr("may only run one instance"));
            EXPECT_EQ(result.exitCode, 0);
        }
    });
    for (int restarts = 0; restarts < 5; ++restarts) {
        simulator.command("E");
        simulator.waitForDevice();
        EXPECT_NE(simulator.address, "");
    }
    isOver = true;
    user.join();
}

TEST(Simulator, EndsOnDemandAlsoWhileItOnlyShowsAMessage) {
    SimulatorProcess simulator;
    std::vector<std::string> another = simulator.commandLine();
    another.insert(another.end() - 1, "QT_QPA_PLATFORM=minimal"); // with windows that nobody sees
    another.insert(another.begin(), {"/usr/bin/timeout", "--kill-after=60", "2"});
    EXPECT_EQ(process::run(another).exitCode, 124); // it ended by the first signal
}

TEST(Simulator, UploadedApplicationIsDebuggedAfterTheRestart) {
    SimulatorProcess simulator;
    TestImage application{.debug = true, .code = {pcode::HALT, pcode::RET}};
    application.constants.assign(5000, 7);
    std::vector<uint8_t> image = application.build();
    sendBlocks(simulator, image, image.size() / 128);
    EXPECT_EQ(simulator.command("T|00000001"), "A|00000001");

    std::string version;
    for (int attempt = 0; attempt < 50 && version != "A<SIMULATOR-3.60.94>/build-1/demo"; ++attempt) {
        simulator.waitForDevice();
        version = simulator.command("X");
    }
    EXPECT_EQ(version, "A<SIMULATOR-3.60.94>/build-1/demo");
    auto state = protocol::parseState(simulator.command("PR+0001|00000002"));
    ASSERT_TRUE(state);
    std::string report = simulator.receive();
    state = protocol::parseState(std::string_view(report).substr(report.find(']') + 1));
    ASSERT_TRUE(state) << report;
    EXPECT_EQ(state->pc, 1);
    EXPECT_EQ(state->mode(), protocol::MachineMode::stoppedBusy);
}

void upload(SimulatorProcess& simulator, const TestImage& application) {
    std::vector<uint8_t> image = application.build();
    sendBlocks(simulator, image, image.size() / 128);
    EXPECT_EQ(simulator.command("T"), "A");
}

// Returns when the device has restarted so often since it was started.
void waitForRestarts(SimulatorProcess& simulator, size_t count) {
    auto restarts = [&] {
        auto lines = text::split(files::readText(simulator.home + "Documents/KvOS Simulator/log.txt"), '\n');
        return size_t(std::ranges::count_if(lines, [](auto& line) { return line.ends_with("Restarting..."); }));
    };
    for (int attempt = 0; attempt < 1000 && restarts() < count; ++attempt)
        simulator.receive(10);
    EXPECT_EQ(restarts(), count);
}

TEST(Simulator, SignalEndsAnApplicationThatRebootsAtItsStart) {
    SimulatorProcess simulator;
    upload(simulator, {.code = {pcode::SYSCALL, 70, pcode::RET}});
    waitForRestarts(simulator, 3);
    simulator.terminate();
    EXPECT_EQ(simulator.ask("_?", 500), "");
    simulator.start(); // no successor is in its way
    EXPECT_NE(simulator.address, "");
}

TEST(Simulator, WindowKeepsItsPlaceAndSizeOverRestarts) {
    SimulatorProcess simulator;
    EXPECT_EQ(simulator.terminate(), 0);
    std::string file = simulator.home + ".config/kavor/settings.ini";
    std::string place =
        "WindowPosLeft=number:40\nWindowPosTop=number:50\nWindowWidth=number:700\nWindowHeight=number:500\n";
    std::string settings = files::readText(file);
    size_t start = settings.find("WindowPosLeft");
    files::replace(file, settings.replace(start, settings.find("IsLogWindowVisible") - start, place));
    simulator.start();
    simulator.command("E");
    simulator.waitForDevice();
    EXPECT_EQ(simulator.terminate(), 0);
    EXPECT_EQ(files::readText(file), settings);

    // At the upper edge, where a device without a display leaves it, its caption has no room.
    files::replace(file, std::string(settings).replace(settings.find(":50\n"), 4, ":2\n"));
    simulator.start();
    EXPECT_EQ(simulator.terminate(), 0);
    EXPECT_THAT(files::readText(file), Not(testing::HasSubstr("WindowPosLeft=number:40\n")));

    // On a screen that is smaller than the last one it comes back whole.
    files::replace(file, settings.replace(settings.find(":40\n"), 4, ":790\n"));
    simulator.start();
    EXPECT_EQ(simulator.terminate(), 0);
    EXPECT_THAT(files::readText(file), testing::HasSubstr("WindowPosLeft=number:100\n"));
    files::replace(file, settings.replace(settings.find(":500\n"), 5, ":1500\n"));
    simulator.start();
    EXPECT_EQ(simulator.terminate(), 0);
    EXPECT_THAT(files::readText(file), testing::HasSubstr("WindowHeight=number:720\n")); // with room for its caption
}

// A linker may first rename the file of a program that runs.
TEST(Simulator, RestartsAsItsSuccessorAfterABuild) {
    SimulatorProcess simulator;
    simulator.kill();
    const std::string original = std::exchange(simulator.program, programPath("simulator-" + std::to_string(getpid())));
    const std::string old = simulator.program + ".old";
    std::filesystem::create_hard_link(original, simulator.program);
    simulator.start();
    std::filesystem::rename(simulator.program, old);
    std::filesystem::remove(old);
    std::filesystem::copy_file(original, simulator.program);
    simulator.command("E");
    simulator.waitForDevice();
    EXPECT_NE(simulator.address, "");
    EXPECT_EQ(simulator.runningProgram(), simulator.program);
    std::filesystem::remove(simulator.program);
}

TEST(Simulator, StartsAfterItWasKilledDuringAnUpload) {
    SimulatorProcess simulator;
    sendBlocks(simulator, TestImage{.code = {pcode::RET}, .constants = std::vector<uint8_t>(5000, 7)}.build(), 20);
    simulator.kill();
    simulator.start();
    EXPECT_EQ(simulator.command("X"), "A<SIMULATOR-3.60.94>/");
    sendBlocks(simulator, TestImage{.code = {pcode::RET}}.build(), 1);
}

}
