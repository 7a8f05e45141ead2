#include "common/pcode/machine.h"
#include "testing/devices/test_device.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>

namespace {

struct Text : testing::Test {
    TestDevice device;

    uint32_t string(std::string_view text) { return device.stringVariable(text); }
    std::string floatText(float value, uint8_t mode, uint8_t digits) {
        return device.text(287, device.valueVariable(value), mode, digits);
    }
};

TEST_F(Text, PartsCountFromOneAndEndWithTheString) {
    auto left = [&](uint8_t count) { return device.text(520, string("device"), count); };
    auto right = [&](uint8_t count) { return device.text(521, string("device"), count); };
    auto middle = [&](uint8_t start, uint8_t count) { return device.text(522, string("device"), start, count); };
    EXPECT_EQ(left(3) + "," + left(9) + "," + left(0), "dev,device,");
    EXPECT_EQ(right(3) + "," + right(9) + "," + right(0), "ice,device,");
    EXPECT_EQ(middle(2, 3) + "," + middle(0, 2) + "," + middle(6, 9) + "," + middle(7, 1), "evi,de,e,");
    EXPECT_EQ(device.result<uint8_t>(524, string("device")), 6);
}

TEST_F(Text, FindCountsMatchesFromItsStart) {
    struct {
        uint8_t start;
        std::string_view text, pattern;
        uint8_t occurrence, position;
    } cases[] = {{1, "banana", "ana", 1, 2}, {0, "banana", "ana", 0, 2}, {1, "banana", "ana", 2, 4},
                 {3, "banana", "ana", 1, 4}, {5, "banana", "ana", 1, 0}, {1, "banana", "ana", 3, 0},
                 {1, "an", "ana", 1, 0},     {1, "", "a", 1, 0},         {1, "a", "", 1, 0}};
    for (auto& test : cases)
        EXPECT_EQ(device.result<uint8_t>(525, test.start, string(test.text), string(test.pattern), test.occurrence),
                  test.position)
            << test.text << " " << test.pattern << " " << int(test.start) << " " << int(test.occurrence);
}

TEST_F(Text, ComparisonSetsResultAndFlags) {
    struct {
        std::string_view a, b;
        uint8_t result, flags;
    } cases[] = {{"a", "ab", 255, pcode::flagC}, {"ab", "ab", 0, pcode::flagZ}, {"b", "ab", 1, 0}, {"\xE4", "z", 1, 0}};
    for (auto& test : cases) {
        EXPECT_EQ(device.result<uint8_t>(523, string(test.a), string(test.b)), test.result) << test.a;
        EXPECT_EQ(device.machine.registers.flags, test.flags) << test.a;
    }
}

TEST_F(Text, ChangesKeepToTheCapacity) {
    uint32_t text = device.stringVariable("", 5);
    auto after = [&](uint32_t number, auto... arguments) {
        device.call(number, arguments...);
        return device.memory.string(text);
    };
    EXPECT_EQ(after(512, text, string("abc")), "abc");
    EXPECT_EQ(after(513, text, text), "abcab");
    EXPECT_EQ(after(24, uint8_t(4), string("xyz"), text), "xyzx");
    EXPECT_EQ(after(24, uint8_t(4), string(""), text), "");

    auto overwrite = [&](uint8_t position, std::string_view source) {
        uint8_t length = device.result<uint8_t>(549, text, position, string(source));
        return device.memory.string(text) + std::to_string(length);
    };
    device.memory.setString(text, "abc");
    EXPECT_EQ(overwrite(2, "X"), "aXc3");
    EXPECT_EQ(overwrite(0, "Y"), "YXc3");
    EXPECT_EQ(overwrite(9, "-"), "YXc-4");
    EXPECT_EQ(overwrite(3, "12345"), "YX1235");
}

TEST_F(Text, CharactersAndBytes) {
    EXPECT_EQ(device.result<uint8_t>(526, string("\xFFx")), 255);
    EXPECT_EQ(device.result<uint8_t>(526, string("")), 0);
    EXPECT_EQ(device.text(527, uint8_t('A')), "A");
    EXPECT_EQ(device.result<uint16_t>(22, string("\xFF\xFF\x01")), 511);

    uint32_t bytes = device.valueVariable(uint32_t(0x11223344));
    EXPECT_EQ(device.call(586, bytes, string("ab"), uint8_t(3)), statusDone);
    EXPECT_EQ(device.memory.read<uint32_t>(bytes), 0x11006261);
    uint32_t text = device.stringVariable("", 2);
    device.call(587, text, bytes, uint8_t(4));
    EXPECT_EQ(device.memory.string(text), "ab");

    uint32_t end = DataMemory::size - 2;
    EXPECT_EQ(device.call(586, end, string("xyz"), uint8_t(3)), statusOutOfRange);
    EXPECT_EQ(device.memory.read<uint16_t>(end), 0);
}

TEST_F(Text, ReadsAndWritesWords) {
    for (auto [text, value] : {std::pair("&hFF", 255),
                               {"-12", 65524},
                               {" 12x", 12},
                               {"&x1", 0},
                               {"&h7", 7},
                               {"&H", 0},
                               {"- &b101", 65531},
                               {"65537", 1},
                               {"", 0}})
        EXPECT_EQ(device.result<uint16_t>(514, string(text)), value) << text;
    struct {
        uint32_t number;
        uint16_t value;
        std::string_view text;
    } cases[] = {{516, 65535, "65535"}, {517, 65535, "-1"},    {517, 32768, "-32768"},
                 {518, 0, "&h0"},       {518, 0xABC, "&hABC"}, {519, 5, "&b101"}};
    for (auto& test : cases)
        EXPECT_EQ(device.text(test.number, test.value), test.text);
}

TEST_F(Text, ShiftsCountModulo32AndRegisterBIsStored) {
    uint32_t value = device.valueVariable(uint32_t(0x80000001));
    EXPECT_EQ(device.result<uint32_t>(584, value, uint8_t(33)), 0x40000000);
    EXPECT_EQ(device.result<uint32_t>(585, value, uint8_t(4)), 0x10);
    device.machine.registers.b = 0xFFFFFFFE;
    EXPECT_EQ(device.result<uint32_t>(257), 0xFFFFFFFE);
}

TEST_F(Text, FloatsAreWrittenExactlyAndRoundedHalfUp) {
    enum : uint8_t { shorter, exponent, plain };
    struct {
        float value;
        uint8_t mode, digits;
        std::string_view text;
    } cases[] = {{0, exponent, 6, "0"},
                 {1.5f, shorter, 6, "1.5"},
                 {-1.5f, exponent, 6, "-1.5e+000"},
                 {1e-10f, shorter, 6, "1e-010"},
                 {1e-10f, plain, 1, "0.0000000001"},
                 {100000, shorter, 6, "100000"},
                 {1000000, shorter, 6, "1e+006"},
                 {2.5f, plain, 1, "3"},
                 {0.125f, plain, 2, "0.13"},
                 {99.96f, plain, 3, "100"},
                 {12345, plain, 2, "12000"},
                 {12345, exponent, 0, "1e+004"},
                 {0.1f, shorter, 200, "0.100000001490116119384765625"},
                 {std::numeric_limits<float>::max(), plain, 160, "340282346638528859811704183484516925440"}};
    for (auto& test : cases)
        EXPECT_EQ(floatText(test.value, test.mode, test.digits), test.text);
    EXPECT_EQ(device.text(296, device.valueVariable(0.5f)), "0.5");

    constexpr float smallest = std::numeric_limits<float>::denorm_min();
    EXPECT_EQ(floatText(smallest, exponent, 160).size(), 106 + 5);
}

TEST_F(Text, FloatsThatAreNoNumbersStop) {
    constexpr float infinity = std::numeric_limits<float>::infinity();
    uint32_t text = device.stringVariable("", 10);
    for (auto [value, expected] : {std::pair(infinity, "#INF"), {-infinity, "#-INF"}, {std::nanf(""), "#NaN"}}) {
        EXPECT_EQ(device.call(287, device.valueVariable(value), uint8_t(0), uint8_t(6), text), statusFloatError);
        EXPECT_EQ(device.memory.string(text), expected);
    }
    EXPECT_EQ(device.result<uint8_t>(289, device.valueVariable(-infinity)), 1);
    EXPECT_EQ(device.result<uint8_t>(289, device.valueVariable(1.f)), 0);
}

TEST_F(Text, ReadsTheNearestFloat) {
    constexpr float infinity = std::numeric_limits<float>::infinity();
    std::string tiny = "0." + std::string(60, '0') + "1e+10", large = "1" + std::string(60, '0') + "e-60";
    struct {
        std::string_view text;
        float value;
    } cases[] = {{"1.5", 1.5f},
                 {"  - 007.25x9", -7.25f},
                 {"+1e3", 1000},
                 {"1E-2", 0.01f},
                 {".5", 0.5f},
                 {"1e39", infinity},
                 {"-1e39", -infinity},
                 {"1e-60", 0},
                 {tiny, 0},
                 {large, 1},
                 {"16777217", 16777216},
                 {"16777219", 16777220},
                 {"0.1", 0.1f},
                 {"1e", 1},
                 {"", 0},
                 {"abc", 0},
                 {"1e99999999999", infinity},
                 {"0e99999", 0},
                 {"3.4028235e38", 3.4028235e38f}};
    for (auto& test : cases)
        EXPECT_EQ(device.result<float>(288, string(test.text)), test.value) << test.text;
}

}
