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

// After so many silences in a row a device is no longer written to directly, until it has answered so many broadcasts:
// a bad line, too, may have swallowed the requests.
static constexpr int mostSilences = 3, answersUntilNextTry = 16;

PortSocket::PortSocket(uint32_t ip, Handler arrived) : socket_({ip, 0}) {
    watch_.start(socket_.descriptor(), [this, arrived = std::move(arrived)] {
        std::array<uint8_t, protocol::longestMessage> buffer;
        network::Address from;
        const auto size = socket_.receive(buffer, from);
        if (size) arrived(textOf(std::span(buffer).first(*size)), from.ip);
    });
}

void PortSocket::send(std::string_view request, network::Address to) { socket_.send(bytesOf(request), to); }

UdpPort::UdpPort(uint32_t ip, network::Address to, DatagramHandler arrived, Answers answers)
    : socket_(ip,
              [=, arrived = std::move(arrived)](std::string_view datagram, uint32_t sender) {
                  if (answers == Answers::fromAll || isSameHost(sender, to.ip)) arrived(datagram);
              }),
      to_(to) {}

void UdpPort::send(std::string_view request, const network::MacAddress&) { socket_.send(request, to_); }

// The computer may get another address, except on the way to itself. 255.255.255.255 goes through the adapter that has
// the socket's.
static uint32_t localIp(const UdpWay& way) {
    const bool isFixed = way.to == network::loopbackAddress || way.to == network::broadcastAddress;
    return isFixed ? way.adapter.ip : network::anyAddress;
}

FindingPort::FindingPort(const UdpWay& way, uint16_t port, std::shared_ptr<Device> device, DatagramHandler arrived)
    : way_(way), port_(port), device_(std::move(device)),
      socket_(localIp(way), [this, arrived = std::move(arrived)](std::string_view datagram, uint32_t sender) {
          hear(datagram, sender);
          arrived(datagram);
      }) {}

void FindingPort::send(std::string_view request, const network::MacAddress& device) {
    constexpr size_t mostWaiting = 8; // more than are on their way at once
    mac_ = device;
    const bool isRepeated = std::ranges::find(unanswered_, request) != unanswered_.end();
    if (isRepeated && wasDirect_ && ++device_->silences >= mostSilences)
        device_->silences = mostSilences + answersUntilNextTry;
    if (!isRepeated) unanswered_.emplace_back(request);
    if (unanswered_.size() > mostWaiting) unanswered_.pop_front();

    const std::string_view command = request.substr(request.find(']') + 1);
    const bool isTrusted = device_->hasIp && !isRepeated && device_->silences < mostSilences;
    wasDirect_ = device_->ip && (isTrusted || command.starts_with('K'));
    mayRestart_ = command.starts_with('E') || command.starts_with('T'); // the end of a session, and of an upload
    socket_.send(request, {wasDirect_ ? device_->ip : way_.to, port_});
}

void FindingPort::hear(std::string_view datagram, uint32_t sender) {
    const auto reply = protocol::parseReply(datagram);
    if (!reply || reply->address != mac_) return;
    unanswered_.clear();
    if (wasDirect_)
        device_->silences = 0;
    else if (device_->silences >= mostSilences)
        --device_->silences;
    const bool isInside = !((sender ^ way_.adapter.ip) & way_.adapter.netmask);
    if (isInside) device_->ip = sender;
    device_->hasIp = isInside && !mayRestart_;
}

std::vector<UdpWay> udpWays() {
    using network::loopbackAddress;
    std::vector<UdpWay> ways{
        {{.name = "lo", .description = {}, .ip = loopbackAddress, .netmask = 0xFF000000}, loopbackAddress}};
    for (const network::Adapter& adapter : network::adapters())
        if (adapter.up && adapter.broadcast) ways.push_back({adapter, adapter.broadcast});
    return ways;
}

DeviceTransport udpTransport(uint16_t port) {
    return {.name = "UDP",
            .adapters =
                [port] {
                    std::vector<DeviceAdapter> adapters;
                    for (const UdpWay& way : udpWays())
                        adapters.push_back(
                            adapterWith<FindingPort>(way, port, std::make_shared<FindingPort::Device>()));
                    return adapters;
                },
            .needsAnswer = true};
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
