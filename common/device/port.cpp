#include "common/device/port.h"

#include "platform/bytes.h"

#include <array>

ReplySocket::ReplySocket(uint32_t ip, DatagramHandler arrived) : socket_({ip, 0}) {
    watch_.start(socket_.descriptor(), [this, arrived = std::move(arrived)] {
        std::array<uint8_t, 4095> buffer;
        network::Address from;
        if (auto size = socket_.receive(buffer, from)) arrived(textOf(std::span(buffer).first(*size)));
    });
}

void ReplySocket::send(std::string_view datagram, network::Address to) { socket_.send(bytesOf(datagram), to); }
