#pragma once
// An Ethernet frame with an IPv4 packet with a UDP datagram, as no socket would send it: to a device by its hardware
// address alone, whatever IP address it has.

#include "platform/network.h"

#include <string_view>
#include <vector>

struct FrameRoute {
    network::MacAddress adapter;
    network::Address sender; // where the reply is to go
    network::MacAddress device;
};
std::vector<uint8_t> buildFrame(const FrameRoute& route, std::string_view payload);
