#include "common/protocol/messages.h"
#include "testing/simulator_process.h"
#include "testing/test_image.h"

#include "common/pcode/instructions.h"
#include "testing/locations.h"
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

TEST(Simulator, SaysWhyItCantStart) {
    auto result = process::run({"/usr/bin/env", "-u", "XDG_CONFIG_HOME", "HOME=/dev/null", "QT_QPA_PLATFORM=offscreen",
                                programPath("simulator")});
    EXPECT_EQ(result.exitCode, 1);
    EXPECT_NE(result.output.find("/dev/null/.config/kavor: "), std::string::npos) << result.output;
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

TEST(Simulator, StartsAfterItWasKilledDuringAnUpload) {
    SimulatorProcess simulator;
    sendBlocks(simulator, TestImage{.code = {pcode::RET}, .constants = std::vector<uint8_t>(5000, 7)}.build(), 20);
    simulator.kill();
    simulator.start();
    EXPECT_EQ(simulator.command("X"), "A<SIMULATOR-3.60.94>/");
    sendBlocks(simulator, TestImage{.code = {pcode::RET}}.build(), 1);
}

}
