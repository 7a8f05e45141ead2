#include "common/protocol/messages.h"
#include "interfaces/norik.h"
#include "norik/test/listener.h"
#include "norik/udp_port.h"
#include "simulator/network/network.h"
#include "system/bytes.h"
#include "system/events.h"
#include "system/message_loop.h"
#include "system/network.h"
#include "testing/devices/counting_image.h"
#include "testing/devices/device_client.h"
#include "testing/devices/restarting_device.h"
#include "testing/devices/scripted_devices.h"
#include "testing/network/cable.h"

#include <gtest/gtest.h>

namespace {

// A device that answers "A" to everything.
class Socket {
public:
    std::string answerNext() {
        if (!socket_.wait(100)) return "";
        std::array<uint8_t, 256> buffer;
        network::Address from;
        size_t size = socket_.receive(buffer, from).value_or(0);
        auto request = protocol::parseRequest(textOf(std::span(buffer).first(size)));
        socket_.send(bytesOf(protocol::formatReply({0, 1, 2, 3, 4, 5}, "A", request->tag)), from);
        return request->command;
    }

private:
    network::UdpSocket socket_{{network::anyAddress, protocol::devicePort}};
};

void findDevice() {
    Socket device;
    TestHost log;
    RawTransport wire(log, "right");
    ASSERT_TRUE(wire.open());
    auto connection = com::create<IKvConnection>(u"norik.udpdevice");
    std::string outcome;
    com::Subscription events(connection.get(), _IKvConnectionEvents::iid,
                             [&](DISPID, const com::Arguments& arguments) { outcome = bstrUtf8(arguments.text(1)); });
    com::check(connection->put_Address(Bstr("0.1.2.3.4.5")));
    com::check(connection->Connect());
    EXPECT_EQ(device.answerNext(), "X"); // from this computer
    EXPECT_EQ(device.answerNext(), "X"); // from its network
    EXPECT_FALSE(nextFrame(wire).empty());
    EXPECT_EQ(device.answerNext(), "");
    for (int i = 0; i < 1000 && outcome.empty(); ++i)
        if (!loop::MessageLoop::current().dispatchWaiting()) usleep(1000);
    EXPECT_EQ(outcome, "UDP connection established");

    com::check(connection.as<IKvCmdTarget>()->Command(Bstr("B"), 0));
    EXPECT_EQ(device.answerNext(), "B");
    EXPECT_EQ(device.answerNext(), "");
}

TEST(UdpDevice, AsksEverywhereButTalksOnOneWay) { withCable(findDevice); }

TEST(UdpDevice, WritesToASimulatorWithAnAddressOfItsOwn) {
    withCable([] {
        CableDevice simulator(counting("build-1").build());
        simulator.holdMainLoop([&] {
            Links& links = simulator.part<Network>().links;
            links.ip = 0x0A000009;
            links.netmask = 0xFFFFFF00;
        });
        Listener device(u"norik.udpdevice");
        EXPECT_EQ(device.connect(protocol::macText(simulator.macAddress)), "0 UDP connection established");
        for (const char* command : {"K00112233445566778899aabbccddeeff", "Y", "B"}) // the first is never broadcast
            EXPECT_TRUE(device.command(command).starts_with('A')) << command;
    });
}

TEST(UdpDevice, StaysConnectedWhenTheComputerGetsAnotherAddress) {
    withCable([] {
        const auto setAddress = [](const char* address) {
            for (std::vector<std::string> command :
                 {std::vector<std::string>{"flush", "dev", "left"}, {"add", address, "brd", "+", "dev", "left"}}) {
                command.insert(command.begin(), {"/usr/bin/env", "ip", "address"});
                EXPECT_EQ(process::run(command).exitCode, 0);
            }
        };
        CableDevice simulator(counting("build-1").build());
        Listener device(u"norik.udpdevice");
        setAddress("10.0.0.3/24");
        EXPECT_EQ(device.connect(protocol::macText(simulator.macAddress)), "0 UDP connection established");
        setAddress("10.0.0.4/24");
        EXPECT_TRUE(device.command("B").starts_with('A'));
    });
}

// What everybody in the network has heard by now, at the other end of the cable: the commands that were broadcast.
std::vector<std::string> takeBroadcasts(RawTransport& wire) {
    network::UdpSocket({0x0A000002, 0}).send(bytesOf("_end"), {0x0A0000FF, protocol::devicePort});
    std::vector<std::string> commands;
    for (std::vector<uint8_t> frame; commands.empty() || commands.back() != "end";) {
        frame = nextFrame(wire);
        if (frame.empty()) return {"nothing"};
        constexpr size_t headers = 14 + 20 + 8; // of Ethernet, IP and UDP
        if (frame.size() > headers && frame[headers] == '_')
            commands.push_back(protocol::parseRequest(textOf(frame).substr(headers))->command);
    }
    commands.pop_back();
    return commands;
}

TEST(UdpDevice, IsWrittenToDirectlyOnceItHasAnswered) {
    withCable([] {
        const network::MacAddress mac{0, 1, 2, 3, 4, 5};
        ScriptedDevices devices(protocol::devicePort, {{.mac = mac, .ip = "10.0.0.2"}});
        TestHost log;
        RawTransport wire(log, "right");
        ASSERT_TRUE(wire.open());
        const std::vector<UdpWay> ways = udpWays();
        const auto way = std::ranges::find(ways, "left", [](const UdpWay& each) { return each.adapter.name; });
        ASSERT_NE(way, ways.end());

        int answers = 0;
        const auto known = std::make_shared<FindingPort::Device>();
        const auto arrived = [&](std::string_view) { ++answers; };
        const auto ask = [&](FindingPort& port, std::string_view command) {
            const int before = answers;
            port.send("_[0.1.2.3.4.5]" + std::string(command), mac);
            return runUntil([&] { return answers > before; }, 500ms);
        };
        FindingPort probe(*way, protocol::devicePort, known, arrived), port(*way, protocol::devicePort, known, arrived);
        EXPECT_TRUE(ask(probe, "X"));
        EXPECT_TRUE(ask(port, "K5ebe2294ecd0e0f08eab7690d2a6ee69|00000001"));
        EXPECT_TRUE(ask(port, "B|00000002"));
        EXPECT_THAT(takeBroadcasts(wire), ElementsAre("X"));

        devices.change(0, [](ScriptedDevice& device) { device.isOn = false; });
        for (const char* command : {"K|00000003", "K|00000003", "B|00000004", "B|00000004"})
            EXPECT_FALSE(ask(port, command));
        EXPECT_THAT(takeBroadcasts(wire), ElementsAre("B"));

        // It falls silent again and again, as on a bad line. Afterwards it is written to directly once more.
        for (const char* command : {"B|00000005", "B|00000005", "B|00000006", "B|00000006"})
            EXPECT_FALSE(ask(port, command));
        devices.change(0, [](ScriptedDevice& device) { device.isOn = true; });
        for (int number = 10; number < 30; ++number)
            EXPECT_TRUE(ask(port, "B|000000" + std::to_string(number)));
        takeBroadcasts(wire);
        EXPECT_TRUE(ask(port, "B|00000030"));
        EXPECT_THAT(takeBroadcasts(wire), ElementsAre());
    });
}

// After a restart it has no address until its application sets one, which may never be.
TEST(UdpDevice, IsDebuggedWithoutDelayWhenARestartHasTakenItsAddress) {
    withCable([] {
        TestHost log;
        RawTransport wire(log, "right");
        RestartingDevice simulator(wire);
        const auto client = com::make<Client>(com::create<IUnknown>(u"norik.udpdevice"));
        IKvDebuggee& debuggee = *client->debuggee;
        const auto start = std::chrono::steady_clock::now();
        for (const char* build : {"build-1", "build-2"}) {
            simulator.setIp(0x0A000009);
            EXPECT_EQ(client->connect("0.1.2.3.4.5"), "UDP connection established");
            EXPECT_EQ(client->load(counting(build).build()), "Application file successfully loaded into the target.");
            client->outcome(debuggee.BeginDebug());
            for (int step = 0; step < 20; ++step) {
                KAVOR_PCODE_MACHINE_STATE state{};
                do {
                    client->outcome(debuggee.Synchronize());
                    debuggee.GetPCodeMachineState(&state);
                } while (state.m_Mode == KPCM_MODE_RUNNING);
                client->outcome(debuggee.StepInstruction());
            }
            debuggee.EndDebug();
        }
        // Each request that it has not heard costs half a second.
        EXPECT_LT(std::chrono::steady_clock::now() - start, 2s);
        client->leave();
    });
}

}
