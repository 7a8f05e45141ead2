#include "norik/udp_port.h"

#include "common/protocol/messages.h"
#include "system/bytes.h"

#include <array>

UdpPort::UdpPort(uint32_t ip, network::Address to, DatagramHandler arrived) : socket_({ip, 0}), to_(to) {
    watch_.start(socket_.descriptor(), [this, arrived = std::move(arrived)] {
        std::array<uint8_t, 4095> buffer;
        network::Address from;
        if (auto size = socket_.receive(buffer, from)) arrived(textOf(std::span(buffer).first(*size)));
    });
}

void UdpPort::send(std::string_view request, const network::MacAddress&) { socket_.send(bytesOf(request), to_); }

DeviceTransport udpTransport() {
    return {"UDP", [] {
                using network::loopbackAddress;
                std::vector<DeviceAdapter> ways{
                    adapterWith<UdpPort>(loopbackAddress, network::Address{loopbackAddress, protocol::devicePort})};
                for (const network::Adapter& adapter : network::adapters())
                    if (adapter.up && adapter.broadcast)
                        ways.push_back(adapterWith<UdpPort>(adapter.ip,
                                                            network::Address{adapter.broadcast, protocol::devicePort}));
                return ways;
            }};
}
