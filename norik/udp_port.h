#pragma once
// Devices, simulators and device servers that can be reached by UDP.

#include "common/device/port.h"
#include "common/protocol/messages.h"
#include "system/message_loop.h"

#include <deque>

// A socket of a port's own, for its requests and the replies.
class PortSocket {
public:
    using Handler = std::function<void(std::string_view datagram, uint32_t sender)>; // may destroy the socket
    PortSocket(uint32_t ip, Handler arrived);                                        // throws a SystemError
    void send(std::string_view request, network::Address to);

private:
    network::UdpSocket socket_;
    loop::SocketWatch watch_;
};

// Requests go to one address: a device's own, or a broadcast address with the device behind it.
class UdpPort : public DevicePort {
public:
    enum class Answers { fromAll, fromReceiver };
    UdpPort(uint32_t ip, network::Address to, DatagramHandler arrived,
            Answers answers = Answers::fromAll); // throws a SystemError
    void send(std::string_view request, const network::MacAddress& device) override;

private:
    PortSocket socket_;
    network::Address to_;
};

// Where everybody behind one adapter is asked.
struct UdpWay {
    network::Adapter adapter;
    uint32_t to;
};
std::vector<UdpWay> udpWays(); // this computer, and the networks of all its adapters

// Everybody in a network hears a broadcast. So the device behind it is written to directly once it has answered from
// within the network. Only what it leaves unanswered is broadcast again, for it may have another address by now, and
// what follows a restart, for it may have none; but never the key that is to protect it.
class FindingPort : public DevicePort {
public:
    // Shared by all ports that look for one device on one way.
    struct Device {
        uint32_t ip = 0;    // 0: not heard yet
        bool hasIp = false; // as far as known: a restart takes it away until the application sets it again
        int silences = 0;   // in a row, of this address: perhaps another one has it too
    };
    FindingPort(const UdpWay& way, uint16_t port, std::shared_ptr<Device> device, DatagramHandler arrived);
    void send(std::string_view request, const network::MacAddress& device) override;

private:
    void hear(std::string_view datagram, uint32_t sender);

    UdpWay way_;
    uint16_t port_;
    std::shared_ptr<Device> device_;
    network::MacAddress mac_{};
    std::deque<std::string> unanswered_; // since the device was heard
    bool wasDirect_ = false;             // the last request
    bool mayRestart_ = false;            // the device, after the last request
    PortSocket socket_;
};

DeviceTransport udpTransport(uint16_t port = protocol::devicePort); // any of these ways
DeviceLine serverLine();                                            // to a device server's IP address
