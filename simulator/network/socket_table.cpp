#include "simulator/network/socket_table.h"

#include "simulator/device/device.h"
#include "simulator/ports/buffers.h"

#include <algorithm>
#include <string_view>

namespace {

using Source = SocketTable::Source;

bool isFrom(const Socket& socket, const Source& from) {
    return socket.protocol == rawSocket ? socket.remoteMac == from.mac : socket.remoteIp == from.ip;
}

bool acceptsFrom(const Socket& socket, const Source& from) {
    bool isTarget = socket.protocol == rawSocket ? socket.macFilter == from.mac : socket.targetIp == from.ip;
    switch (socket.incomingMode) {
    case 1: return isTarget && socket.targetPort == from.port;
    case 2: return isTarget;
    case 3: return true;
    default: return false;
    }
}

bool maybeTakenOver(const Socket& socket, const Source& from) {
    if (!(socket.interfaces & interfaceBit(from.interface)) || !acceptsFrom(socket, from)) return false;
    bool isTcp = socket.protocol == tcpSocket;
    switch (socket.reconnectionMode) {
    case 0: return !isTcp && isFrom(socket, from);
    case 1: return !isTcp || (isFrom(socket, from) && socket.remotePort == from.port);
    case 2: return isFrom(socket, from);
    default: return true;
    }
}

// The peer has reset the connection, or can't be reached.
bool isBrokenOff(uint8_t code) {
    return code >= codeResetByPeer && code <= codeBadAcknowledgement && code != codeReset && code != codeTcpIdle;
}

// "80, 8080". What is neither a number nor between two of them ends the list.
bool hasPort(std::string_view list, uint16_t port) {
    uint32_t number = 0;
    bool inNumber = false;
    for (char c : std::string(list) + ',') {
        if (c >= '0' && c <= '9') {
            number = std::min(number * 10 + uint32_t(c - '0'), 65536u);
            inNumber = true;
        } else if (c != ',' && c != ' ') {
            return false;
        } else {
            if (inNumber && number == port) return true;
            number = 0;
            inNumber = false;
        }
    }
    return false;
}

}

SocketTable::SocketTable(Device& device) : endings(device), device_(device), buffers_(device.part<BufferMemory>()) {
    for (uint8_t i = 0; i < socketCount; ++i)
        sockets[i].number = i;
}

bool SocketTable::isInUse(uint8_t interface) const {
    return std::ranges::any_of(sockets, [&](const Socket& s) { return s.inUse() && s.interface == interface; });
}

const Socket* SocketTable::redirection(const Socket& socket) const {
    uint8_t target = buffers_.redirection(socket.number);
    return target < BufferMemory::firstRedirectionSocket ? nullptr
                                                         : &sockets[target - BufferMemory::firstRedirectionSocket];
}

bool SocketTable::hasDatagramHeaders(const Socket& socket) const {
    if (socket.protocol == tcpSocket) return false;
    const Socket* target = redirection(socket);
    return target ? target->protocol != tcpSocket : !buffers_.redirection(socket.number);
}

bool SocketTable::feedsConnection(const Socket& socket) const {
    const Socket* target = redirection(socket);
    return target && target->protocol == tcpSocket && target->inUse();
}

void SocketTable::clearReceived(const Socket& socket) {
    if (!feedsConnection(socket)) buffers_.BufferClear(buffers_.of(socket.number, SocketBuffer::receive));
}

Socket* SocketTable::findConnection(uint8_t protocol, const Source& from, uint16_t port, bool isSyn) {
    for (Socket& socket : sockets) {
        if (!socket.inUse() || socket.protocol != protocol || socket.localPort != port) continue;
        bool isPeer = socket.interface == from.interface && socket.remotePort == from.port &&
                      (socket.broadcastTarget || isFrom(socket, from));
        if (isPeer && (!isSyn || socket.state == SocketState::synSent)) return &socket;
        if ((protocol != tcpSocket || isSyn) && maybeTakenOver(socket, from)) {
            socket.interface = from.interface;
            return &socket;
        }
    }
    return nullptr;
}

SocketTable::Listener SocketTable::findListener(uint8_t protocol, const Source& from, uint16_t port) {
    bool busyWeb = false, busyOther = false, freeSoon = false;
    if (!acceptIncoming) return {};
    for (Socket& socket : sockets) {
        if (socket.protocol != protocol || !(socket.interfaces & interfaceBit(from.interface))) continue;
        bool isWeb = protocol == tcpSocket && hasPort(socket.httpPorts, port);
        if ((!isWeb && !hasPort(socket.listeningPorts, port)) || !acceptsFrom(socket, from)) continue;
        if (socket.state != SocketState::idle || (protocol == tcpSocket && endings.isStillHandled(socket))) {
            (isWeb ? busyWeb : busyOther) = true;
            freeSoon |= !socket.inUse() || socket.isClosedByPeer();
            continue;
        }
        socket.interface = from.interface;
        socket.httpMode = isWeb;
        return {&socket};
    }
    return {.busy = busyWeb && !busyOther, .freeSoon = freeSoon};
}

void SocketTable::reportState(Socket& socket, uint8_t code) {
    socket.untoldState = code;
    // What has come before counts: a peer that sends and goes at once is reset by the first answer to it.
    if ((code == codePeerClosed || isBrokenOff(code)) && !endings.isRead(socket)) return;
    socket.stateCode = code;
    if (isBrokenOff(code) && !endings.mayEnd(socket)) return;
    if (!device_.PostEvent(eventSocketState, {socket.number, code})) return;
    socket.untoldState = 0;
    if (code == codePeerClosed) endings.told(socket);
}

void SocketTable::repeatReports() {
    for (Socket& socket : sockets)
        if (socket.untoldState) reportState(socket, socket.untoldState);
}

void SocketTable::close(Socket& socket, uint8_t code) {
    socket.state = SocketState::closed;
    socket.zeroWindow = false;
    socket.countdown = 0;
    if (socket.httpMode) clearReceived(socket); // the rest of a request is nothing for the application
    socket.httpMode = 0;
    reportState(socket, code);
}
