#pragma once
// An Ethernet of its own for a test: a virtual cable between this computer's adapter "left", 10.0.0.2, and "right",
// which is for a simulated device.

#include "simulator/device/device_threads.h"
#include "simulator/host/raw_transport.h"
#include "system/process.h"
#include "testing/devices/test_device.h"
#include "testing/network/own_network.h"

#include <linux/ethtool.h>
#include <linux/sockios.h>
#include <unistd.h>

inline bool makeCable() {
    if (!enterOwnNetwork()) return false;
    for (std::vector<std::string> command : {
             std::vector<std::string>{"link", "add", "left", "type", "veth", "peer", "name", "right"},
             {"address", "add", "10.0.0.2/24", "dev", "left"},
             {"link", "set", "left", "addrgenmode", "none"}, // no IPv6: nothing travels but what the test sends
             {"link", "set", "right", "addrgenmode", "none"},
             {"link", "set", "left", "up"},
             {"link", "set", "right", "up"},
         }) {
        command.insert(command.begin(), {"/usr/bin/env", "ip"});
        if (process::run(command).exitCode) return false;
    }
    return true;
}

// From now on packets travel whole, as between two computers, and the device's end joins segments that come in a row.
inline void joinSegments() {
    const network::UdpSocket socket({network::anyAddress, 0});
    auto set = [&](const char* adapter, uint32_t feature, uint32_t value) {
        ethtool_value setting{feature, value};
        ifreq request{};
        std::strcpy(request.ifr_name, adapter);
        request.ifr_data = reinterpret_cast<char*>(&setting);
        EXPECT_EQ(ioctl(socket.descriptor(), SIOCETHTOOL, &request), 0) << adapter << " " << feature;
    };
    for (uint32_t leftToTheAdapter : {ETHTOOL_STXCSUM, ETHTOOL_STSO, ETHTOOL_SGSO})
        set("left", leftToTheAdapter, 0);
    set("right", ETHTOOL_SGRO, 1);
}

// Threads and programs that the test starts see only its cable.
inline void withCable(const std::function<void()>& test) { withOwnNetwork(test, makeCable); }

// The next frame from the other end; empty when none comes.
inline std::vector<uint8_t> nextFrame(RawTransport& wire) {
    std::vector<uint8_t> frame(2000);
    network::Address from;
    std::optional<size_t> size;
    for (int i = 0; i < 100 && !size; ++i) {
        wire.wait(20);
        size = wire.receive(frame, from);
    }
    frame.resize(size.value_or(0));
    return frame;
}

// A simulated device at the cable's end, running as in the program.
class CableDevice : private TestHost, public Device {
public:
    explicit CableDevice(const std::vector<uint8_t>& image) : Device(static_cast<DeviceHost&>(*this)) {
        std::ranges::copy(image, files.at("flash").begin() + Storage::applicationStart);
        threads_ = std::make_unique<DeviceThreads>(*this);
    }

private:
    Transport& transport() override { return transport_; }

    RawTransport transport_{*this, "right"};
    std::unique_ptr<DeviceThreads> threads_;
};
