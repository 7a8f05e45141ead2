#pragma once
// Devices and simulators that can be reached by UDP.

#include "common/device/port.h"

// Requests go to one address: a device's own, or a broadcast address with the device behind it.
class UdpPort : public DevicePort {
public:
    UdpPort(uint32_t ip, network::Address to, DatagramHandler arrived) : socket_(ip, std::move(arrived)), to_(to) {}
    void send(std::string_view request, const network::MacAddress&) override { socket_.send(request, to_); }

private:
    ReplySocket socket_;
    network::Address to_;
};

// This computer, and the networks of all its adapters.
DeviceTransport udpTransport();
