#include "system/host.h"
#include "testing/devices/test_device.h"

#include <gtest/gtest.h>

namespace {

TEST(SmallServices, ClockCountsDaysSinceTheYear2000) {
    struct FixedHost : Host {
        int64_t time() override { return 0; }
        std::tm localTime(int64_t) override {
            std::tm time{};
            time.tm_sec = 7, time.tm_min = 30, time.tm_hour = 2;
            time.tm_mday = 1, time.tm_mon = 2, time.tm_year = 100;
            return time;
        }
    } host;
    HostOverride fixed(host);
    TestDevice device;
    uint32_t days = device.valueVariable(uint16_t(0)), minutes = device.valueVariable(uint16_t(0));
    uint32_t seconds = device.valueVariable(uint8_t(0));
    EXPECT_EQ(device.call(175, days, minutes, seconds), statusDone);
    EXPECT_EQ(device.memory.read<uint16_t>(days), 60); // 2000 was a leap year
    EXPECT_EQ(device.memory.read<uint16_t>(minutes), 150);
    EXPECT_EQ(device.memory.read<uint8_t>(seconds), 7);
}

TEST(SmallServices, KeyLabelsBeyondTheKeypadChangeNothing) {
    TestDevice device;
    device.call(696, uint8_t(15), device.stringVariable("Enter"));
    device.call(696, uint8_t(16), device.stringVariable("lost"));
    auto labels = device.panel.keypadLabels();
    EXPECT_EQ(labels[14], "14");
    EXPECT_EQ(labels[15], "Enter");
}

TEST(SmallServices, EveryCardOperationFailsAndLeavesItsStatus) {
    TestDevice device;
    EXPECT_EQ(device.result<uint8_t>(699), 1);
    EXPECT_EQ(device.result<uint8_t>(707, device.stringVariable("a.txt")), 3);
    EXPECT_EQ(device.result<uint8_t>(697), 3);
    EXPECT_EQ(device.text(708, uint8_t(10)), "");
    EXPECT_EQ(device.result<uint8_t>(697), 4);
}

TEST(SmallServices, SerialNumberIsCutToItsVariable) {
    TestDevice device;
    uint32_t place = device.stringVariable("", 4);
    device.call(255, place);
    EXPECT_EQ(device.memory.string(place), "0123");
}

}
