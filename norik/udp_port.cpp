#include "norik/udp_port.h"

#include "system/bytes.h"

#include <algorithm>
#include <array>
#include <list>

// All of 127.0.0.0/8 is this computer, which answers as 127.0.0.1.
static bool isSameHost(uint32_t a, uint32_t b) {
    constexpr auto isLoopback = [](uint32_t ip) { return ip >> 24 == network::loopbackAddress >> 24; };
    return a == b || (isLoopback(a) && isLoopback(b));
}

UdpPort::UdpPort(uint32_t ip, network::Address to, DatagramHandler arrived, Answers answers)
    : socket_({ip, 0}), to_(to) {
    watch_.start(socket_.descriptor(), [this, answers, arrived = std::move(arrived)] {
        std::array<uint8_t, protocol::longestMessage> buffer;
        network::Address from;
        const auto size = socket_.receive(buffer, from);
        if (size && (answers == Answers::fromAll || isSameHost(from.ip, to_.ip)))
            arrived(textOf(std::span(buffer).first(*size)));
    });
}

void UdpPort::send(std::string_view request, const network::MacAddress&) { socket_.send(bytesOf(request), to_); }

std::vector<UdpWay> udpWays() {
    using network::loopbackAddress;
    std::vector<UdpWay> ways{
        {{.name = "lo", .description = {}, .ip = loopbackAddress, .netmask = 0xFF000000}, loopbackAddress}};
    for (const network::Adapter& adapter : network::adapters())
        if (adapter.up && adapter.broadcast) ways.push_back({adapter, adapter.broadcast});
    return ways;
}

DeviceTransport udpTransport(uint16_t port) {
    return {"UDP", [port] {
                std::vector<DeviceAdapter> adapters;
                for (const UdpWay& way : udpWays())
                    adapters.push_back(adapterWith<UdpPort>(way.adapter.ip, network::Address{way.to, port}));
                return adapters;
            }};
}

namespace {

// The system sends to 255.255.255.255 through one adapter at most; this port does it through all.
class BroadcastPort : public DevicePort {
public:
    BroadcastPort(network::Address to, const DatagramHandler& arrived) {
        std::vector<UdpWay> ways = udpWays();
        // This computer hears what it broadcasts, and is not to hear it once more.
        for (const UdpWay& way : std::span(ways).subspan(ways.size() > 1))
            ports_.emplace_back(way.adapter.ip, to, arrived);
    }
    void send(std::string_view request, const network::MacAddress& device) override {
        for (UdpPort& port : ports_)
            port.send(request, device);
    }

private:
    std::list<UdpPort> ports_;
};

std::unique_ptr<DevicePort> openServerPort(std::string_view ip, DatagramHandler arrived, LossHandler) {
    auto server = network::parseIp(ip);
    if (!server) throw errors::SystemError(errors::invalidAddress, ip);
    network::Address to{*server, protocol::serverPort};
    if (to.ip == network::broadcastAddress) return std::make_unique<BroadcastPort>(to, arrived);
    const bool namesAll = std::ranges::any_of(network::adapters(), [&](auto& one) { return one.broadcast == to.ip; });
    return std::make_unique<UdpPort>(network::anyAddress, to, std::move(arrived),
                                     namesAll ? UdpPort::Answers::fromAll : UdpPort::Answers::fromReceiver);
}

}

DeviceLine serverLine() {
    return {.name = "UDP",
            .isPlace = [](std::string_view text) { return network::parseIp(text).has_value(); },
            .open = openServerPort,
            .needsMac = false};
}
