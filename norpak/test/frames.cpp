#include "common/device/test/own_network.h"
#include "common/protocol/messages.h"
#include "interfaces/norpak.h"
#include "norpak/frame.h"
#include "platform/bytes.h"
#include "platform/events.h"
#include "platform/message_loop.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <linux/if_packet.h>
#include <net/ethernet.h>
#include <net/if.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr network::MacAddress adapterMac{0x02, 0x11, 0x22, 0x33, 0x44, 0x55}, deviceMac{0, 1, 2, 3, 4, 5};
constexpr uint32_t adapterIp = 0x0A090801;

TEST(Frame, IsRightToTheByte) {
    auto frame = buildFrame({adapterMac, {adapterIp, 50000}, deviceMac}, "_[0.1.2.3.4.5]X");
    EXPECT_EQ(protocol::hexText(frame), "000102030405"
                                        "021122334455"
                                        "0800"
                                        "4500002b00000000801128b90a090801ffffffff"
                                        "c350ffff001742c6"
                                        "5f5b302e312e322e332e342e355d58");
}

// The far end of the cable.
class Wire {
public:
    explicit Wire(const char* adapter) {
        sockaddr_ll address{};
        address.sll_family = AF_PACKET;
        address.sll_protocol = htons(ETH_P_IP);
        address.sll_ifindex = int(if_nametoindex(adapter));
        bound_ = bind(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
    }
    ~Wire() { close(socket_); }
    bool isBound() const { return bound_; }
    std::vector<uint8_t> receive() {
        pollfd waiting{socket_, POLLIN, 0};
        if (poll(&waiting, 1, 2000) <= 0) return {};
        std::vector<uint8_t> frame(2048);
        frame.resize(size_t(std::max<ssize_t>(0, recv(socket_, frame.data(), frame.size(), 0))));
        return frame;
    }

private:
    int socket_ = socket(AF_PACKET, SOCK_RAW | SOCK_CLOEXEC, htons(ETH_P_IP));
    bool bound_;
};

TEST(WinPCapDevice, SendsFramesAndHearsReplies) {
    if (!enterOwnNetwork()) GTEST_SKIP() << "may not make a network of its own";
    Wire wire("far");
    ASSERT_TRUE(wire.isBound());

    auto connection = com::create<IKvConnection>(u"norik.winpcapdevice");
    auto commands = connection.as<IKvCmdTarget>();
    std::vector<std::string> events;
    com::Subscription connected(
        connection.get(), _IKvConnectionEvents::iid,
        [&](DISPID, const com::Arguments& arguments) { events.push_back(bstrUtf8(arguments.text(1))); });
    com::Subscription answered(
        connection.get(), _IKvCmdTargetEvents::iid,
        [&](DISPID, const com::Arguments& arguments) { events.push_back(bstrUtf8(arguments.text(2))); });
    com::check(connection->put_Address(Bstr("0.1.2.3.4.5")));
    com::check(connection->Connect());
    com::check(commands->Command(Bstr("B"), 0));

    std::vector<uint8_t> frame = wire.receive();
    ASSERT_GT(frame.size(), 42u);
    auto port = uint16_t(frame[34] << 8 | frame[35]);
    EXPECT_EQ(frame, buildFrame({adapterMac, {adapterIp, port}, deviceMac}, "_[0.1.2.3.4.5]B|00000001"));

    network::UdpSocket device({adapterIp, 0});
    device.send(bytesOf("[000.001.002.003.004.005]A|00000001"), {adapterIp, port});
    for (int i = 0; i < 1000 && events.size() < 2; ++i)
        if (!loop::MessageLoop::current().dispatchWaiting()) usleep(1000);
    EXPECT_EQ(events, (std::vector<std::string>{"WinPcap connection established", "A"}));
}

}
