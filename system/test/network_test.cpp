#include "system/errors.h"
#include "system/network.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>

TEST(Network, TheLoopbackAdapterIsListed) {
    const auto adapters = network::adapters();
    const auto loopback =
        std::find_if(adapters.begin(), adapters.end(), [](const auto& each) { return each.loopback; });
    ASSERT_NE(loopback, adapters.end());
    EXPECT_EQ(network::ipText(loopback->ip), "127.0.0.1");
}

TEST(Network, DatagramsArriveWithTheirSender) {
    network::UdpSocket device({network::anyAddress, 0}), host({network::loopbackAddress, 0});
    const network::Address toDevice{network::loopbackAddress, device.local().port};
    uint8_t buffer[4];
    network::Address from;
    EXPECT_FALSE(device.wait(1));
    EXPECT_EQ(device.receive(buffer, from), std::nullopt);

    ASSERT_TRUE(host.send(std::vector<uint8_t>{1, 2, 3, 4, 5}, toDevice));
    EXPECT_TRUE(device.wait(1000));
    ASSERT_TRUE(host.send({}, toDevice));
    EXPECT_EQ(device.receive(buffer, from), 4u);
    EXPECT_EQ(from, host.local());
    EXPECT_THAT(buffer, testing::ElementsAre(1, 2, 3, 4));
    EXPECT_EQ(device.receive(buffer, from), 0u);

    EXPECT_THROW(network::UdpSocket({network::anyAddress, device.local().port}), errors::SystemError);
}
