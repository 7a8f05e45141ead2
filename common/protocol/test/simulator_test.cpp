#include "common/protocol/simulator.h"

#include <gtest/gtest.h>

namespace {

using network::Adapter, network::MacAddress;

TEST(Simulator, ItsDeviceKeepsItsAddress) {
    const MacAddress wired{0, 1, 2, 3, 4, 5}, own{0, 1, 2, 3, 4, 6}, passing{2, 77, 3, 9, 1, 8};
    const auto adapter = [](const char* name, const MacAddress& mac, const MacAddress& permanentMac) {
        Adapter adapter;
        adapter.name = name;
        adapter.mac = mac;
        adapter.permanentMac = permanentMac;
        return adapter;
    };
    const Adapter tunnel = adapter("tun0", {}, {}), cable = adapter(simulator::deviceEnd, passing, passing);
    const Adapter ethernet = adapter("eth0", wired, wired), wireless = adapter("wlan0", passing, own);
    EXPECT_EQ(simulator::deviceAddress({cable, tunnel, wireless, ethernet}), own);
    EXPECT_EQ(simulator::deviceAddress({cable, tunnel, ethernet, wireless}), wired);
    EXPECT_EQ(simulator::deviceAddress({cable, tunnel}), (MacAddress{0, 1, 2, 3, 4, 200}));
}

}
