#pragma once
// How the application moves data through its sockets, and the events that tell it when to.
//
// A family that serves sockets itself, as the web server does in HTTP mode, takes the place of the event rules that are
// there when it joins, and calls them for all other sockets.

#include "simulator/device/events.h"
#include "simulator/network/socket.h"
#include "simulator/ports/buffers.h"

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

class Device;
class Network;

class SocketData {
public:
    explicit SocketData(Device& device);

    // In HTTP mode the web server reads and writes; then only the code of a page may write, into the page.
    std::string SocketRead(Socket& socket, size_t most);
    std::string SocketPeek(Socket& socket, size_t most);
    void SocketWrite(Socket& socket, std::string_view text);
    void SocketSend(Socket& socket);
    // UDP and raw sockets read one datagram after the other. False: there is none.
    bool SocketNextDatagram(Socket& socket);

    // The datagram that a data event has brought: its sender, and what has not been read of it.
    struct Datagram {
        DatagramHeader header;
        uint16_t left = 0;
    };
    Datagram& inHand(const Socket& socket) { return datagrams_[socket.number]; }
    // Does the handler for it run, for this socket?
    bool handlesDatagram(const Socket& socket) const;

private:
    void addCommands();
    void addTransfer();
    void addBufferAccess();
    template <class Handler> void add(uint32_t number, Handler handler);
    template <class Read> void addReader(uint32_t number, Read read);

    struct Notice;
    static const std::array<Notice, 3> notices;
    void addHooks();
    void addNotice(const Notice& notice);
    void addDatagramEvent();
    void addOverflowEvent();
    void addStateEvent();
    void addRoomEvent();
    uint32_t held(const Socket& socket, const Notice& notice) const;
    void raiseEvents();
    Socket& select(const Event& event);
    Socket& current();
    BufferHandle buffer(SocketBuffer kind) const; // of the current socket
    void dropDatagram(const Socket& socket);
    bool maySend(const Socket& socket) const;
    size_t readable(const Socket& socket, size_t most);

    Device& device_;
    BufferMemory& buffers_;
    Network& network_;
    std::array<Datagram, socketCount> datagrams_;
    std::array<std::array<uint32_t, 6>, socketCount> heldAtBegin_{}; // in each buffer when the handler for it began
    size_t lastAwaited_ = socketCount - 1; // the last socket whose handler others have waited for
    uint8_t lastState_ = 0; // of the socket whose state the application is told of, when its handler began
};
