// The raw device object at one end of a cable, and the simulator at the other.

#include "common/protocol/messages.h"
#include "norpak/frame.h"
#include "testing/devices/counting_image.h"
#include "testing/devices/device_client.h"
#include "testing/devices/restarting_device.h"
#include "testing/network/cable.h"

#include <fstream>

namespace {

void debug() {
    // The device has no address of this network, and the computer is strict about that.
    std::ofstream("/proc/sys/net/ipv4/conf/left/rp_filter") << 1;
    TestHost log;
    RawTransport wire(log, "right");
    ASSERT_TRUE(wire.open());
    auto client = com::make<Client>(com::create<IUnknown>(u"norik.winpcapdevice"));
    IKvDebuggee* debuggee = client->debuggee.get();
    const std::string address = "0.1.2.3.4.5", password = "secret@" + address;
    EXPECT_EQ(client->connect(address), "WinPcap connection established");

    HRESULT accepted = client->commands->Command(Bstr("B"), 0);
    std::vector<uint8_t> frame = nextFrame(wire);
    ASSERT_GT(frame.size(), 42u);
    network::Address sender{0x0A000002, uint16_t(frame[34] << 8 | frame[35])};
    network::MacAddress adapter = RawTransport(log, "left").macAddress();
    EXPECT_EQ(frame, buildFrame({adapter, sender, {0, 1, 2, 3, 4, 5}}, "_[0.1.2.3.4.5]B|00000001"));

    RestartingDevice simulator(wire);
    EXPECT_EQ(client->outcome(accepted), "A");
    std::string setPassword = "K" + protocol::hexText(protocol::passwordDigest("secret"));
    EXPECT_EQ(client->outcome(client->commands->Command(Bstr(setPassword), 0)), "A");
    EXPECT_EQ(client->connect(password), "Login successful");
    EXPECT_EQ(client->load(counting("build-1").build()), "Application file successfully loaded into the target.");
    EXPECT_EQ(client->connect(password), "Login successful");

    EXPECT_EQ(client->stateAfter(debuggee->BeginDebug()).m_Mode, KPCM_MODE_STOPPED_IDLE);
    ULONG breakpoint = line(3);
    EXPECT_EQ(debuggee->SetCodeBreakpoints(&breakpoint, 1), S_OK);
    EXPECT_EQ(client->pcAfter(debuggee->Run()), line(3));
    EXPECT_EQ(client->pcAfter(debuggee->StepOver(line(3), lineSize)), line(4));
    EXPECT_EQ(client->valueAt(counter), 4u);
    client->leave();
}

TEST(WinPCapDevice, DebugsTheSimulatorOverEthernet) { withCable(debug); }

}
