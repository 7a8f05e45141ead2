#pragma once
// The sockets of the device, and which of them a packet is for. The device's mutex guards them.

#include "simulator/network/endings.h"
#include "simulator/network/socket.h"

#include <array>
#include <cstdint>

class BufferMemory;
class Device;

class SocketTable {
public:
    explicit SocketTable(Device& device);

    Sockets sockets;
    Endings endings;
    uint8_t acceptIncoming = 1;
    bool isInUse(uint8_t interface) const;
    // Do its buffers hold datagrams with their headers? A socket whose data goes on to a serial port or a TCP socket is
    // one side of a bridge, and what it receives and sends is plain data.
    bool hasDatagramHeaders(const Socket& socket) const;
    // Does its data go on to a TCP connection? Then only the peer of that one takes it out of the buffer.
    bool feedsConnection(const Socket& socket) const;
    void clearReceived(const Socket& socket);

    // Where a packet comes from. Raw frames have their EtherType as port.
    struct Source {
        uint8_t interface = interfaceNet;
        bool broadcast = false;
        network::MacAddress mac{};
        uint32_t ip = 0;
        uint16_t port = 0;
    };
    // The socket that is in use for this peer, or that the peer may take over. Of TCP, only a SYN takes over.
    Socket* findConnection(uint8_t protocol, const Source& from, uint16_t port, bool isSyn = false);
    // An idle one that accepts the peer, in HTTP mode if the port is one of its HTTP ports.
    struct Listener {
        Socket* socket = nullptr;
        bool busy = false;     // only web sockets would accept it, and they are in use
        bool freeSoon = false; // the connection of one ends or has ended
    };
    Listener findListener(uint8_t protocol, const Source& from, uint16_t port);

    uint16_t automaticPort() { return uint16_t(10000 + nextPort_++); } // 10000 to 10255, over and over

    void reportState(Socket& socket, uint8_t code);
    void close(Socket& socket, uint8_t code);
    void repeatReports(); // of states that could not be told yet

private:
    const Socket* redirection(const Socket& socket) const; // null: none, or a serial port

    Device& device_;
    BufferMemory& buffers_;
    uint8_t nextPort_ = 0;
};
