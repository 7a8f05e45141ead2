#pragma once

#include "norik/udp_port.h"
#include "simulator/host/udp_transport.h"
#include "testing/devices/restarting_device.h"

// The simulated device on a UDP port of its own.
class SimulatedDevice {
public:
    DeviceAdapter adapter() const {
        using network::loopbackAddress;
        return adapterWith<UdpPort>(loopbackAddress, network::Address{loopbackAddress, udp_.port()});
    }
    uint32_t mailbox() const { return device_.mailbox(); }

private:
    TestHost log_;
    UdpTransport udp_{log_, 0};
    RestartingDevice device_{udp_};
};
