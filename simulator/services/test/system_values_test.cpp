// What the application sees of the device's hardware: lines, channels, EEPROM, counters.

#include "simulator/panel/lamps.h"
#include "testing/devices/test_device.h"

#include <gtest/gtest.h>

namespace {

struct Hardware : testing::Test {
    TestDevice device;

    void set(uint32_t number, uint8_t value) { device.call(number, value); }
    uint8_t get(uint32_t number) { return device.result<uint8_t>(number); }
    uint8_t stored(uint32_t number, uint8_t value) { // by the setter that follows the getter
        set(number + 1, value);
        return get(number);
    }
};

TEST_F(Hardware, LinesStayLowAndDisabled) {
    for (uint8_t line : {0, 55, 56}) {
        set(171, line);
        set(173, 1);
        set(187, 1);
        EXPECT_EQ(get(167) + get(172), 0);
        EXPECT_EQ(device.result<uint8_t>(303, line) + device.result<uint8_t>(304, line), 0);
    }
    EXPECT_EQ(stored(170, 200), 56);
    EXPECT_EQ(stored(15, 3), 3);
    EXPECT_EQ(stored(419, 1), 1);
    EXPECT_TRUE(device.lines.interruptEnabled[3]);
    EXPECT_EQ(stored(15, 9), 8); // no line
    EXPECT_EQ(stored(419, 1), 0);
}

TEST_F(Hardware, StatusLampsHaveNoLines) {
    EXPECT_EQ(stored(5, 0), 0);
    EXPECT_EQ(stored(7, 3), 255);
    EXPECT_EQ(stored(5, 9), 4);
    EXPECT_EQ(get(9), 56);
    EXPECT_EQ(stored(7, 3), 3);
    EXPECT_EQ(stored(9, 99), 56);
    EXPECT_EQ(device.part<Lamps>().lines[4].green, 3);
}

TEST_F(Hardware, ChannelKeepsItsSettingsWhileEnabled) {
    EXPECT_EQ(stored(558, 9), 3);
    EXPECT_EQ(stored(566, 60), 55);
    EXPECT_EQ(stored(572, 2), 1);
    EXPECT_EQ(stored(566, 7), 55);
    set(559, 0);
    EXPECT_EQ(get(566) + get(572), 0); // another channel
}

TEST_F(Hardware, ChannelTransfersWithNinthBit) {
    uint32_t data = device.stringVariable("abc");
    auto exchange = [&](uint8_t framing) { return device.text(234, data, framing); };
    set(571, 20);
    device.lines.connected[20] = true;
    EXPECT_EQ(device.result<uint16_t>(73, uint16_t(5), uint8_t(12)), 0); // still disabled
    set(573, 1);
    EXPECT_EQ(device.result<uint16_t>(73, uint16_t(5), uint8_t(12)), 0xFFF);
    EXPECT_EQ(exchange(0), "\xFF\xFF\xFF");
    EXPECT_EQ(exchange(1), "\xFF"); // the peer has set the ninth bit
    EXPECT_EQ(exchange(2), "\xFF\xFF\xFF");
    device.lines.connected[20] = false;
    EXPECT_EQ(exchange(1), std::string(3, 0));
}

TEST_F(Hardware, EepromOfTheApplicationBeginsBehindTheSystems) {
    auto put = [&](std::string_view text, uint16_t position) {
        return device.result<uint8_t>(59, device.stringVariable(text), position);
    };
    auto read = [&](uint16_t position, uint8_t count) { return device.text(58, position, count); };
    auto& chip = device.testHost().files.at("eeprom");
    EXPECT_EQ(put("hello", 0), 5);
    EXPECT_EQ(std::string(&chip[28], &chip[33]), "hello");
    EXPECT_EQ(chip[27], 0xFF);
    EXPECT_EQ(read(2, 3), "ell");

    device.call(182, uint16_t(0));
    EXPECT_EQ(device.result<uint16_t>(181), 1);
    EXPECT_EQ(device.result<uint16_t>(74), 2048);
    EXPECT_EQ(put("xy", 2048), 1);
    EXPECT_EQ(read(2048, 9), "x");
    EXPECT_EQ(read(2049, 9), "");
    EXPECT_EQ(put("xy", 2049), 0);
    device.testHost().writesUntilPowerCut = 0;
    EXPECT_EQ(put("hello", 1), 0);
}

TEST_F(Hardware, CountersButtonAndVersion) {
    device.startWith(TestImage{.code = {pcode::RET}});
    device.settle(101);
    EXPECT_EQ(device.result<uint16_t>(136), 2);
    EXPECT_EQ(device.result<uint32_t>(595), 1010);
    device.call(596, uint32_t(5));
    EXPECT_EQ(device.result<uint32_t>(595), 5);
    EXPECT_EQ(get(1), 0);
    device.panel.mdButton = true;
    EXPECT_EQ(get(1), 1);
    EXPECT_EQ(get(201), 0);
    EXPECT_EQ(get(202), 1);
    EXPECT_EQ(device.text(428), "<SIMULATOR-3.60.94>");
    device.call(70);
    EXPECT_EQ(device.testHost().restarts, std::vector{RestartCause::application});
}

TEST_F(Hardware, WirelessKeepsSettingsAndRefusesCommands) {
    EXPECT_EQ(stored(535, 99), 55);
    EXPECT_EQ(stored(480, 9), 3);
    device.call(471, device.stringVariable("1.2.3.4.5.6"));
    EXPECT_EQ(device.text(470), "1.2.3.4.5.6");
    device.call(473, device.stringVariable("10.0.0.1"));
    EXPECT_EQ(device.text(472), "10.0.0.1");
    EXPECT_EQ(device.result<uint8_t>(451, uint32_t(0x1000)), 1);
    EXPECT_EQ(device.result<uint8_t>(489, device.stringVariable("net")), 1);
    EXPECT_EQ(device.result<uint8_t>(476, device.stringVariable("net"), uint8_t(6)), 1);
    EXPECT_EQ(get(452), 0);
}

}
