#include "simulator/host/udp_transport.h"

#include "common/protocol/simulator.h"
#include "system/errors.h"

#include <cerrno>

bool UdpTransport::open() {
    if (socket_) return true;
    try {
        socket_.emplace(network::Address{network::anyAddress, port_});
    } catch (const errors::SystemError& error) {
        if (!failureLogged_) log_.log("Failed to bind UDP socket (error=%d)", error.code());
        failureLogged_ = true;
        return false;
    }
    failureLogged_ = false;
    return true;
}

network::MacAddress UdpTransport::macAddress() { return simulator::deviceAddress(); }

std::optional<size_t> UdpTransport::receive(std::span<uint8_t> buffer, network::Address& from) {
    auto size = socket_->receive(buffer, from);
    if (!size && errno != EAGAIN && errno != EWOULDBLOCK)
        log_.log("Failed to receive UDP packet (error=%d)", errors::last());
    return size;
}

bool UdpTransport::send(std::span<const uint8_t> packet, network::Address to) {
    if (socket_->send(packet, to)) return true;
    log_.log("Failed to send UDP packet (ip=%s, port=%d, error=%d)", network::ipText(to.ip), to.port, errors::last());
    return false;
}
