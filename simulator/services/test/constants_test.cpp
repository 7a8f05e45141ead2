#include "testing/devices/test_device.h"

#include <gtest/gtest.h>

namespace {

struct Constants : testing::Test {
    TestDevice device;
    void startWith(std::vector<uint8_t> constants) {
        device.startWith(TestImage{.code = {pcode::RET}, .constants = std::move(constants)});
    }
};

TEST_F(Constants, ConstantsAreCopiedOrNothingHappens) {
    startWith({5, 5, 'h', 'e', 'l', 'l', 'o', 0x78, 0x56, 0x34, 0x12});
    uint32_t text = device.stringVariable("", 4);
    EXPECT_EQ(device.call(511, text, uint32_t(0)), statusDone);
    EXPECT_EQ(device.memory.string(text), "hell");

    uint32_t number = device.valueVariable(0u), copy = device.valueVariable(0u);
    EXPECT_EQ(device.call(260, number, uint16_t(7)), statusDone);
    EXPECT_EQ(device.call(259, copy, number), statusDone);
    EXPECT_EQ(device.memory.read<uint32_t>(copy), 0x12345678u);
    EXPECT_EQ(device.call(505, copy, uint32_t(2), uint16_t(3)), statusDone);
    EXPECT_EQ(device.memory.read<uint32_t>(copy), 0x12000000u + 'h' + 'e' * 256 + 'l' * 65536);

    constexpr uint32_t end = DataMemory::size;
    EXPECT_EQ(device.call(505, end - 2, uint32_t(0), uint16_t(3)), statusOutOfRange);
    EXPECT_EQ(device.memory.read<uint16_t>(end - 2), 0);
    EXPECT_EQ(device.call(505, copy, uint32_t(9), uint16_t(3)), statusOutOfRange);
    EXPECT_EQ(device.call(260, copy, uint16_t(8)), statusOutOfRange);
    EXPECT_EQ(device.call(511, text, uint32_t(10)), statusOutOfRange);
    EXPECT_EQ(device.memory.string(text), "hell");
}

TEST_F(Constants, SwitchJumpsAcrossEveryBorder) {
    startWith({0x20, 0, 3, 0, 1, 0, 8, 0, 5, 0, 0x14, 0, 0, 0x80, 0xF0, 0xFF, 9, 0, 9, 0});
    struct {
        uint16_t key;
        uint32_t target;
    } cases[] = {{1, 0x1FFF8}, {5, 0x20004}, {0x8000, 0x2FFE0}, {0, 0x20010}, {3, 0x20010}, {9, 0x20010}};
    for (auto& [key, target] : cases) {
        device.machine.registers.pc = 0x1FFF0;
        EXPECT_EQ(device.call(506, key, uint32_t(0)), statusDone);
        EXPECT_EQ(device.machine.registers.pc, target) << key;
    }
    device.machine.registers.pc = 5;
    EXPECT_EQ(device.call(506, uint16_t(1), uint32_t(12)), statusOutOfRange); // claims 65520 entries
    EXPECT_EQ(device.machine.registers.pc, 5u);
}

}
