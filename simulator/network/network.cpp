#include "simulator/network/network.h"

#include "simulator/device/device.h"
#include "simulator/device/services.h"

#include <algorithm>

using namespace packets;

namespace {

constexpr size_t longestEcho = 1028; // with its header
constexpr uint8_t mostRepetitions = 6;

// The peer knows of the connection.
bool isStream(const Socket& socket) { return socket.protocol == tcpSocket && socket.state != SocketState::arpPending; }

// One side has ended it, and what was sent is still on its way.
bool isEnding(const Socket& socket) {
    return socket.state == SocketState::peerClosed || socket.state == SocketState::lastAck ||
           socket.state == SocketState::finSent || socket.state == SocketState::finAcknowledged;
}

}

Network::Network(Device& device)
    : table(device), links(device), device_(device), datagrams_(device, links, table), tcp_(device, links, table) {
    Hooks& hooks = device.hooks;
    hooks.frame = [this](std::span<const uint8_t> frame) { ProcessEthernetFrame(frame); };
    hooks.pass.push_back([this] { ProcessPppInput(); });
    hooks.pass.push_back([this] { serveSockets(); });
    hooks.message = [this](MessageKind kind, uint8_t socket) { HandleSocketCommand(kind, table.sockets[socket]); };
    hooks.networkTimer = [this] { RetransmissionScan(); };
    hooks.halfSecond.push_back([this] { IdleScan(); });
    hooks.resume.push_back([this] { discardBrokenConnections(); });
    hooks.sendDatagram = [this](std::string_view datagram, MacAddress mac, network::Address to) {
        datagrams_.sendFromMonitor(datagram, {interfaceNet, mac}, to);
    };
}

// Frames.

void Network::ProcessEthernetFrame(std::span<const uint8_t> frame) {
    ByteReader reader(frame);
    auto header = reader.read<EthernetHeader>();
    if (reader.failed()) return;
    auto payload = reader.readBytes(reader.left());
    Source from{.interface = interfaceNet, .broadcast = header.to == everyone, .mac = header.from};
    switch (header.type) {
    case typeIp: return processIp(from, payload);
    case typeArp: return processArp(from, payload);
    case typePppoe:
        if (links.isPppoeSession(header.from, payload)) {
            from.interface = interfacePppoe;
            return processIp(from, payload.subspan(Links::pppoeHeader));
        }
        [[fallthrough]];
    default: datagrams_.receiveRaw(from, header.type, payload);
    }
}

void Network::ProcessPppInput() {
    auto next = [&] {
        std::lock_guard lock(device_.mutex);
        return links.receivePpp();
    };
    while (auto frame = next()) {
        Source from{.interface = interfacePpp};
        if (frame->protocol == Links::pppIpProtocol)
            processIp(from, frame->payload);
        else
            datagrams_.receiveRaw(from, frame->protocol, frame->payload);
    }
}

void Network::processArp(const Source& from, std::span<const uint8_t> bytes) {
    ByteReader reader(bytes);
    auto arp = reader.read<ArpPacket>();
    if (reader.failed()) return;
    std::lock_guard lock(device_.mutex);
    if (arp.operation == ArpPacket::request && arp.targetIp == links.ip) {
        links.WriteFrame(0, ArpPacket{.operation = ArpPacket::reply,
                                      .senderMac = device_.macAddress,
                                      .senderIp = links.ip,
                                      .targetMac = arp.senderMac,
                                      .targetIp = arp.senderIp});
        links.SendFrame({interfaceNet, from.mac}, typeArp, sizeof arp);
    }
    if (arp.operation != ArpPacket::reply || from.broadcast) return;
    for (Socket& socket : table.sockets) {
        if (socket.state != SocketState::arpPending || socket.nextHop != arp.senderIp) continue;
        socket.remoteMac = arp.senderMac;
        device_.PostMessage(messageNextHopResolved, socket.number);
    }
}

// The application may change it, on its own thread.
uint32_t Network::ownIp(uint8_t interface) const {
    std::lock_guard lock(device_.mutex);
    return links.ownIp(interface);
}

void Network::processIp(Source from, std::span<const uint8_t> packet) {
    ByteReader reader(packet);
    auto header = reader.read<IpHeader>();
    if (reader.failed() || header.version != IpHeader().version) return; // without options
    if (header.length < sizeof header || header.length > packet.size()) return;
    if (Checksum().add(packet.first(sizeof header)).value()) return;
    from.broadcast |= header.to == network::broadcastAddress;
    if (!from.broadcast && header.to != ownIp(from.interface)) return;

    from.ip = header.from;
    auto payload = packet.subspan(sizeof header, header.length - sizeof header);
    if (header.protocol == protocolUdp)
        datagrams_.receiveUdp(from, header, payload);
    else if (header.protocol == protocolTcp && !from.broadcast)
        tcp_.ProcessTcpSegment(from, header, payload);
    else if (header.protocol == protocolIcmp && !from.broadcast)
        processIcmp(from, payload);
}

