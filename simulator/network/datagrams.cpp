#include "simulator/network/datagrams.h"

#include "simulator/device/device.h"
#include "simulator/ports/buffers.h"

#include <algorithm>
#include <bit>

using namespace packets;

namespace {

constexpr size_t udpData = sizeof(IpHeader) + sizeof(UdpHeader); // its place in a packet

}

Datagrams::Datagrams(Device& device, Links& links, SocketTable& table)
    : device_(device), buffers_(device.part<BufferMemory>()), links_(links), table_(table) {}

// From the network.

void Datagrams::receiveUdp(Source from, const IpHeader& ip, std::span<const uint8_t> datagram) {
    ByteReader reader(datagram);
    auto header = reader.read<UdpHeader>();
    if (reader.failed() || header.length != datagram.size()) return;
    if (header.checksum && !isIntact(ip, datagram, header.checksum)) return;
    auto data = datagram.subspan(sizeof header);
    if (data.size() > Links::mostAccepted) return;

    from.port = header.from;
    bool isCommand = header.to == protocol::devicePort && (data.empty() || data[0] == '_');
    if (isCommand)
        answerCommand(from, data);
    else
        deliver(udpSocket, from, header.to, data);
}

void Datagrams::receiveRaw(Source from, uint16_t type, std::span<const uint8_t> payload) {
    from.ip = network::broadcastAddress;
    from.port = type;
    deliver(rawSocket, from, type, payload.first(std::min<size_t>(payload.size(), Links::mostAccepted)));
}

void Datagrams::answerCommand(const Source& from, std::span<const uint8_t> command) {
    if (from.interface != interfaceNet) return;
    network::Address address{from.ip, from.port};
    std::string reply = device_.monitor.ProcessCommand(textOf(command), {.mac = from.mac, .address = address});
    if (!reply.empty()) sendFromMonitor(reply, {from.interface, from.mac}, address);
}

void Datagrams::deliver(uint8_t protocol, const Source& from, uint16_t port, std::span<const uint8_t> data) {
    std::lock_guard lock(device_.mutex);
    Socket* socket = socketFor(protocol, from, port);
    if (!socket) return;
    socket->remoteMac = from.mac;
    socket->remoteIp = from.ip;
    socket->localPort = port;
    socket->remotePort = socket->reconnectionMode >= 2 ? from.port : socket->targetPort;
    socket->idleTime = 0;
    if ((from.broadcast && !socket->acceptBroadcasts) || socket->doNotStore) return;
    if (!store(*socket, from, data)) device_.postOnce(socket->overflowArmed, eventSocketOverflow, {socket->number});
}

Socket* Datagrams::socketFor(uint8_t protocol, const Source& from, uint16_t port) {
    if (Socket* socket = table_.findConnection(protocol, from, port)) return socket;
    Socket* socket = table_.findListener(protocol, from, port).socket;
    if (!socket) return nullptr;
    socket->state = SocketState::established;
    socket->broadcastConnection = 0;
    table_.reportState(*socket, codeConnectedByPeer);
    return socket;
}

// Whole, or not at all.
bool Datagrams::store(Socket& socket, const Source& from, std::span<const uint8_t> data) {
    DatagramHeader header{.length = uint16_t(data.size()),
                          .mac = from.mac,
                          .ip = from.ip,
                          .port = from.port,
                          .interface = uint8_t(from.interface | (from.broadcast ? DatagramHeader::broadcast : 0))};
    auto headerBytes = std::bit_cast<std::array<uint8_t, sizeof header>>(header);
    auto start = std::span<const uint8_t>(headerBytes).first(table_.hasDatagramHeaders(socket) ? sizeof header : 0);

    BufferHandle buffer = buffers_.of(socket.number, SocketBuffer::receive);
    bool fits =
        buffers_.BufferWrite(buffer, start) == start.size() && buffers_.BufferWrite(buffer, data) == data.size();
    if (fits)
        buffers_.BufferCommitWrite(buffer);
    else
        buffers_.BufferDiscardWrite(buffer);
    return fits;
}

// To the network.

void Datagrams::serve(Socket& socket) {
    BufferHandle buffer = buffers_.of(socket.number, SocketBuffer::transmit);
    while (uint32_t waiting = buffers_.unread(buffer)) {
        uint16_t most = links_.mostToSend(socket.interface);
        if (!most) return buffers_.BufferClear(buffer); // a serial port without buffers
        DatagramHeader header{.length = uint16_t(std::min<uint32_t>(waiting, most))};
        if (table_.hasDatagramHeaders(socket)) {
            std::array<uint8_t, sizeof header> bytes{};
            buffers_.BufferRead(buffer, bytes);
            header = std::bit_cast<DatagramHeader>(bytes);
        }
        // What is no datagram of this device's making can't be sent, and neither can what follows it.
        bool isWhole = header.length <= most && header.length <= buffers_.unread(buffer);
        if (!isWhole) return buffers_.BufferClear(buffer);
        if (socket.protocol == rawSocket)
            SendRawFrame(socket, header);
        else
            SendUdpDatagram(socket, header);
        buffers_.BufferCommitRead(buffer);
        socket.idleTime = 0;
    }
}

Route Datagrams::routeOf(const Socket& socket, const DatagramHeader& header) const {
    bool toAll = header.toSender ? header.interface & DatagramHeader::broadcast : socket.broadcastTarget;
    return {socket.interface, toAll ? everyone : header.toSender ? header.mac : socket.remoteMac};
}

uint16_t Datagrams::portOf(const Socket& socket, const DatagramHeader& header) const {
    return header.toSender && socket.reconnectionMode >= 2 ? header.port : socket.remotePort;
}

void Datagrams::SendUdpDatagram(Socket& socket, const DatagramHeader& header) {
    buffers_.BufferRead(buffers_.of(socket.number, SocketBuffer::transmit), links_.packet(udpData, header.length));
    uint32_t to = header.toSender ? uint32_t(header.ip) : socket.remoteIp;
    if (header.interface & DatagramHeader::broadcast) to = network::broadcastAddress;
    sendUdp(routeOf(socket, header), links_.ownIp(socket.interface), to,
            {.from = socket.localPort, .to = portOf(socket, header)}, header.length);
}

void Datagrams::SendRawFrame(Socket& socket, const DatagramHeader& header) {
    buffers_.BufferRead(buffers_.of(socket.number, SocketBuffer::transmit), links_.packet(0, header.length));
    links_.SendFrame(routeOf(socket, header), portOf(socket, header), header.length);
}

void Datagrams::sendFromMonitor(std::string_view data, const Route& route, network::Address to) {
    std::lock_guard lock(device_.mutex);
    std::ranges::copy(data, links_.packet(udpData, data.size()).begin());
    sendUdp(route, links_.ip ? links_.ip : Links::firstIp, to.ip, {.from = protocol::devicePort, .to = to.port},
            data.size());
}

void Datagrams::sendUdp(const Route& route, uint32_t from, uint32_t to, UdpHeader header, size_t size) {
    IpHeader ip{.protocol = protocolUdp, .from = from, .to = to};
    header.length = uint16_t(sizeof header + size);
    links_.WriteFrame(sizeof ip, header);
    auto datagram = links_.packet(sizeof ip, header.length);
    uint16_t checksum = Checksum().addPseudoHeader(ip, header.length).add(datagram).value();
    header.checksum = checksum ? checksum : 0xFFFF;
    links_.WriteFrame(sizeof ip, header);
    links_.sendIp(route, ip, header.length);
}
