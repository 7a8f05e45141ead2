#pragma once
// Devices, simulators and device servers that can be reached by UDP.

#include "common/device/port.h"
#include "common/protocol/messages.h"
#include "system/message_loop.h"

// Requests go to one address: a device's own, or a broadcast address with the device behind it. Replies come to a
// socket of this port's own.
class UdpPort : public DevicePort {
public:
    enum class Answers { fromAll, fromReceiver };
    UdpPort(uint32_t ip, network::Address to, DatagramHandler arrived,
            Answers answers = Answers::fromAll); // throws a SystemError
    void send(std::string_view request, const network::MacAddress& device) override;

private:
    network::UdpSocket socket_;
    network::Address to_;
    loop::SocketWatch watch_;
};

// Where everybody behind one adapter is asked.
struct UdpWay {
    network::Adapter adapter;
    uint32_t to;
};
std::vector<UdpWay> udpWays(); // this computer, and the networks of all its adapters

DeviceTransport udpTransport(uint16_t port = protocol::devicePort); // any of these ways
DeviceLine serverLine();                                            // to a device server's IP address
