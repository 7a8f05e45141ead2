#include "testing/devices/test_device.h"

#include <gtest/gtest.h>

namespace {

TEST(Dates, DaysAndTheirDates) {
    TestDevice device;
    struct {
        uint16_t day;
        uint8_t year, month, date, weekday;
    } cases[] = {{0, 0, 1, 1, 6},       {58, 0, 2, 28, 1},    {59, 0, 2, 29, 2},     {60, 0, 3, 1, 3},
                 {365, 0, 12, 31, 7},   {366, 1, 1, 1, 1},    {9856, 26, 12, 26, 6}, {36524, 99, 12, 31, 4},
                 {36525, 100, 1, 1, 5}, {65535, 179, 6, 5, 7}};
    for (auto& test : cases) {
        EXPECT_EQ(device.result<uint8_t>(26, test.day), test.year) << test.day;
        EXPECT_EQ(device.result<uint8_t>(27, test.day), test.month) << test.day;
        EXPECT_EQ(device.result<uint8_t>(28, test.day), test.date) << test.day;
        EXPECT_EQ(device.result<uint8_t>(25, test.day), test.weekday) << test.day;
        uint16_t day = test.year < 100 ? test.day : 65535;
        EXPECT_EQ(device.result<uint16_t>(29, test.year, test.month, test.date), day);
    }
    struct {
        uint8_t year, month, date;
    } wrong[] = {{1, 2, 29}, {0, 2, 30}, {100, 1, 1}, {0, 0, 1}, {0, 13, 1}, {0, 1, 0}, {0, 4, 31}};
    for (auto& [year, month, date] : wrong)
        EXPECT_EQ(device.result<uint16_t>(29, year, month, date), 65535)
            << int(year) << "-" << int(month) << "-" << int(date);
}

TEST(Dates, MinutesOfTheDay) {
    TestDevice device;
    EXPECT_EQ(device.result<uint16_t>(32, uint8_t(23), uint8_t(59)), 1439);
    EXPECT_EQ(device.result<uint16_t>(32, uint8_t(24), uint8_t(0)), 65535);
    EXPECT_EQ(device.result<uint16_t>(32, uint8_t(0), uint8_t(60)), 65535);
    EXPECT_EQ(device.result<uint8_t>(30, uint16_t(1439)), 23);
    EXPECT_EQ(device.result<uint8_t>(31, uint16_t(1439)), 59);
    EXPECT_EQ(device.result<uint8_t>(30, uint16_t(1440)), 255);
    EXPECT_EQ(device.result<uint8_t>(31, uint16_t(1440)), 255);
}

}
