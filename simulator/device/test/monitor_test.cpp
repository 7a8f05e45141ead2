// The device protocol as hosts see it, without any thread.

#include "common/protocol/messages.h"
#include "testing/devices/test_device.h"

#include <gtest/gtest.h>
#include <random>

namespace {

using namespace pcode;
using Restarts = std::vector<RestartCause>;

constexpr network::Address host{0x0A000001, 5000}, otherHost{0x0A000002, 5000};

class MonitorTest : public testing::Test {
protected:
    // The reply's text without the device's address; "" for none.
    std::string ask(std::string_view datagram, network::Address from = host) {
        auto& network = device.testHost().network;
        network.sent.clear();
        auto bytes = bytesOf(datagram);
        network.arriving.push_back({{bytes.begin(), bytes.end()}, from});
        device.pass();
        for (TestPacket& packet : network.sent) {
            std::string_view text = textOf(packet.bytes);
            if (!text.starts_with("[000.001.002.003.004.005]J")) {
                EXPECT_EQ(packet.address, from);
                EXPECT_TRUE(text.starts_with("[000.001.002.003.004.005]")) << text;
                return std::string(text.substr(25));
            }
        }
        return {};
    }
    std::string command(std::string_view text, network::Address from = host) {
        return ask("_[0.1.2.3.4.5]" + std::string(text), from);
    }
    protocol::MachineState state(std::string_view text) {
        std::string reply = command(text);
        auto state = protocol::parseState(reply);
        EXPECT_TRUE(state) << text << " gives " << reply;
        return state.value_or(protocol::MachineState{});
    }
    std::string logIn(std::string_view password, network::Address from = host) {
        std::string challenge = command("Y", from).substr(1);
        return command("L" + protocol::loginText(protocol::passwordDigest(password), challenge), from);
    }
    std::string upload(const std::vector<uint8_t>& image) {
        EXPECT_EQ(command("Q"), "A");
        for (size_t block = 0; block < image.size() / 128; ++block) {
            std::string index{char(block >> 8), char(block)};
            auto bytes = textOf(std::span(image).subspan(block * 128, 128));
            EXPECT_EQ(command("D" + index + std::string(bytes)), "A" + index);
        }
        return command("T");
    }

