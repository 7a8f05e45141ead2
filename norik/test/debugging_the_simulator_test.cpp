// A client's whole work with the simulated device, over a good network and over a bad one.

#include "common/device/device_object.h"
#include "system/host.h"
#include "testing/devices/bad_way.h"
#include "testing/devices/counting_image.h"
#include "testing/devices/device_client.h"
#include "testing/devices/fast_clock.h"
#include "testing/devices/simulated_device.h"

#include <numeric>

namespace {

// Counts the blocks of uploads.
class CountingWay : public BadWay {
public:
    CountingWay(int* blocks, BadNetwork* network, const DeviceAdapter& adapter, DatagramHandler arrived)
        : BadWay(network, adapter, std::move(arrived)), blocks_(*blocks) {}
    void send(std::string_view request, const network::MacAddress& device) override {
        if (request.find("]D") != request.npos) ++blocks_;
        BadWay::send(request, device);
    }

private:
    int& blocks_;
};

class DebuggingTheSimulator : public testing::TestWithParam<bool> {};

TEST_P(DebuggingTheSimulator, DoesEverythingOnce) {
    FastClock clock;
    HostOverride fast(clock);
    SimulatedDevice simulator;
    BadNetwork network{.every = GetParam() ? 9u : 0};
    int blocks = 0;
    network::UdpSocket silence({network::loopbackAddress, 0}); // behind another adapter
    DeviceAdapter wrongWay = adapterWith<UdpPort>(network::loopbackAddress, silence.local());
    std::vector<DeviceAdapter> ways{adapterWith<CountingWay>(&blocks, &network, wrongWay),
                                    adapterWith<CountingWay>(&blocks, &network, simulator.adapter())};
    auto client = com::make<Client>(com::make<CNorikDevice>(DeviceTransport{"UDP", [&] { return ways; }}));
    IKvDebuggee* debuggee = client->debuggee.get();

    // A password, an application, and a new build of it.
    const std::string address = "0.1.2.3.4.5", password = "secret@" + address;
    EXPECT_EQ(client->connect(address), "UDP connection established");
    std::string setPassword = "K" + protocol::hexText(protocol::passwordDigest("secret"));
    EXPECT_EQ(client->outcome(client->commands->Command(Bstr(setPassword), 0)), "A");
    client->loader->put_CacheUnit(256);
    EXPECT_EQ(client->load(counting("build-1").build()), "Target is password-protected");
    EXPECT_EQ(client->connect("wrong@" + address), "Access denied");
    int sentBlocks[2] = {};
    for (int build : {0, 1}) {
        EXPECT_EQ(client->connect(password), "Login successful");
        blocks = 0;
        EXPECT_EQ(client->load(counting(build ? "build-2" : "build-1").build()),
                  "Application file successfully loaded into the target.");
        sentBlocks[build] = blocks;
    }
    EXPECT_LT(sentBlocks[1], sentBlocks[0]); // only what has changed
    EXPECT_EQ(client->connect(password), "Login successful");

    // Each step moves the program once.
    EXPECT_EQ(client->stateAfter(debuggee->BeginDebug()).m_Mode, KPCM_MODE_STOPPED_IDLE);
    ULONG breakpoints[] = {line(3), line(30)};
    EXPECT_EQ(debuggee->SetCodeBreakpoints(breakpoints, 2), S_OK);
    EXPECT_EQ(client->pcAfter(debuggee->Run()), line(3));
    EXPECT_EQ(client->valueAt(counter), 3u);
    for (uint32_t i = 3; i < 8; ++i) {
        EXPECT_EQ(client->pcAfter(debuggee->StepOver(line(i), lineSize)), line(i + 1));
        EXPECT_EQ(client->valueAt(counter), i + 1);
    }
    EXPECT_EQ(client->pcAfter(debuggee->StepInstruction()), line(8) + 1);
    EXPECT_EQ(client->pcAfter(debuggee->StepInstruction()), line(9));
    EXPECT_EQ(client->pcAfter(debuggee->RunTo(line(20))), line(20));
    EXPECT_EQ(client->stateAfter(debuggee->SetRegisterValue(0, 1000)).m_Registers[0], 1000u);
    EXPECT_EQ(client->pcAfter(debuggee->Run()), line(30));
    EXPECT_EQ(client->valueAt(counter), 1010u);
    EXPECT_EQ(client->pcAfter(debuggee->RunTo(line(lines))), line(lines));
    EXPECT_EQ(client->outcome(debuggee->Run()), "Operation comlpeted successfully");
    EXPECT_EQ(client->pcAfter(debuggee->Break()), line(lines));

    // Memory and properties.
    std::vector<uint8_t> bytes(40);
    std::iota(bytes.begin(), bytes.end(), uint8_t(1));
    EXPECT_EQ(client->outcome(debuggee->WriteMemory(0x200, 40, bytes.data())), "Operation completed successfully");
    EXPECT_EQ(client->bytesAfter(debuggee->ReadMemory(0x200, 40, 0)), bytes);
    constexpr int getVolume = 703, setVolume = 704, getSerialNumber = 255;
    EXPECT_EQ(client->outcome(debuggee->WriteProperty(setVolume, simulator.mailbox(), 1, bytes.data() + 6)),
              "Operation completed successfully");
    EXPECT_EQ(client->bytesAfter(debuggee->ReadProperty(getVolume, simulator.mailbox(), 1, 0)),
              std::vector<uint8_t>{7});
    auto text = client->bytesAfter(debuggee->ReadStringProperty(getSerialNumber, simulator.mailbox(), 0));
    EXPECT_EQ(textOf(text).substr(2), "0123456789ABCDEF0123456789ABCDEF");

    // A device with a password would refuse to restart again when its first reply is lost.
    EXPECT_EQ(client->outcome(client->commands->Command(Bstr("K"), 0)), "A");
    EXPECT_EQ(client->stateAfter(debuggee->Restart()).m_Mode, KPCM_MODE_STOPPED_IDLE);
    EXPECT_EQ(debuggee->EndDebug(), S_OK);
    EXPECT_EQ(client->load(counting("build-2").build()), "Application file is already loaded into the target.");
    EXPECT_EQ(client->outcome(client->connection->Disconnect()), "Connection closed");
    client->leave();
}

INSTANTIATE_TEST_SUITE_P(Networks, DebuggingTheSimulator, testing::Bool(),
                         [](auto& info) { return info.param ? "Bad" : "Good"; });

}
