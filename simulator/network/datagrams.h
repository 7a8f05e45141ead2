#pragma once
// UDP and raw frames: between the network and the sockets' buffers, and between hosts and the monitor.

#include "simulator/network/links.h"
#include "simulator/network/socket_table.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

class BufferMemory;
class Device;

class Datagrams {
public:
    using Source = SocketTable::Source;

    Datagrams(Device& device, Links& links, SocketTable& table);

    // The mutex is free: the monitor may wait for the machine.
    void receiveUdp(Source from, const packets::IpHeader& ip, std::span<const uint8_t> datagram);
    void receiveRaw(Source from, uint16_t type, std::span<const uint8_t> payload);
    void sendFromMonitor(std::string_view data, const Route& route, network::Address to);

    void serve(Socket& socket); // sends what is committed

private:
    void answerCommand(const Source& from, std::span<const uint8_t> command);
    void deliver(uint8_t protocol, const Source& from, uint16_t port, std::span<const uint8_t> data);
    Socket* socketFor(uint8_t protocol, const Source& from, uint16_t port);
    bool store(Socket& socket, const Source& from, std::span<const uint8_t> data);
    void SendUdpDatagram(Socket& socket, const DatagramHeader& header);
    void SendRawFrame(Socket& socket, const DatagramHeader& header);
    Route routeOf(const Socket& socket, const DatagramHeader& header) const;
    uint16_t portOf(const Socket& socket, const DatagramHeader& header) const;
    void sendUdp(const Route& route, uint32_t from, uint32_t to, packets::UdpHeader header, size_t size);

    Device& device_;
    BufferMemory& buffers_;
    Links& links_;
    SocketTable& table_;
};
