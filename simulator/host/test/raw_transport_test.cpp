// Two devices on the ends of a virtual cable, in a network of their own.

#include "common/protocol/simulator.h"
#include "simulator/host/computer.h"
#include "simulator/host/raw_transport.h"
#include "testing/devices/test_device.h"
#include "testing/files/temporary_folder.h"
#include "testing/network/cable.h"

namespace {

void ip(const std::string& arguments) {
    EXPECT_EQ(process::run(text::split("/usr/bin/env ip " + arguments, ' ')).exitCode, 0);
}

void exchangeFrames() {
    TestHost host;
    RawTransport left(host, "left"), right(host, "right");
    ASSERT_TRUE(left.open() && right.open());
    EXPECT_EQ(left.obstacle(), "");
    EXPECT_TRUE(left.isUp());
    EXPECT_NE(left.macAddress(), right.macAddress());

    std::vector<uint8_t> frame(60, 0xFF);
    frame[12] = 0x88, frame[13] = 0xB5; // an EtherType for experiments
    ASSERT_TRUE(left.send(frame, {}));
    EXPECT_EQ(nextFrame(right), frame);
    std::vector<uint8_t> buffer(2000);
    network::Address from;
    EXPECT_FALSE(left.receive(buffer, from)); // the own frames don't come back

    constexpr int burst = 100;
    for (int i = 0; i < burst; ++i)
        left.send(frame, {});
    for (int i = 0; i < burst; ++i)
        ASSERT_EQ(nextFrame(right), frame) << i;

    ip("link delete left");
    for (int i = 0; i < 10; ++i)
        right.receive(buffer, from);
    EXPECT_FALSE(right.isUp());
    EXPECT_FALSE(right.send(frame, {}));
    RawTransport missing(host, "right");
    missing.open();
    size_t logged = host.messages.size();
    missing.open();
    EXPECT_EQ(host.messages.size(), logged); // a failure is logged once
}

// A device on any other adapter would be out of this computer's reach.
TEST(RawTransport, LeavesACableThatIsGoneToNobody) {
    withCable([] {
        TestHost host;
        RawTransport cable(host, simulator::deviceEnd);
        EXPECT_EQ(cable.obstacle(), "Failed to open WinPcap device 'kavor1' (the cable is gone)");
        EXPECT_FALSE(cable.open());
        EXPECT_EQ(RawTransport(host, "any other").obstacle(), "");

        ip("link add kavor0 type veth peer name kavor1");
        ip("link set kavor1 up");
        EXPECT_TRUE(cable.open());
        ip("link delete kavor0");
        std::vector<uint8_t> buffer(2000);
        network::Address from;
        for (int attempt = 0; attempt < 100 && cable.open(); ++attempt)
            cable.receive(buffer, from);
        EXPECT_FALSE(cable.open());
        EXPECT_EQ(host.restarts.size(), 1u);
    });
}

// While the device restarts, another user's simulator that waits for the port must not get it.
TEST(Computer, KeepsItsPortFromOnePowerCycleToTheNext) {
    const TemporaryFolder home;
    setenv("HOME", (home / "").c_str(), 1);
    settings::useFolder(home / "settings");
    withCable([] {
        ip("link add kavor0 type veth peer name kavor1");
        int kept = -1;
        for (const std::string adapter : {"", "", "kavor1", "kavor1", "right", "kavor1", ""}) {
            Computer computer;
            computer.settings.set("UseWinPcap", !adapter.empty());
            computer.settings.set("WinPcapDevice", adapter);
            computer.chooseTransport(kept);
            kept = computer.keepSocket();
            const std::string port = kept < 0 ? "none" : network::ipText(network::UdpSocket(dup(kept)).local().ip);
            EXPECT_EQ(port, adapter.empty() ? "0.0.0.0" : adapter == "kavor1" ? "127.0.0.1" : "none");
        }
        close(kept);
    });
}

TEST(RawTransport, CarriesFramesAndSurvivesItsAdapter) { withCable(exchangeFrames); }

}
