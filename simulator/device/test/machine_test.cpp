// How events reach the application, without any thread.

#include "simulator/device/device_threads.h"
#include "testing/devices/test_device.h"

#include <gtest/gtest.h>
#include <thread>

namespace {

using namespace pcode;

constexpr uint32_t trace = 0x100; // the application writes here what it does

// Multiplies the number at `trace` by 16 and adds a digit.
std::vector<uint8_t> note(uint8_t digit, std::vector<uint8_t> rest = {RET}) {
    std::vector<uint8_t> code{LOA32, 0, 1, 0, 0, LOB8 | Immediate, 4, SHL, LOB8 | Immediate, digit, ADD,
                              STO32, 0, 1, 0, 0};
    code.insert(code.end(), rest.begin(), rest.end());
    return code;
}
std::vector<uint8_t> then(std::vector<uint8_t> first, const std::vector<uint8_t>& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}
const std::vector<uint8_t> doEvents{SYSCALL, 135};

struct Application : TestImage {
    Application() : TestImage{.code = {RET}} {}
    void on(uint8_t event, const std::vector<uint8_t>& procedure) { handlers[event] = add(procedure); }
};

TEST(Machine, DoEventsServesWhatWaitsAndDropsTheBusyEvent) {
    TestDevice device;
    int refused = 0, resumed = 0;
    device.eventRules[eventLinkChange] = {.begin = {},
                                          .end = {},
                                          .refused = [&](const Event&) { ++refused; },
                                          .busy = {},
                                          .resumed = [&](const Event&) { ++resumed; }};
    Application application;
    application.on(eventLinkChange, then(note(1, doEvents), note(2)));
    application.on(eventBuzzerPatternDone, note(3));
    device.startWith(application);
    device.settle();
    device.PostEvent(eventLinkChange);
    device.PostEvent(eventLinkChange);
    device.PostEvent(eventBuzzerPatternDone);
    device.settle();
    EXPECT_EQ(device.memory.read<uint32_t>(trace), 0x132);
    EXPECT_EQ(refused, 1);
    EXPECT_EQ(resumed, 1);
    EXPECT_EQ(device.machine.registers.callDepth, 0);
}

TEST(Machine, DoEventsReturnsAtOnceWhenTheRingIsFull) {
    TestDevice device;
    device.syscalls.add(600, [&](Syscall&) {
        while (device.PostEvent(eventBuzzerPatternDone)) {
        }
    });
    Application application;
    application.on(eventLinkChange, then({SYSCALL2, 600 & 255, 600 >> 8}, then(doEvents, note(2))));
    device.startWith(application);
    device.settle();
    device.PostEvent(eventLinkChange);
    device.settle();
    EXPECT_EQ(device.memory.read<uint32_t>(trace), 2);
}

TEST(Machine, NestedHandlersKeepTheirSelectionAndEndAtTheStackLimit) {
    TestDevice device;
    device.eventRules[eventSerialData].begin = [&](const Event& event) {
        device.selected.serialPort = event.object();
        return Turn::handler();
    };
    device.syscalls.add(600, [&](Syscall& call) { call.memory.write(0x110, device.selected.serialPort); });
    Application application;
    application.on(eventLinkChange, then(doEvents, {SYSCALL2, 600 & 255, 600 >> 8, RET}));
    application.on(eventSerialData, note(1));
    device.startWith(application);
    device.settle();
    device.selected.serialPort = 1;
    device.PostEvent(eventLinkChange);
    device.PostEvent(eventSerialData, {2});
    device.settle();
    EXPECT_EQ(device.memory.read<uint32_t>(trace), 1);
    EXPECT_EQ(device.memory.read<uint8_t>(0x110), 1);
}

TEST(Machine, RulesDecideWhatRunsAndWhatItIsTold) {
    TestDevice device;
    int ended = 0;
    Application application;
    application.on(eventKeypad, note(1));
    uint32_t page = application.add(note(2));
    application.argument = 0x120;
    device.eventRules[eventKeypad] = {
        .begin =
            [&](const Event& event) {
                if (event.object() == 1) return Turn{.action = Turn::drop};
                if (event.object() == 2) return Turn{.action = Turn::runProcedure, .procedure = page};
                return Turn::handler(event.parameters[0], event.parameters[1]);
            },
        .end = [&](const Event&) { return ++ended == 1; }, // the first one is begun again
        .refused = {},
        .busy = {},
        .resumed = {},
    };
    device.startWith(application);
    device.settle();
    device.PostEvent(eventKeypad, {1, 0});
    device.settle();
    EXPECT_EQ(ended, 0);
    device.PostEvent(eventKeypad, {2, 0});
    device.settle();
    EXPECT_EQ(device.memory.read<uint32_t>(trace), 0x22);
    device.PostEvent(eventKeypad, {3, 9});
    device.settle();
    EXPECT_EQ(device.memory.read<uint32_t>(trace), 0x221);
    EXPECT_EQ(device.memory.read<uint16_t>(0x120), 0x0903);
}

TEST(Machine, ReleasedApplicationGoesOnBehindItsFaults) {
    TestDevice device;
    Application application;
    application.on(eventLinkChange, then({STO8, 0, 5, 1, 0}, note(1)));
    device.startWith(application);
    device.settle();
    device.PostEvent(eventLinkChange);
    device.settle();
    EXPECT_EQ(device.memory.read<uint32_t>(trace), 1);
    EXPECT_TRUE(device.machine.runRequested());
}

TEST(Machine, CallWithoutRoomIsPassedOverWithItsAddress) {
    TestDevice device;
    Application application;
    application.code.assign(RET, RET); // so that the address of what follows would be an instruction
    application.on(eventLinkChange,
                   {CALL, RET, 0, 0, LOA8, 0, 1, 0, 0, LOB8 | Immediate, 1, ADD, STO8, 0, 1, 0, 0, RET});
    device.startWith(application);
    device.settle();
    device.PostEvent(eventLinkChange);
    device.settle();
    EXPECT_EQ(device.memory.read<uint8_t>(trace), 11); // the handler and the 10 calls that the stack holds
}

TEST(Events, RingTakesWholeEventsOnly) {
    EventRing ring;
    std::array<uint8_t, 2> parameters{0, 0};
    for (int i = 0; i < 85; ++i)
        ASSERT_TRUE(ring.post(5, parameters));
    EXPECT_FALSE(ring.post(5, parameters)); // one slot is left
    EXPECT_TRUE(ring.post(1, {}));
    EXPECT_FALSE(ring.post(1, {}));
    ASSERT_TRUE(ring.take());
    parameters = {7, 9};
    EXPECT_TRUE(ring.post(5, parameters)); // across the end
    std::optional<Event> last;
    while (auto event = ring.take())
        last = event;
    EXPECT_EQ(last->code, 5);
    EXPECT_EQ(last->parameters[1], 9);
}

TEST(Events, SourceStaysArmedWhileTheRingIsFull) {
    TestDevice device;
    while (device.PostEvent(eventTimer)) {
    }
    uint8_t armed = 1;
    EXPECT_FALSE(device.postOnce(armed, eventTimer));
    EXPECT_EQ(armed, 1);
    device.events.clear();
    EXPECT_TRUE(device.postOnce(armed, eventTimer));
    EXPECT_FALSE(device.postOnce(armed, eventTimer));
}

TEST(Events, SourceIsArmedAgainHoweverFastItsHandlerIs) {
    TestDevice device;
    std::atomic<bool> armed = true;
    std::jthread machine([&](std::stop_token switchedOff) {
        while (!switchedOff.stop_requested())
            device.events.take() ? void(armed = true) : std::this_thread::yield();
    });
    for (int round = 0; round < 20000; ++round) {
        ASSERT_TRUE(device.postOnce(armed, eventTimer)) << round;
        for (int i = 0; i < 1000 && !armed; ++i)
            i < 100 ? std::this_thread::yield() : std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

TEST(Device, ButtonCountsFromTheFourthTick) {
    TestDevice device;
    Application application;
    application.argument = 0x120;
    application.on(eventButtonPressed, note(1));
    application.on(eventButtonReleased, note(2));
    device.startWith(application);
    device.settle(1);
    EXPECT_EQ(device.memory.read<uint32_t>(trace), 2);
    device.panel.mdButton = true;
    device.settle(3);
    device.panel.mdButton = false;
    device.settle(4);
    EXPECT_EQ(device.memory.read<uint32_t>(trace), 2);
    device.panel.mdButton = true;
    device.settle(300);
    device.panel.mdButton = false;
    device.settle(4);
    EXPECT_EQ(device.memory.read<uint32_t>(trace), 0x212);
    EXPECT_EQ(device.buttonHalfSeconds, 6);
}

TEST(Device, InputLinesReportTheirChanges) {
    TestDevice device;
    Application application;
    application.argument = 0x120;
    application.on(eventInputLines, note(1));
    device.startWith(application);
    device.lines.interruptEnabled[3] = true;
    device.settle(2);
    device.lines.connected[IoLines::firstInput + 3] = device.lines.connected[IoLines::firstInput + 4] = true;
    device.settle(2);
    EXPECT_EQ(device.memory.read<uint32_t>(trace), 1);
    EXPECT_EQ(device.memory.read<uint8_t>(0x120), 1 << 3);
}

// A main loop that waits for the machine must let it hold the main loop.
TEST(DeviceThreads, ClockKeepsTimeWhenTicksAreLate) {
    using namespace std::chrono;
    TestDevice device;
    device.hooks.tick.push_back([&] {
        if (device.milliseconds % 50 == 0) std::this_thread::sleep_for(40ms); // would lose 600 ms in a second
    });
    auto start = steady_clock::now();
    DeviceThreads threads(device);
    while (device.milliseconds <= 1000)
        std::this_thread::sleep_for(2ms);
    auto taken = duration_cast<milliseconds>(steady_clock::now() - start).count();
    EXPECT_GE(taken, 1000);
    EXPECT_LT(taken, 1500);
}

TEST(DeviceThreads, CanBeSwitchedOffDuringACommand) {
    for (const char* command : {"N", "PR"})
        for (int round = 0; round < 50; ++round) {
            TestDevice device;
            TestImage endless{.debug = *command == 'P', .code = {JMP, 0, 0, 0}};
            std::ranges::copy(endless.build(), device.testHost().files["flash"].begin() + Storage::applicationStart);
            const std::string text = std::string("_[0.1.2.3.4.5]") + command;
            for (int i = 0; i < 500; ++i)
                device.testHost().network.arriving.push_back({{text.begin(), text.end()}, {1, 2}});
            DeviceThreads threads(device);
            while (device.testHost().network.sentCount < size_t(round))
                std::this_thread::yield();
        }
}

// A debugger asks at any moment, and sends its next order at once.
TEST(DeviceThreads, WhoeverHearsOfAStopHearsItsPlace) {
    TestDevice device;
    device.startWith(TestImage{.debug = true, .code = {JMP, 4, 0, 0, JMP, 0, 0, 0}});
    std::jthread thread([&](const std::stop_token& end) {
        while (!end.stop_requested())
            if (!device.machine.cycle()) std::this_thread::yield();
    });
    for (uint32_t place = 0; place < 200'000; place += 4) {
        device.machine.run({.runTo = {}, .step = {{.start = place % 8, .length = 4}}, .breakpoints = {}});
        protocol::MachineState state;
        while ((state = device.machine.state()).run == 'R')
            std::this_thread::yield();
        ASSERT_EQ(state.pc, (place + 4) % 8) << place;
    }
}

TEST(DeviceThreads, CommandsReachAnApplicationThatNeverRests) {
    struct {
        const char* name;
        std::vector<uint8_t> loop;
    } cases[] = {
        {"endless loop", {JMP, 1, 0, 0}},
        {"moving buffers", {SYSCALL2, 600 & 255, 600 >> 8, JMP, 1, 0, 0}},
    };
    for (auto& [name, loop] : cases) {
        TestDevice device;
        device.syscalls.add(600, [&](Syscall&) { device.holdMainLoop([] {}); });
        device.testHost().files["eeprom"][0] = 0xFF;
        Application application;
        application.on(eventStart, loop);
        std::ranges::copy(application.build(), device.testHost().files["flash"].begin() + Storage::applicationStart);
        auto request = bytesOf("_[0.1.2.3.4.5]N");
        device.testHost().network.arriving.push_back({{request.begin(), request.end()}, {1, 2}});
        DeviceThreads threads(device);
        for (int i = 0; i < 500 && !device.testHost().network.sentCount; ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        EXPECT_EQ(device.testHost().network.sentCount, 1) << name;
    }
}

}
