#include "simulator/ports/serial.h"
#include "system/bytes.h"
#include "testing/devices/test_device.h"

#include <gtest/gtest.h>
#include <utility>

namespace {

struct FakeLine : SerialLine {
    std::string arriving, sent;
    bool open(const SerialPort&) override { return true; }
    std::string receive() override { return std::exchange(arriving, {}); }
    size_t send(std::span<const uint8_t> bytes) override {
        sent += textOf(bytes);
        return bytes.size();
    }
};

struct Serial : testing::Test {
    TestDevice device;
    FakeLine line;

    Serial() {
        device.startWith(TestImage{.code = {pcode::RET}});
        device.settle();
        device.events.clear();
        set(101, 0);
        for (uint32_t request : {85, 86})
            device.result<uint16_t>(request, uint16_t(1));
        device.call(82);
    }
    void open() {
        device.part<SerialPorts>().connect(0, line);
        set(103, 1);
    }
    void set(uint32_t number, uint8_t value) { device.call(number, value); }
    uint8_t get(uint32_t number) { return device.result<uint8_t>(number); }
    std::string read() { return device.text(130, uint16_t(300)); }

    // The codes of the events that come of it. No handler runs between them.
    std::vector<int> arrive(std::string_view data, int ticksBefore = 0) {
        for (int i = 0; i < ticksBefore; ++i)
            device.tick();
        line.arriving = data;
        device.pass();
        return events();
    }
    std::vector<int> events() {
        std::vector<int> codes;
        while (auto event = device.events.take())
            if (event->code >= eventSerialEscape && event->code <= eventSerialOverflow) codes.push_back(event->code);
        return codes;
    }
    void endHandler(EventCode code) { device.eventRules[code].end({.code = code, .count = 1}); }
};
using Codes = std::vector<int>;

TEST_F(Serial, SimulatedPortsStayClosed) {
    set(103, 1);
    EXPECT_EQ(get(102), 0);
}

TEST_F(Serial, PropertiesHaveLimitsAndSomeStayWhileThePortIsOpen) {
    struct {
        uint32_t getter, setter;
        uint8_t limit;
        bool canChange;
    } cases[] = {{108, 109, 255, false}, {110, 111, 29, false}, {694, 695, 29, false}, {112, 113, 1, false},
                 {168, 169, 56, false},  {174, 23, 0, false},   {120, 121, 2, true},   {116, 117, 255, true}};
    for (auto& test : cases) {
        set(test.setter, 255);
        EXPECT_EQ(get(test.getter), test.limit) << test.getter;
    }
    open();
    for (auto& test : cases) {
        set(test.setter, 0);
        EXPECT_EQ(get(test.getter), test.canChange ? 0 : test.limit) << test.getter;
    }
    set(101, 9);
    EXPECT_EQ(get(100), 3);
    EXPECT_EQ(get(694), 12); // the port's own
}

TEST_F(Serial, DataComesAndGoes) {
    open();
    EXPECT_EQ(arrive("hello"), Codes{eventSerialData});
    EXPECT_EQ(arrive("!"), Codes{}); // until the handler has run
    EXPECT_EQ(device.text(13, uint16_t(2)), "he");
    EXPECT_EQ(read(), "hello!");
    endHandler(eventSerialData);
    EXPECT_EQ(arrive(std::string(300, 'x')), (Codes{eventSerialOverflow, eventSerialData}));
    EXPECT_EQ(device.result<uint32_t>(124), 256);

    device.call(131, device.stringVariable("good"));
    device.pass();
    EXPECT_EQ(line.sent, "");
    device.call(636, device.stringVariable("bye"));
    device.call(134, uint16_t(5));
    EXPECT_EQ(arrive(""), Codes{eventSerialRoom});
    EXPECT_EQ(line.sent, "goodbye");

    set(103, 0);
    EXPECT_EQ(read(), "");
}

TEST_F(Serial, BitModeGivesOneByteForEachBit) {
    set(76, 1);
    open();
    arrive("\xA1");
    EXPECT_EQ(read(), std::string("\1\0\1\0\0\0\0\1", 8));
}

TEST_F(Serial, EscapeClosesThePortAndKeepsTheData) {
    set(119, '+');
    set(121, 1);
    open();
    arrive("a+++b"); // no pause before it
    EXPECT_EQ(get(102), 1);
    arrive("++", 10);
    arrive("c+"); // only two of them
    EXPECT_EQ(read(), "a+++b++c+");
    endHandler(eventSerialData);
    arrive("d");
    EXPECT_EQ(arrive("+++", 10), Codes{eventSerialEscape});
    EXPECT_EQ(get(102), 0);
    EXPECT_EQ(read(), "d");
}

TEST_F(Serial, SilenceEndsAMessage) {
    set(117, 5);
    set(78, 1);
    open();
    EXPECT_EQ(arrive("a"), Codes{});
    EXPECT_EQ(arrive("b", 4), Codes{});
    EXPECT_EQ(arrive("", 4), Codes{});
    EXPECT_EQ(arrive("", 1), Codes{eventSerialData});
    EXPECT_EQ(get(102), 0);
    EXPECT_EQ(read(), "ab");
}

TEST_F(Serial, ReceivedDataGoesOnToAnotherPort) {
    EXPECT_EQ(device.result<uint8_t>(79, uint8_t(5)), 0);
    EXPECT_EQ(device.result<uint8_t>(79, uint8_t(25)), 25);
    EXPECT_EQ(device.result<uint8_t>(79, uint8_t(2)), 2);
    set(101, 1);
    device.result<uint16_t>(86, uint16_t(1));
    device.call(82);
    set(101, 0);
    open();
    EXPECT_EQ(arrive("on"), Codes{});
    set(101, 1);
    EXPECT_EQ(device.result<uint32_t>(125), 2);
}

}
