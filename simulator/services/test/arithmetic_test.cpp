#include "common/pcode/machine.h"
#include "testing/devices/test_device.h"

#include <bit>
#include <cmath>
#include <gtest/gtest.h>
#include <limits>

namespace {

using pcode::flagC, pcode::flagO, pcode::flagZ;

struct Arithmetic : testing::Test {
    TestDevice device;
    uint8_t status = 0;

    // Keeps the call's status; the result was 77 before.
    template <class Result, class... Operands> Result calculate(uint32_t number, Operands... operands) {
        uint32_t place = device.valueVariable(Result(77));
        status = device.call(number, device.valueVariable(operands)..., place);
        return device.memory.read<Result>(place);
    }
};

TEST_F(Arithmetic, IntegersWrapAndDivideTowardZero) {
    constexpr uint32_t lowest = 0x80000000;
    auto minus = [](uint32_t value) { return 0 - value; };
    struct {
        uint32_t number, a, b, result;
    } cases[] = {{256, 0xFFFFFFFF, 2, 1},        {262, 1, 2, minus(1)},           {261, 0x10001, 0x10001, 0x20001},
                 {263, minus(7), 2, 0x7FFFFFFC}, {264, minus(7), 2, minus(3)},    {265, minus(7), 4, 1},
                 {266, minus(7), 4, minus(3)},   {264, lowest, minus(1), lowest}, {266, lowest, minus(1), 0},
                 {268, 0xF0F0, 0xFF00, 0xF000},  {269, 0xF0F0, 0xFF00, 0xFFF0},   {270, 0xF0F0, 0xFF00, 0x0FF0}};
    for (auto& test : cases) {
        EXPECT_EQ(calculate<uint32_t>(test.number, test.a, test.b), test.result) << test.number;
        EXPECT_EQ(status, statusDone) << test.number;
    }
    EXPECT_EQ(calculate<uint32_t>(267, uint32_t(5)), minus(5));
    EXPECT_EQ(calculate<uint32_t>(271, uint32_t(5)), 0xFFFFFFFA);
}

TEST_F(Arithmetic, DivisionByZeroStopsAndLeavesTheResult) {
    for (uint32_t number = 263; number <= 266; ++number) {
        EXPECT_EQ(calculate<uint32_t>(number, uint32_t(5), uint32_t(0)), 77u);
        EXPECT_EQ(status, statusDivisionByZero);
    }
}

TEST_F(Arithmetic, ComparisonsSetTheFlagsOfTheMachine) {
    auto flags = [&](uint32_t number, auto a, auto b) {
        device.machine.registers.flags = 0xFF;
        status = device.call(number, device.valueVariable(a), device.valueVariable(b));
        return device.machine.registers.flags;
    };
    EXPECT_EQ(flags(272, 200, 100), 0);
    EXPECT_EQ(flags(272, 100, 200), flagC | flagO);
    EXPECT_EQ(flags(272, 5, 5), flagZ);
    EXPECT_EQ(flags(272, -1, 1), flagO);
    EXPECT_EQ(flags(272, 1, -1), flagC);
    EXPECT_EQ(flags(282, -1.5f, 1.f), flagC | flagO);
    EXPECT_EQ(flags(282, 2.f, 1.f), 0);
    EXPECT_EQ(flags(282, 0.f, -0.f), flagZ);
    EXPECT_EQ(status, statusDone);

    constexpr float infinity = std::numeric_limits<float>::infinity();
    for (auto [a, b, expected] : {std::tuple(infinity, 1.f, 0),
                                  {1.f, infinity, flagC | flagO},
                                  {infinity, infinity, flagZ},
                                  {NAN, -infinity, flagC | flagO},
                                  {-infinity, NAN, 0},
                                  {NAN, NAN, flagC | flagO}}) {
        EXPECT_EQ(flags(282, a, b), expected) << a << " " << b;
    }
    flags(282, infinity, 1.f);
    EXPECT_EQ(status, statusFloatError);
}

TEST_F(Arithmetic, FloatsAreRoundedToTheNearest) {
    EXPECT_EQ(calculate<float>(273, 0.1f, 0.2f), 0.1f + 0.2f);
    EXPECT_EQ(calculate<float>(275, 1.f, 3.f), -2.f);
    EXPECT_EQ(calculate<float>(274, 1.5f, 3.f), 4.5f);
    EXPECT_EQ(calculate<float>(276, 1.f, 3.f), 1.f / 3.f);
    EXPECT_EQ(calculate<float>(281, 1.5f), -1.5f);
    EXPECT_EQ(status, statusDone);
}

TEST_F(Arithmetic, InvalidFloatsStopAndSpread) {
    constexpr float infinity = std::numeric_limits<float>::infinity(), largest = std::numeric_limits<float>::max();
    const float noNumber = std::bit_cast<float>(0xFFFFFFFF);
    struct {
        uint32_t number;
        float a, b;
        uint32_t result;
    } cases[] = {{276, 0, 0, 0xFFFFFFFF},
                 {276, 1, 0, 0x7F800000},
                 {276, -1, 0, 0xFF800000},
                 {274, largest, 2, 0x7F800000},
                 {274, noNumber, 100, 0xFFFFFFFF},
                 {273, 1, infinity, 0x7F800000},
                 {275, infinity, infinity, 0xFFFFFFFF}};
    for (auto& test : cases) {
        EXPECT_EQ(calculate<uint32_t>(test.number, test.a, test.b), test.result) << test.number << " " << test.a;
        EXPECT_EQ(status, statusFloatError);
    }
    EXPECT_EQ(calculate<uint32_t>(281, noNumber), 0xFFFFFFFFu);
    EXPECT_EQ(calculate<uint32_t>(279, infinity), 0x80000000u);
    EXPECT_EQ(status, statusFloatError);
}

TEST_F(Arithmetic, FloatsAndIntegersConvert) {
    struct {
        float value;
        uint32_t whole;
    } cases[] = {{2.7f, 2},           {-2.7f, uint32_t(-2)},  {3e9f, 3'000'000'000}, {5e9f, 0x80000000},
                 {-3e9f, 0x80000000}, {-0x1p31f, 0x80000000}, {NAN, 0x80000000},     {70000.5f, 70000}};
    for (auto& test : cases) {
        EXPECT_EQ(calculate<uint32_t>(279, test.value), test.whole) << test.value;
        EXPECT_EQ(calculate<uint16_t>(280, test.value), uint16_t(test.whole)) << test.value;
    }
    EXPECT_EQ(calculate<float>(277, -3), -3.f);
    EXPECT_EQ(calculate<float>(278, -3), 4294967296.f);
    device.machine.registers.b = uint32_t(-3);
    EXPECT_EQ(device.result<float>(577), 4294967296.f);
    EXPECT_EQ(device.result<float>(578), -3.f);
}

TEST_F(Arithmetic, IntegersBecomeText) {
    struct {
        uint32_t number, value;
        const char* text;
    } cases[] = {{283, 0xFFFFFFFF, "4294967295"}, {284, 0x80000000, "-2147483648"},
                 {284, 0xFFFFFFFF, "-1"},         {285, 0, "&h0"},
                 {285, 0xABCDEF, "&hABCDEF"},     {286, 5, "&b101"}};
    for (auto& test : cases)
        EXPECT_EQ(device.text(test.number, device.valueVariable(test.value)), test.text);
}

TEST_F(Arithmetic, TextBecomesAnInteger) {
    struct {
        const char* text;
        uint32_t value;
    } cases[] = {{"  -  12x", uint32_t(-12)},
                 {"&h1F", 31},
                 {"-&H1f", uint32_t(-31)},
                 {"&b1012", 5},
                 {"&h7", 7},
                 {"&b1", 1},
                 {"&h", 0},
                 {"&x12", 0},
                 {"&", 0},
                 {"   ", 0},
                 {"", 0},
                 {"4294967297", 1},
                 {"12:5", 12},
                 {"+5", 0}};
    for (auto& test : cases)
        EXPECT_EQ(device.result<uint32_t>(294, device.stringVariable(test.text)), test.value) << test.text;
}

TEST_F(Arithmetic, AddressesBeyondTheMemoryStop) {
    uint32_t inside = device.valueVariable(uint32_t(1));
    EXPECT_EQ(device.call(256, inside, inside, uint32_t(0x104FE)), statusOutOfRange);
    EXPECT_EQ(device.call(256, uint32_t(-1), inside, inside), statusOutOfRange);
}

}