void Network::processIcmp(const Source& from, std::span<const uint8_t> message) {
    ByteReader reader(message);
    auto header = reader.read<IcmpHeader>();
    if (reader.failed() || header.type != IcmpHeader::echoRequest || message.size() > longestEcho) return;
    if (Checksum().add(message).value()) return;

    std::lock_guard lock(device_.mutex);
    auto answer = links.packet(sizeof(IpHeader), message.size());
    std::ranges::copy(message, answer.begin());
    header.type = IcmpHeader::echoReply;
    header.checksum = 0;
    links.WriteFrame(sizeof(IpHeader), header);
    header.checksum = Checksum().add(answer).value();
    links.WriteFrame(sizeof(IpHeader), header);
    IpHeader ip{.protocol = protocolIcmp, .from = links.ownIp(from.interface), .to = from.ip};
    links.sendIp({from.interface, from.mac}, ip, message.size());
}

// What the application asks for.

void Network::HandleSocketCommand(MessageKind kind, Socket& socket) {
    std::lock_guard lock(device_.mutex);
    if (kind == messageNextHopResolved) return OnNextHopResolved(socket);
    if (kind == messageSocketSend) return socket.protocol == tcpSocket ? tcp_.sendForState(socket) : void();
    socket.connectWaits = kind == messageSocketConnect && socket.state == SocketState::closed;
    if (kind == messageSocketConnect) return socket.state == SocketState::idle ? connect(socket) : void();
    if (!socket.inUse()) return;

    if (!isStream(socket) || kind == messageSocketDiscard) return table.close(socket, codeDiscarded);
    if (kind == messageSocketClose && socket.isEstablished()) return tcp_.close(socket);
    if (kind == messageSocketReset || !isEnding(socket)) tcp_.reset(socket, codeReset);
}

void Network::connect(Socket& socket) {
    socket.interface = socket.targetInterface;
    socket.remoteIp = socket.nextHop = socket.targetIp;
    socket.remotePort = socket.targetPort;
    socket.localPort = socket.requestedLocalPort ? socket.requestedLocalPort : table.automaticPort();
    socket.idleTime = 0;
    socket.broadcastConnection =
        socket.protocol == rawSocket || (socket.protocol == udpSocket && socket.broadcastTarget);
    if (socket.broadcastConnection) {
        socket.state = SocketState::established;
        return table.reportState(socket, codeConnected);
    }
    socket.state = SocketState::arpPending;
    if (socket.interface == interfacePpp || socket.interface == interfacePppoe) {
        socket.remoteMac = links.pppoeServer;
        return OnNextHopResolved(socket);
    }
    bool isNear = ((links.ip ^ socket.targetIp) & links.netmask) == 0;
    if (!isNear) socket.nextHop = links.gateway;
    table.reportState(socket, codeResolving);
    socket.ArmRetransmission();
    sendArpRequest(socket);
}

void Network::sendArpRequest(const Socket& socket) {
    links.WriteFrame(0, ArpPacket{.operation = ArpPacket::request,
                                  .senderMac = device_.macAddress,
                                  .senderIp = links.ip,
                                  .targetIp = socket.nextHop});
    links.SendFrame({socket.interface, everyone}, typeArp, sizeof(ArpPacket));
}

void Network::OnNextHopResolved(Socket& socket) {
    if (socket.state != SocketState::arpPending) return;
    if (socket.protocol == tcpSocket) return tcp_.connect(socket);
    socket.state = SocketState::established;
    socket.countdown = 0;
    socket.idleTime = 0;
    table.reportState(socket, codeConnected);
}

// What time brings.

void Network::IdleScan() {
    std::lock_guard lock(device_.mutex);
    tcp_.halfSecond();
    if (!device_.machine.runRequested()) return;
    for (Socket& socket : table.sockets) {
        if (!socket.inUse() && !socket.untoldState) continue;
        ++socket.idleTime;
        if (!socket.idleTimeout)
            socket.idleTime = 1;
        else if (socket.idleTime > socket.idleTimeout && !socket.inUse())
            table.endings.letEnd(socket); // whoever is at work for it had time enough
        else if (socket.idleTime > socket.idleTimeout && isStream(socket))
            tcp_.reset(socket, codeTcpIdle);
        else if (socket.idleTime > socket.idleTimeout)
            table.close(socket, socket.protocol == tcpSocket ? codeTcpIdle : codeIdle);
    }
}

void Network::RetransmissionScan() {
    std::lock_guard lock(device_.mutex);
    for (Socket& socket : table.sockets) {
        if (!socket.inUse() || !socket.countdown || --socket.countdown) continue;
        socket.countdown = Socket::repetitionTime;
        bool isLast = socket.retries++ >= mostRepetitions;
        if (socket.state != SocketState::arpPending) {
            if (isLast)
                tcp_.giveUp(socket);
            else
                tcp_.repeat(socket);
        } else {
            if (isLast)
                table.close(socket, codeNoNextHop);
            else
                sendArpRequest(socket);
        }
    }
}

void Network::serveSockets() {
    std::lock_guard lock(device_.mutex);
    table.repeatReports();
    tcp_.receiveWaiting();
    for (Socket& socket : table.sockets) {
        if (socket.connectWaits) HandleSocketCommand(messageSocketConnect, socket);
        if (socket.protocol == tcpSocket)
            tcp_.serve(socket);
        else if (socket.isEstablished())
            datagrams_.serve(socket);
    }
}

void Network::discardBrokenConnections() {
    std::lock_guard lock(device_.mutex);
    for (Socket& socket : table.sockets)
        if (socket.protocol == tcpSocket && !tcp_.isWhole(socket)) table.close(socket, codeDiscarded);
}

void registerNetworkServices(Device& device) { device.part<Network>(); }
