#include "common/protocol/simulator.h"

#include "common/protocol/messages.h"
#include "testing/network/other_users.h"
#include "testing/network/own_network.h"

#include <linux/if_ether.h>
#include <netinet/in.h>
#include <netpacket/packet.h>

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
    Adapter builtIn = wireless; // beside the Ethernet of a dock
    builtIn.builtIn = true;
    EXPECT_EQ(simulator::deviceAddress({ethernet, builtIn}), own);
    EXPECT_EQ(simulator::deviceAddress({cable, tunnel}), (MacAddress{0, 1, 2, 3, 4, 200}));
}

network::UdpSocket portOf(unsigned user, uint16_t port) {
    return madeBy(user, [port] { return network::UdpSocket({network::anyAddress, port}); });
}

int captureOf(unsigned user, const char* adapter) {
    const int descriptor = madeBy(user, [] { return socket(AF_PACKET, SOCK_RAW | SOCK_CLOEXEC, 0); });
    sockaddr_ll place{};
    place.sll_family = AF_PACKET;
    place.sll_protocol = htons(ETH_P_ALL);
    place.sll_ifindex = int(if_nametoindex(adapter));
    EXPECT_EQ(bind(descriptor, reinterpret_cast<const sockaddr*>(&place), sizeof place), 0);
    return descriptor;
}

bool isAnotherUsersFor(unsigned user) {
    actFor(user);
    const bool answer = simulator::isAnotherUsers();
    actFor(root);
    return answer;
}

void expectDeviceOf(unsigned user) {
    EXPECT_EQ(isAnotherUsersFor(anna), user == ben);
    EXPECT_EQ(isAnotherUsersFor(ben), user == anna);
    EXPECT_FALSE(isAnotherUsersFor(root));
}

TEST(Simulator, IsAnotherUsersWhoHasThePortOrElseTheCable) {
    if (!hasOtherUsers()) GTEST_SKIP() << "needs the right to be another user";
    withOwnNetwork([] {
        const network::UdpSocket elsewhere = portOf(anna, 0);
        const int otherAdapter = captureOf(anna, "eth0");
        expectDeviceOf(root); // there is none
        {
            const network::UdpSocket port = portOf(anna, protocol::devicePort);
            expectDeviceOf(anna);
        }
        ASSERT_EQ(process::run({"/usr/bin/env", "ip", "link", "add", simulator::deviceEnd, "type", "veth", "peer",
                                "name", simulator::hostEnd})
                      .exitCode,
                  0);
        expectDeviceOf(root);
        const int cable = captureOf(ben, simulator::deviceEnd);
        expectDeviceOf(ben);
        const network::UdpSocket port = portOf(anna, protocol::devicePort);
        expectDeviceOf(anna);
        close(otherAdapter);
        close(cable);
    });
}

}
