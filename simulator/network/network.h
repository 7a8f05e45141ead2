#pragma once
// The device's own TCP/IP stack: sockets over Ethernet, PPP on a serial port, and PPPoE.
//
// It works in the main loop and never waits. Frames are handled as they come, each pass sends what the sockets' buffers
// hold, and ticks repeat what nobody has answered. System calls change a socket's settings, and ask by message for a
// connection or its end.

#include "simulator/device/events.h"
#include "simulator/network/datagrams.h"
#include "simulator/network/links.h"
#include "simulator/network/socket_table.h"
#include "simulator/network/tcp.h"

#include <cstdint>
#include <span>

class Device;

class Network {
public:
    explicit Network(Device& device);

    SocketTable table;
    Links links;

private:
    using Source = SocketTable::Source;

    void ProcessEthernetFrame(std::span<const uint8_t> frame);
    void ProcessPppInput();
    void processArp(const Source& from, std::span<const uint8_t> bytes);
    uint32_t ownIp(uint8_t interface) const;
    void processIp(Source from, std::span<const uint8_t> packet);
    void processIcmp(const Source& from, std::span<const uint8_t> message);

    void HandleSocketCommand(MessageKind kind, Socket& socket);
    void connect(Socket& socket);
    void sendArpRequest(const Socket& socket);
    void OnNextHopResolved(Socket& socket);

    void IdleScan();
    void RetransmissionScan();
    void serveSockets();
    void discardBrokenConnections();

    Device& device_;
    Datagrams datagrams_;
    Tcp tcp_;
};
