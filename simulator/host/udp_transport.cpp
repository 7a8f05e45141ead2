#include "simulator/host/udp_transport.h"

#include "common/protocol/simulator.h"

#include <cerrno>

void UdpTransport::takeOver(int socket) {
    socket_.emplace(socket);
    if (socket_->local().ip != local_.ip) socket_.reset();
}

bool UdpTransport::open() {
    if (socket_) return true;
    try {
        socket_.emplace(local_);
    } catch (const errors::SystemError& error) {
        if (isNewFailure(binding, error.code())) log_.log("Failed to bind UDP socket (error=%d)", error.code());
        return false;
    }
    return true;
}

network::MacAddress UdpTransport::macAddress() { return simulator::deviceAddress(); }

std::optional<size_t> UdpTransport::receive(std::span<uint8_t> buffer, network::Address& from) {
    auto size = socket_->receive(buffer, from);
    if (size || errno == EAGAIN || errno == EWOULDBLOCK) return size;
    const errors::Code reason = errors::last();
    if (isNewFailure(receiving, reason)) log_.log("Failed to receive UDP packet (error=%d)", reason);
    return std::nullopt;
}

bool UdpTransport::send(std::span<const uint8_t> packet, network::Address to) {
    if (socket_->send(packet, to)) return true;
    const errors::Code reason = errors::last();
    if (isNewFailure(sending, reason))
        log_.log("Failed to send UDP packet (ip=%s, port=%d, error=%d)", network::ipText(to.ip), to.port, reason);
    return false;
}