    TestDevice device;
};

// Counts timer events at address 0x100 and calls a procedure meanwhile.
TestImage counter() {
    TestImage image{.debug = true, .code = {RET}};
    uint32_t procedure = image.add({LOA32, 0, 1, 0, 0, LOB8 | Immediate, 1, ADD, STO32, 0, 1, 0, 0, RET});
    image.handlers[eventTimer] = image.add({CALL, uint8_t(procedure), 0, 0, HALT, RET});
    return image;
}

TEST_F(MonitorTest, AnswersSearchesAndCommandsToItsAddress) {
    device.start();
    struct {
        std::string_view datagram, reply;
    } cases[] = {
        {"_?", "A"},
        {"_[1.1.1.1.1.1]?", "A"},
        {"_X", ""},
        {"_[1.1.1.1.1.1]X", ""},
        {"_[0.1.2.3.4.5]X|0000002a", "A<SIMULATOR-3.60.94>/|0000002a"},
        {"_[0.1.2.3.4.5]Z", "C"},
        {"garbage", "C"}, // right after a command to this device
        {"_?", "A"},
        {"garbage", ""},
        {"", "C"},
        {"_[0.1.2.3.4.5]PC", "R"},
        {"_[0.1.2.3.4.5]PX", "C"},
        {"_[0.1.2.3.4.5]SA1", "R"},
        {"_[0.1.2.3.4.5]N", "A"},
    };
    for (auto& [datagram, reply] : cases)
        EXPECT_EQ(ask(datagram), reply) << datagram;
    EXPECT_EQ(command(std::string(2000, 'B')), "A"); // cut to what the device holds
}

TEST_F(MonitorTest, UploadedApplicationRunsAfterTheRestart) {
    device.start();
    TestImage image{.code = {RET}};
    image.constants.assign(128 * 130, '|'); // blocks beyond number 124, full of what ends other commands
    EXPECT_EQ(upload(image.build()), "A");
    EXPECT_EQ(device.testHost().restarts, Restarts{RestartCause::user});

    TestDevice successor;
    successor.testHost().files = device.testHost().files;
    successor.start();
    EXPECT_TRUE(successor.canRunApplication());
    EXPECT_TRUE(successor.machine.runRequested());
    EXPECT_EQ(successor.image.projectName, "demo");
}

TEST_F(MonitorTest, BlocksAreWrittenOnceAndInOrder) {
    device.start();
    std::string data(128, 'x');
    EXPECT_EQ(command("Q"), "A");
    EXPECT_EQ(command(std::string("D\0\1", 3) + data), std::string("S\0\1", 3));
    EXPECT_EQ(command(std::string("D\0\0", 3) + data), std::string("A\0\0", 3));
    EXPECT_EQ(command(std::string("D\0\0", 3) + std::string(128, 'y')), std::string("A\0\0", 3));
    EXPECT_EQ(device.storage.application()[0], 'x');
    EXPECT_EQ(command(std::string("M\0\2\0\1", 5)), std::string("S\0\2", 3));
    EXPECT_EQ(command(std::string("M\0\1\0\x7C", 5)), std::string("A\0\1", 3)); // "|" is no tag here
    EXPECT_EQ(command(std::string("M\0\0\0\5", 5)), std::string("A\0\0", 3));
    EXPECT_EQ(command(std::string("D\0\x7D", 3) + data), std::string("A\0\x7D", 3));
    EXPECT_EQ(command("D" + data), "C");
    EXPECT_EQ(command("T"), "F");
    EXPECT_EQ(command("QF"), "A");
    EXPECT_EQ(command(std::string("D\0\0", 3) + data), std::string("F\0\0", 3));
}

TEST_F(MonitorTest, UploadBelongsToWhoeverBeganTheLastOne) {
    device.start();
    constexpr network::Address samePlace{host.ip, 5001}; // another program
    const std::string data(128, 'x'), first = std::string("D\0\0", 3) + data, second = std::string("D\0\1", 3) + data;
    EXPECT_EQ(command("Q"), "A");
    EXPECT_EQ(command(first), std::string("A\0\0", 3));
    for (const network::Address& other : {otherHost, samePlace})
        for (const std::string& intrusion : {second, std::string("M\0\1\0\1", 5), std::string("T")})
            EXPECT_EQ(command(intrusion, other), "B");
    EXPECT_EQ(command(second), std::string("A\0\1", 3));

    EXPECT_EQ(command("Q", otherHost), "A"); // as after an upload that was broken off
    EXPECT_EQ(command(second), "B");
    EXPECT_EQ(command("T"), "B");
    EXPECT_EQ(command(first, otherHost), std::string("A\0\0", 3));
}

TEST_F(MonitorTest, LateRestOfAnUploadLeavesTheApplicationAlone) {
    device.startWith(TestImage{.code = {RET}});
    EXPECT_EQ(command(std::string("D\0\0", 3) + std::string(128, 'x')), std::string("S\0\0", 3));
    EXPECT_EQ(command(std::string("M\0\0\0\1", 5)), std::string("S\0\0", 3));
    EXPECT_EQ(command("T|00000005"), "A|00000005");
    // Its beginning is late, too.
    const std::string block(textOf(device.storage.application().first(128)));
    EXPECT_EQ(command("Q|00000001"), "A|00000001");
    EXPECT_EQ(command(std::string("D\0\0", 3) + block), std::string("A\0\0", 3));
    EXPECT_EQ(command("T|00000006"), "A|00000006");
    EXPECT_EQ(device.testHost().restarts, Restarts{});
    EXPECT_TRUE(device.canRunApplication());
    EXPECT_TRUE(device.machine.runRequested());
}

TEST_F(MonitorTest, RequestThatComesAgainBehindItsRestartHasNoEffect) {
    const std::string request = "_[0.1.2.3.4.5]E|00000007";
    TestDevice before;
    before.start();
    before.monitor.ProcessCommand(request, {.address = host});
    ASSERT_TRUE(before.monitor.restartWanted());

    device.monitor.restartRequest = before.monitor.restartRequest.load();
    device.startWith(counter());
    EXPECT_TRUE(ask(request).starts_with("A***/"));
    EXPECT_EQ(device.testHost().restarts, Restarts{});
    ask("_[0.1.2.3.4.5]E|00000008"); // another one
    EXPECT_EQ(device.testHost().restarts, Restarts{RestartCause::user});
}

TEST_F(MonitorTest, ApplicationThatNeedsTooMuchMemoryNeverRuns) {
    device.startWith(counter());
    TestImage large{.code = {RET}};
    large.memory.m_dwGlobalAllocSize = 0x10500;
    EXPECT_EQ(upload(large.build()), "O");
    EXPECT_EQ(command("N"), "A");
    EXPECT_FALSE(device.machine.runRequested());
    EXPECT_EQ(device.testHost().restarts, Restarts{});
}

TEST_F(MonitorTest, DebuggerStopsStepsLooksAndChanges) {
    device.startWith(counter());
    device.settle();
    EXPECT_EQ(state("PC").mode(), protocol::MachineMode::stoppedIdle);

    EXPECT_EQ(state("PR+0001").mode(), protocol::MachineMode::running);
    device.settle();
    device.PostEvent(eventTimer);
    auto& network = device.testHost().network;
    network.sent.clear();
    device.settle();
    ASSERT_EQ(network.sent.size(), 1); // the breakpoint reports itself
    EXPECT_EQ(network.sent[0].address, host);
    auto report = protocol::parseState(textOf(network.sent[0].bytes).substr(25));
    ASSERT_TRUE(report);
    EXPECT_EQ(report->pc, 1);
    EXPECT_EQ(report->callDepth, 1);
    EXPECT_EQ(report->mode(), protocol::MachineMode::stoppedBusy);

    EXPECT_EQ(command("GM0100,02"), "A**B/00/&h00000100: 00,00");
    EXPECT_EQ(state("SM0100,29,01").pc, 1);
    EXPECT_EQ(state("PS").pc, 6);
    EXPECT_EQ(state("PC").a, 0x129);
    EXPECT_EQ(state("SA000002a0").a, 0x2a0);

    EXPECT_EQ(state("PO0006-8,0000+").mode(), protocol::MachineMode::running); // out of the procedure
    device.settle();
    EXPECT_EQ(state("PC").pc, 19);
    EXPECT_EQ(command("GM100,2"), "A**B/00/&h00000100: A1,02");
    state("PR");
    device.settle();
    EXPECT_EQ(state("PC").mode(), protocol::MachineMode::running);
    EXPECT_EQ(state("PB").mode(), protocol::MachineMode::stoppedIdle);
}

TEST_F(MonitorTest, MemoryDoesNotBeginAgainBehindItsEnd) {
    device.startWith(counter());
    for (const char* write : {"SM0000,01,02", "SM000104FF,03,04", "SMFFFFFFFE,05,06,07,08"})
        state(write);
    EXPECT_EQ(device.memory.read<uint16_t>(0), 0x0201);
    EXPECT_TRUE(command("GM000104FF,02").ends_with(": 03,00"));
    EXPECT_TRUE(command("GMFFFFFFFF,02").ends_with(": 00,00"));
}

TEST_F(MonitorTest, ApplicationThatHasAskedForTheRestartWaitsASecond) {
    device.lastRestart = RestartCause::application;
    device.startWith(TestImage{.code = {SYSCALL, 70, RET}});
    device.settle(99);
    EXPECT_EQ(command("N"), "A");
    device.settle();
    EXPECT_EQ(device.testHost().restarts, Restarts{});
    device.tick();
    device.settle();
    EXPECT_EQ(device.testHost().restarts, Restarts{RestartCause::application});
}

TEST_F(MonitorTest, SingleStepsEndWithTheHandler) {
    TestImage image{.debug = true, .code = {HALT, RET}};
    device.startWith(image);
    state("PR0000");
    device.settle();
    EXPECT_EQ(state("PS").pc, 1);
    EXPECT_EQ(state("PS").mode(), protocol::MachineMode::stoppedIdle);
}

TEST_F(MonitorTest, SingleStepsLeadThroughDoEvents) {
    TestImage image{.debug = true, .code = {RET}};
    uint32_t waiting = image.handlers[eventLinkChange] = image.add({SYSCALL, 135, HALT, RET});
    uint32_t other = image.handlers[eventTimer] = image.add({RET});
    device.startWith(image);
    state(text::format("PR+%04x", waiting));
    device.PostEvent(eventLinkChange);
    device.PostEvent(eventTimer);
    device.settle();
    EXPECT_EQ(state("PS").pc, other);
    EXPECT_EQ(state("PS").pc, waiting + 2);
}

// Just then one asks where the program is.
TEST_F(MonitorTest, ProgramThatLoopsInDoEventsStopsInAHandler) {
    TestImage image{.debug = true, .code = {RET}};
    auto loop = uint8_t(image.code.size());
    image.handlers[eventLinkChange] = image.add({SYSCALL, 135, JMP, loop, 0, 0});
    device.startWith(image);
    state("PR");
    device.settle();
    device.PostEvent(eventLinkChange);
    for (int steps = 1; steps < 12; ++steps) {
        for (int i = 0; i < steps; ++i)
            device.machine.cycle();
        auto stopped = state("PB");
        EXPECT_EQ(stopped.mode(), protocol::MachineMode::stoppedBusy) << steps;
        EXPECT_GE(stopped.pc, loop) << steps;
        state("PR");
    }
}

TEST_F(MonitorTest, RepeatedRequestsAreDoneOnce) {
    TestImage image{.debug = true, .code = {HALT, HALT, HALT, RET}};
    device.startWith(image);
    state("PR0000|00000001");
    device.settle();
    EXPECT_EQ(state("PS|00000002").pc, 1);
    EXPECT_EQ(state("PS|00000002").pc, 1);
    EXPECT_EQ(state("PS|00000003").pc, 2);
    EXPECT_EQ(state("PS|00000002").pc, 2); // late, and with the state of now
    command("PS|00000003", otherHost);
    EXPECT_EQ(state("PC").pc, 3);
    for (int i = 0; i < 11 * 50; ++i)
        device.tick(), device.pass(), device.pass();
    EXPECT_EQ(state("PS|00000002").mode(), protocol::MachineMode::stoppedIdle); // long forgotten, so a new request
}

TEST_F(MonitorTest, FaultsStopTheProgramAndAreNamed) {
    struct {
        std::vector<uint8_t> code;
        uint8_t error;
    } cases[] = {
        {{LOA8 | Immediate, 1, LOB8 | Immediate, 0, DIV, HALT, RET}, 2},
        {{0x3F, HALT, RET}, 3},
        {{STO8, 0, 5, 1, 0, HALT, RET}, 4},
        {{CALL, 0, 0, 0, HALT, RET}, 6},
        {{SYSCALL, 69, HALT, RET}, 5},
    };
    for (auto& [code, error] : cases) {
        TestDevice device;
        device.startWith(TestImage{.debug = true, .code = code});
        device.machine.run({});
        device.settle();
        EXPECT_EQ(device.machine.state().error, error);
        EXPECT_FALSE(device.machine.runRequested());

        // The program goes on behind it, whatever is to stop it there.
        const auto next = uint32_t(code.size() - 2);
        EXPECT_EQ(device.machine.state().pc, next) << int(error);
        device.machine.run({.runTo = {}, .step = {}, .breakpoints = {{next, next + 1}}});
        device.settle();
        EXPECT_EQ(device.machine.state().pc, next + 1) << int(error);
        EXPECT_EQ(device.machine.state().error, 0) << int(error);
    }
}

// Waits, meets every fault and asks whether it is debugged, mixes what it finds into one number, and halts.
TestImage wanderer(std::mt19937& random) {
    using Code = std::vector<uint8_t>;
    const Code mixIn{STO32, 4, 1, 0, 0,   LOA32, 0, 1, 0, 0, LOB8 | Immediate, 31, MUL, LOB32,
                     4,     1, 0, 0, ADD, STO32, 0, 1, 0, 0};
    const Code badStore{STO8, 0, 5, 1, 0}, byZero{LOA8 | Immediate, 7, LOB8 | Immediate, 0, DIV},
        fillStack{CALL, 1, 0, 0}, doEvents{SYSCALL, 135},
        isDebugged{LEA, 8, 1, 0, 0, STO32, 0, 0, 0, 0, SYSCALL, 71, LOA8, 8, 1, 0, 0};
    TestImage program{.code = {RET}};
    for (const Code& part : {badStore, fillStack, mixIn, Code{RET}})
        program.add(part);
    program.handlers[eventStart] = uint32_t(program.code.size());
    for (int i = 0; i < 12; ++i)
        for (const Code& part : {badStore, byZero, fillStack, doEvents, isDebugged, mixIn})
            if (random() % 3 == 0) program.add(part);
    for (const Code& part : {badStore, Code{SYSCALL, 69}, mixIn, Code{RET}})
        program.add(part);
    return program;
}

TEST_F(MonitorTest, CommandsInBetweenChangeNothingInAReleasedProgram) {
    std::mt19937 random(1);
    for (int round = 0; round < 15; ++round) {
        const TestImage program = wanderer(random);
        TestDevice alone, disturbed;
        alone.startWith(program);
        alone.settle();
        disturbed.startWith(program);
        const auto command = bytesOf(std::string_view("_[0.1.2.3.4.5]N"));
        while (disturbed.machine.cycle()) {
            if (random() % 2) disturbed.testHost().network.arriving.push_back({{command.begin(), command.end()}, host});
            disturbed.pass();
        }
        EXPECT_EQ(disturbed.memory.read<uint32_t>(0x100), alone.memory.read<uint32_t>(0x100)) << round;
        EXPECT_EQ(disturbed.machine.state().pc, alone.machine.state().pc) << round;
        EXPECT_EQ(disturbed.machine.state().error, statusHalted) << round;
    }
}

TEST_F(MonitorTest, PropertiesGoThroughTheMailbox) {
    device.startWith(counter());
    uint32_t mailbox = device.image.mailbox;
    device.memory.write(0, 0x12345678u);
    state("GP255"); // the serial number
    EXPECT_EQ(device.memory.string(mailbox), "0123456789ABCDEF0123456789ABCDEF");
    device.memory.write(mailbox, uint8_t(7));
    state("SR704");
    EXPECT_EQ(device.result<uint8_t>(703), 7);
    device.memory.write(0, 0x12345678u);
    state("GP703");
    EXPECT_EQ(device.memory.read<uint8_t>(mailbox), 7);
    EXPECT_EQ(device.memory.read<uint32_t>(0), 0x12345678); // the application's
}

TEST_F(MonitorTest, DebugTextStopsTheMachineUntilItIsRead) {
    device.syscalls.add(600, [&](Syscall&) { device.machine.showDebugText("hello"); });
    TestImage image{.debug = true, .code = {SYSCALL2, 600 & 255, 600 >> 8, HALT, RET}};
    device.startWith(image);
    state("PR");
    device.settle();
    EXPECT_EQ(state("PC").mode(), protocol::MachineMode::runningTrace);
    EXPECT_EQ(device.memory.string(device.image.mailbox), "hello");
    state("PR");
    device.settle();
    EXPECT_EQ(state("PC").mode(), protocol::MachineMode::running);

    TestDevice stepped;
    stepped.syscalls.add(600, [&](Syscall&) { stepped.machine.showDebugText("hello"); });
    stepped.startWith(image);
    stepped.machine.run({.runTo = {}, .step = {}, .breakpoints = {{3}}});
    stepped.settle();
    EXPECT_EQ(stepped.machine.state().mode(), protocol::MachineMode::stoppedBusyTrace);
}

TEST_F(MonitorTest, LoginAdmitsOneHostAndItsChallengeOnce) {
    device.start();
    EXPECT_EQ(command("K" + protocol::hexText(protocol::passwordDigest("secret"))), "A");
    EXPECT_EQ(command("N"), "D");
    EXPECT_EQ(logIn("wrong"), "D");
    EXPECT_EQ(command("L" + std::string(32, '0')), "D"); // the challenge is used up
    EXPECT_EQ(logIn("secret"), "A");
    EXPECT_EQ(command("N"), "A");
    EXPECT_EQ(command("N", otherHost), "D");
    EXPECT_EQ(logIn("secret", otherHost), "B");
    EXPECT_EQ(command("K" + std::string(34, '1')), "C");
    EXPECT_EQ(command("K0"), "C");

    for (int i = 0; i < 241; ++i)
        device.monitor.halfSecond();
    EXPECT_EQ(command("N"), "D");
    device.panel.mdButton = true;
    EXPECT_EQ(command("K"), "A"); // who stands at the device may take the password away
    device.panel.mdButton = false;
    EXPECT_EQ(command("N", otherHost), "A");
}

TEST_F(MonitorTest, NewPasswordEndsTheLoginsOfOthers) {
    device.start();
    EXPECT_EQ(logIn("anything", otherHost), "A");
    EXPECT_EQ(command("K" + protocol::hexText(protocol::passwordDigest("secret"))), "A");
    EXPECT_EQ(command("K", otherHost), "D");
    EXPECT_EQ(logIn("secret"), "A");
    EXPECT_EQ(command("K" + protocol::hexText(protocol::passwordDigest("another"))), "A");
    EXPECT_EQ(command("N"), "A");
}

TEST_F(MonitorTest, LoginIsNotThatOfTheWholeNetworkBehindARouter) {
    device.start();
    const auto ask = [&](std::string_view text, network::Address from) {
        const Monitor::Sender sender{.mac = {2, 0, 0, 0, 0, 1}, .address = from};
        return device.monitor.ProcessCommand("_[0.1.2.3.4.5]" + std::string(text), sender).substr(25);
    };
    EXPECT_EQ(ask("L" + std::string(32, '0'), host), "A");
    EXPECT_EQ(ask("K" + protocol::hexText(protocol::passwordDigest("secret")), host), "A");
    EXPECT_EQ(ask("N", host), "A");
    EXPECT_EQ(ask("K", otherHost), "D");
}

TEST_F(MonitorTest, StrangersDisturbNoLogin) {
    device.start();
    command("K" + protocol::hexText(protocol::passwordDigest("secret")));
    std::string challenge = command("Y").substr(1);
    command("Y", otherHost);
    EXPECT_EQ(command("L" + std::string(32, '0'), otherHost), "D");
    EXPECT_EQ(command("L" + protocol::loginText(protocol::passwordDigest("secret"), challenge)), "A");

    for (int i = 0; i < 241; ++i) { // nor do they keep one alive that its owner has left
        device.monitor.halfSecond();
        if (i % 100 == 0) {
            EXPECT_EQ(logIn("secret", otherHost), "B");
        }
    }
    EXPECT_EQ(logIn("secret", otherHost), "A");
}

TEST_F(MonitorTest, DebuggerDoesNotReachBehindThePassword) {
    device.startWith(counter());
    const uint32_t mailbox = device.image.mailbox;
    for (const char* intrusion : {"GP58", "SR58", "SR59", "GP70", "SR70"})
        EXPECT_EQ(command(intrusion, otherHost), "C") << intrusion;
    EXPECT_EQ(device.testHost().restarts, Restarts{});
    state("GP74"); // the EEPROM's size is a property
    EXPECT_EQ(device.memory.read<uint16_t>(mailbox), 2048 - 28);
}

TEST_F(MonitorTest, BrokenUploadOpensNoReleaseBuildToDebuggers) {
    device.startWith(TestImage{.code = {RET}});
    EXPECT_EQ(command("Q"), "A");
    EXPECT_EQ(command(std::string("D\0\0", 3) + std::string(128, 'x')), std::string("A\0\0", 3));
    EXPECT_EQ(command("GM0100,10", otherHost), "R");
    EXPECT_EQ(command("PR", otherHost), "R");
    EXPECT_FALSE(device.machine.runRequested());
}

TEST_F(MonitorTest, StopIsReportedToWhoLetTheMachineRun) {
    device.startWith(counter());
    state("PR+0001");
    command("PC|00000002", otherHost); // a search, or another debugger
    auto& network = device.testHost().network;
    network.sent.clear();
    device.PostEvent(eventTimer);
    device.settle();
    ASSERT_EQ(network.sent.size(), 1);
    EXPECT_EQ(network.sent[0].address, host);

    for (int i = 0; i < 11; ++i)
        device.monitor.halfSecond();
    command("PC", otherHost); // the first one has gone
    EXPECT_EQ(device.monitor.controller()->address, otherHost);
}

TEST_F(MonitorTest, RepeatedLoginIsAcceptedAgain) {
    device.start();
    command("K" + protocol::hexText(protocol::passwordDigest("secret")));
    std::string challenge = command("Y|00000001").substr(1, 16);
    EXPECT_EQ(command("Y|00000001").substr(1, 16), challenge);
    std::string login = "L" + protocol::loginText(protocol::passwordDigest("secret"), challenge) + "|00000002";
    EXPECT_EQ(command(login), "A|00000002");
    EXPECT_EQ(command(login), "A|00000002");
}

TEST_F(MonitorTest, NewAddressHoldsFromTheNextStart) {
    device.start();
    EXPECT_EQ(command("H2.4.6.8.10.12"), "A");
    EXPECT_EQ(command("H2.4.6.8.10"), "C");
    TestDevice successor;
    successor.testHost().files = device.testHost().files;
    successor.start();
    EXPECT_EQ(successor.macAddress, (network::MacAddress{2, 4, 6, 8, 10, 12}));
}

TEST_F(MonitorTest, FailedWritesAreReported) {
    device.start();
    command("Q");
    device.testHost().writesUntilPowerCut = 0;
    EXPECT_EQ(command("H2.4.6.8.10.12"), "F");
    EXPECT_EQ(command("K"), "F");
    EXPECT_EQ(command(std::string("D\0\0", 3) + std::string(128, 'x')), std::string("F\0\0", 3));
}

}
