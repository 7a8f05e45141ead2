#include "simulator/resources.h"
#include "simulator/test/test_device.h"

#include <gtest/gtest.h>

namespace {

class Resources : public testing::Test {
protected:
    TestDevice device;
    OpenResourceFile& file = device.part<OpenResourceFile>();

    void startWith(std::map<std::string, std::string> files, std::vector<uint8_t> constants = {}) {
        device.startWith(TestImage{.code = {pcode::RET}, .constants = std::move(constants), .files = std::move(files)});
    }
    std::string read(uint8_t most, uint8_t capacity = 255) {
        uint32_t variable = device.stringVariable("", capacity);
        device.call(57, most, variable);
        return device.memory.string(variable);
    }
    template <class Position>
    Position find(uint32_t number, uint32_t start, std::string_view pattern, uint16_t occurrence) {
        return device.result<Position>(number, start, device.stringVariable(pattern), occurrence);
    }
};

TEST_F(Resources, FileIsReadToItsEnd) {
    startWith({{"a.txt", "0123456789"}, {"b.txt", ""}});
    device.call(52, device.stringVariable("A.TXT"));
    EXPECT_EQ(device.result<uint32_t>(54), 10u);
    EXPECT_EQ(device.result<uint32_t>(61), file.file().address);
    EXPECT_EQ(read(3), "012");
    EXPECT_EQ(device.result<uint16_t>(55), 4);
    EXPECT_EQ(read(9, 2), "34");
    device.call(508, uint32_t(7));
    EXPECT_EQ(read(10), "6789");
    EXPECT_EQ(device.result<uint32_t>(507), 11u);
    EXPECT_EQ(read(10), "");

    device.call(508, uint32_t(0));
    EXPECT_EQ(device.result<uint32_t>(507), 1u);
    device.call(508, uint32_t(99));
    EXPECT_EQ(device.result<uint32_t>(507), 11u);

    for (auto name : {"b.txt", "c.txt", ""}) {
        file.open(name);
        device.call(508, uint32_t(5));
        EXPECT_EQ(device.result<uint32_t>(507), 0u) << name;
        EXPECT_EQ(read(10), "") << name;
    }
}

TEST_F(Resources, PatternIsFoundWhereverItLies) {
    std::string text(70000, '.');
    text.replace(253, 4, "abab"); // position 254
    text.replace(69000, 2, "ab");
    startWith({{"long.txt", text}});
    file.open("long.txt");
    struct {
        uint32_t start;
        std::string_view pattern;
        uint16_t occurrence;
        uint32_t position;
    } cases[] = {{1, "abab", 1, 254},    {0, "ab", 0, 254}, {1, "ab", 2, 256},      {255, "ab", 1, 256},
                 {1, "ab", 3, 69001},    {1, "ab", 4, 0},   {1, "", 1, 0},          {70001, ".", 1, 0},
                 {70000, ".", 1, 70000}, {1, "..", 2, 2},   {0xFFFFFFFF, ".", 1, 0}};
    for (auto& [start, pattern, occurrence, position] : cases) {
        EXPECT_EQ(find<uint32_t>(509, start, pattern, occurrence), position) << start << pattern << occurrence;
        EXPECT_EQ(find<uint16_t>(53, start, pattern, occurrence), std::min(position, 65535u));
    }
}

TEST_F(Resources, NamesMatchAsAWhole) {
    startWith({{"img\\logo.png", "logo"}, {"page", "page"}, {"page.html", "html"}, {"big", std::string(65536, 'x')}});
    auto lookup = [&](auto search, std::string_view name) {
        auto found = search(device.image, name);
        return found ? std::string(textOf(found->bytes)) : "none";
    };
    EXPECT_EQ(lookup(ResourceFileLookup, "PAGE"), "page");
    EXPECT_EQ(lookup(ResourceFileLookup, "page.html"), "html");
    EXPECT_EQ(lookup(ResourceFileLookup, "pag"), "none");
    EXPECT_EQ(lookup(ResourceFileLookup, "img/logo.png"), "none");
    EXPECT_EQ(lookup(ResourceFileFind, "img/logo.png"), "logo");
    EXPECT_EQ(lookup(ResourceFileFind, "img\\logo/png"), "logo");
    EXPECT_EQ(lookup(ResourceFileLookup, "big").size(), 65536u);
    EXPECT_EQ(lookup(ResourceFileFind, "big").size(), 65534u);
    auto page = ResourceFileLookup(device.image, "page");
    EXPECT_EQ(device.image.bytes()[page->address], 'p');
}

TEST_F(Resources, ConstantsAreCopiedOrNothingHappens) {
    startWith({}, {5, 5, 'h', 'e', 'l', 'l', 'o', 0x78, 0x56, 0x34, 0x12});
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

TEST_F(Resources, SwitchJumpsAcrossEveryBorder) {
    startWith({}, {0x20, 0, 3, 0, 1, 0, 8, 0, 5, 0, 0x14, 0, 0, 0x80, 0xF0, 0xFF, 9, 0, 9, 0});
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
