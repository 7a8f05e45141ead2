#pragma once
// TCP: streams between the sockets' buffers and the network.
//
// The bytes that are read from a transmit buffer but not released are those in flight: send next is ahead of send
// unacknowledged by their count, and by one more for a SYN or FIN. What nobody acknowledges in time is read again, with
// everything behind it. Data that arrives too early is not kept: the peer sends it again.

#include "simulator/network/links.h"
#include "simulator/network/socket_table.h"
#include "simulator/ports/buffers.h"

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

class Device;

class Tcp {
public:
    using Source = SocketTable::Source;

    Tcp(Device& device, Links& links, SocketTable& table);

    void ProcessTcpSegment(Source from, const packets::IpHeader& ip, std::span<const uint8_t> bytes);

    void connect(Socket& socket);      // the next hop is known
    void sendForState(Socket& socket); // the SYN of a connection that begins, or what serve() sends
    void serve(Socket& socket);        // sends what is committed, and tells of new room
    void repeat(Socket& socket);       // nobody has answered in time
    void close(Socket& socket);        // behind all data
    void reset(Socket& socket, uint8_t code);
    void giveUp(Socket& socket);
    void halfSecond() { initialSequence_ += 64000; }
    void receiveWaiting(); // who has called while a connection was ending

    // False after a change of buffers that has lost bytes in flight.
    bool isWhole(const Socket& socket) const;

private:
    struct Segment {
        uint16_t to = 0;
        uint32_t sequence = 0, acknowledgement = 0;
        uint8_t flags = 0;
        uint16_t window = 0;
        uint16_t mss = 0;
        std::span<const uint8_t> data; // of several segments, if the adapter has joined them
        uint32_t length() const { return uint32_t(data.size()); }
        bool has(uint8_t flag) const { return flags & flag; }
    };

    void receiveSyn(Socket* peer, const Source& from, const Segment& segment);
    void waitForSocket(const Source& from, Segment segment);
    void accept(Socket& socket, const Source& from, const Segment& segment);
    void completeConnection(Socket& socket, const Segment& segment);
    void begin(Socket& socket, const Segment& segment);
    bool isConnected(Socket& socket, const Source& from, const Segment& segment);
    void processStream(Socket& socket, const Source& from, const Segment& segment);
    bool takeAcknowledgement(Socket& socket, const Segment& segment);
    bool takeData(Socket& socket, const Segment& segment);
    uint32_t store(Socket& socket, std::span<const uint8_t> data);
    uint32_t storeInband(Socket& socket, std::span<const uint8_t> data);
    void refuse(const Source& from, const Segment& segment);

    bool sendNextData(Socket& socket, bool acknowledge);
    void SendTcpSegment(Socket& socket, uint8_t flags, uint32_t size = 0); // with data from the buffer
    void sendPacket(const Route& route, uint32_t to, packets::TcpHeader header, size_t size);
    void combine(Socket& socket);
    bool hasMoreToCombine(const Socket& socket) const;

    BufferHandle of(const Socket& socket, SocketBuffer buffer) const { return buffers_.of(socket.number, buffer); }
    BufferHandle sending(const Socket& socket) const;
    uint32_t unsent(const Socket& socket) const;
    uint16_t ownMss(const Socket& socket) const;
    uint32_t room(const Socket& socket) const;
    uint16_t offerRoom(Socket& socket);
    bool hasMuchRoom(const Socket& socket) const;

    Device& device_;
    BufferMemory& buffers_;
    Links& links_;
    SocketTable& table_;
    uint32_t initialSequence_ = 0;
    std::vector<std::pair<Source, Segment>> waiting_; // the first to call first
};
