#pragma once
// An Ethernet frame with an IPv4 packet with a UDP datagram, as no socket would send it: to a device by its hardware
// address alone, whatever IP address it has.

#include "system/network.h"

#include <span>
#include <string_view>
#include <vector>

struct FrameRoute {
    network::MacAddress adapter;
    network::Address sender; // where the reply is to go
    network::MacAddress device;
};
std::vector<uint8_t> buildFrame(const FrameRoute& route, std::string_view payload);

// What a UDP datagram in such a frame carries; empty when it is cut.
std::string_view payloadOf(std::span<const uint8_t> frame);
