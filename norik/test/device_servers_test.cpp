#include "norik/test/listener.h"
#include "testing/devices/scripted_devices.h"
#include "testing/network/cable.h"

namespace {

TEST(DeviceServer, IsBuzzedRebootedAndLoadedByAddressAndByBroadcast) {
    withCable([] {
        ScriptedDevices servers(protocol::serverPort, {{.mac = {1}, .ip = "127.0.0.11", .password = "pw"},
                                                       {.mac = {2}, .ip = "192.168.7.7", .password = "pw"},
                                                       {.mac = {3}, .ip = "127.0.0.13"}});
        std::mt19937 random;
        const std::string firmware = randomBytes(random, 300 * 128);
        size_t index = 0;
        for (auto [progId, address] :
             {std::pair{u"fxd.udpdevice", "127.0.0.11"}, {u"fxd.udpbcastdevice", "2.0.0.0.0.0"}}) {
            Listener server(progId);
            EXPECT_EQ(server.connect(address), "0 UDP connection established");
            EXPECT_EQ(server.command("B"), "A");
            EXPECT_EQ(server.connect(text::format("@%s", address)), "5 Access denied");
            EXPECT_EQ(server.connect(text::format("pw@%s", address)), "0 Login successful");
            server.as<IKvSendImmediate>()->SendImmediate(bytesOf("E").data(), 1);
            EXPECT_EQ(server.connect(text::format("pw@%s", address)), "0 Login successful");
            EXPECT_EQ(server.load(firmware, KLOAD_NEXT_BLOCK_REPLIES), firmwareDone);
            runUntil([&] { return servers[index].commands.size() >= 7; });
            EXPECT_THAT(servers[index].commands, ElementsAre("B", "E", "QF", "N", "E", "E", "E"));
            EXPECT_TRUE(servers[index++].upload == firmware);
        }
        EXPECT_THAT(servers[2].commands, IsEmpty());
    });
}

TEST(DeviceServer, IsSentNoAddressAndMayAnswerWithAny) {
    withOwnNetwork([] {
        network::UdpSocket socket({network::anyAddress, protocol::serverPort});
        Listener server(u"fxd.udpdevice");
        for (const char* wrong : {"0.1.2.3.4.5", "10.0.0", "pw@", "example"})
            EXPECT_EQ(server.connect(wrong), "refused 80070057") << wrong;
        EXPECT_THAT(server.connect(""), testing::StartsWith("31 "));
        server.connect("127.0.0.1");
        server.as<IKvCmdTarget>()->Command(Bstr("B"), 0);
        std::array<uint8_t, 100> request;
        network::Address from;
        ASSERT_TRUE(socket.wait(5000));
        EXPECT_EQ(textOf(std::span(request).first(*socket.receive(request, from))), "_B|00000001");
        socket.send(bytesOf("[009.008.007.006.005.004]B|00000001"), from);
        EXPECT_EQ(server.next(), "B");
    });
}

TEST(DeviceServer, IsNotAnsweredForByAnotherHost) {
    withCable([] {
        network::UdpSocket socket({network::loopbackAddress, protocol::serverPort}), other({0x0A000002, 0});
        Listener server(u"fxd.udpdevice");
        server.connect("127.0.0.1");
        server.as<IKvCmdTarget>()->Command(Bstr("B"), 0);
        std::array<uint8_t, 100> request;
        network::Address from;
        ASSERT_TRUE(socket.wait(5000));
        socket.receive(request, from);
        other.send(bytesOf("[009.008.007.006.005.004]Cforged|00000001"), from);
        runFor(50ms);
        socket.send(bytesOf("[009.008.007.006.005.004]B|00000001"), from);
        EXPECT_EQ(server.next(), "B");
    });
}

// Neither network has a default route.
void changeIp() {
    ScriptedDevices servers(protocol::serverPort, {{.mac = {1}}, {.mac = {2}, .ip = "192.168.7.7", .password = "pw"}});
    Listener everybody(u"fxd.udpdevice");
    EXPECT_EQ(everybody.connect("255.255.255.255"), "0 UDP connection established");
    EXPECT_EQ(everybody.command("A2.0.0.0.0.0//10.0.0.9"), "D");
    EXPECT_EQ(everybody.command("A2.0.0.0.0.0/pw/10.0.0.9"), "A");
    EXPECT_EQ(servers[1].ip, "10.0.0.9");
    EXPECT_EQ(servers[1].commands.size(), 2u);
}
TEST(DeviceServer, GetsANewAddressByBroadcast) { withCable(changeIp); }
TEST(DeviceServer, GetsANewAddressOnAComputerWithoutNetwork) { withOwnNetwork(changeIp); }

}
