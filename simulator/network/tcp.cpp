#include "simulator/network/tcp.h"

#include "simulator/device/device.h"

#include <algorithm>
#include <array>
#include <utility>

using namespace packets;

namespace {

constexpr uint16_t unknownMss = 255;
constexpr uint16_t neverFragment = 0x4000;
constexpr size_t tcpData = sizeof(IpHeader) + sizeof(TcpHeader); // its place in a packet

// The option of a SYN that limits the segments that come back: 02 04 05 B4 is 1460 bytes.
constexpr uint8_t optionEnd = 0, optionNothing = 1, optionMss = 2;
constexpr size_t mssOptionSize = 4;

// How far `a` is ahead of `b`; numbers begin again at 0.
int32_t CompareSequence(uint32_t a, uint32_t b) { return int32_t(a - b); }

uint16_t readMss(std::span<const uint8_t> options) {
    while (options.size() >= 2 && options[0] != optionEnd) {
        size_t size = options[0] == optionNothing ? 1 : options[1];
        if (!size || (size < 2 && options[0] != optionNothing) || size > options.size()) break;
        if (options[0] == optionMss && size >= mssOptionSize) return uint16_t(options[2] << 8 | options[3]);
        options = options.subspan(size);
    }
    return unknownMss;
}

// The codes of an end that depends on the state follow one another.
uint8_t codeFor(uint8_t first, SocketState state) {
    switch (state) {
    case SocketState::synReceived: return first;
    case SocketState::synSent: return uint8_t(first + 1);
    case SocketState::established: return uint8_t(first + 2);
    case SocketState::peerClosed:
    case SocketState::lastAck: return uint8_t(first + 3);
    case SocketState::finSent:
    case SocketState::finAcknowledged: return uint8_t(first + 4);
    default: return uint8_t(first + 5);
    }
}

// The device has closed the connection, or is about to because the peer has.
bool isClosing(const Socket& socket) { return socket.isClosedByPeer() || socket.state == SocketState::finSent; }

// Something that the peer has sent is missing, and what came behind it was not kept.
bool missesData(const Socket& socket) { return CompareSequence(socket.earlyEnd, socket.receiveNext) > 0; }

bool isFinInFlight(const Socket& socket) { return socket.finWasSent && socket.sendNext == socket.finSequence + 1; }
bool isFinAcknowledged(const Socket& socket) {
    return socket.finWasSent && socket.sendUnacknowledged == socket.finSequence + 1;
}

}

Tcp::Tcp(Device& device, Links& links, SocketTable& table)
    : device_(device), buffers_(device.part<BufferMemory>()), links_(links), table_(table) {}

// Receiving.

void Tcp::ProcessTcpSegment(Source from, const IpHeader& ip, std::span<const uint8_t> bytes) {
    ByteReader reader(bytes);
    auto header = reader.read<TcpHeader>();
    size_t dataPlace = header.offset / 16 * 4u;
    if (reader.failed() || dataPlace < sizeof header || dataPlace > bytes.size()) return;
    if (!isIntact(ip, bytes, header.checksum)) return;
    Segment segment{.to = header.to,
                    .sequence = header.sequence,
                    .acknowledgement = header.acknowledgement,
                    .flags = header.flags,
                    .window = header.window,
                    .mss = readMss(bytes.subspan(sizeof header, dataPlace - sizeof header)),
                    .data = bytes.subspan(dataPlace)};
    from.port = header.from;

    std::lock_guard lock(device_.mutex);
    Socket* socket = table_.findConnection(tcpSocket, from, segment.to);
    if (segment.has(TcpHeader::reset)) {
        if (socket) table_.close(*socket, codeFor(codeResetByPeer, socket->state));
    } else if (segment.has(TcpHeader::syn)) {
        receiveSyn(socket, from, segment);
    } else if (!socket) {
        refuse(from, segment);
    } else {
        socket->idleTime = 0;
        if (isConnected(*socket, from, segment)) processStream(*socket, from, segment);
    }
}

void Tcp::receiveSyn(Socket* peer, const Source& from, const Segment& segment) {
    if (peer && peer->state == SocketState::synSent) return completeConnection(*peer, segment);
    bool isRepeated = peer && peer->peerStart == segment.sequence; // the answer was lost
    if (isRepeated && peer->state == SocketState::synReceived) return sendForState(*peer);
    if (isRepeated) return SendTcpSegment(*peer, TcpHeader::acknowledge);

    if (Socket* takenOver = table_.findConnection(tcpSocket, from, segment.to, true)) {
        for (auto buffer : {SocketBuffer::transmit, SocketBuffer::reply, SocketBuffer::combined, SocketBuffer::command})
            buffers_.BufferClear(of(*takenOver, buffer)); // what was for, and from, whoever had it before
        table_.clearReceived(*takenOver);
        return accept(*takenOver, from, segment);
    }
    // It has forgotten the connection. It answers this with a reset, and calls again.
    if (peer) return SendTcpSegment(*peer, TcpHeader::acknowledge);

    auto [listener, busy, freeSoon] = table_.findListener(tcpSocket, from, segment.to);
    if (listener) {
        accept(*listener, from, segment);
    } else if (freeSoon) {
        waitForSocket(from, segment);
    } else if (!busy) {
        refuse(from, segment);
    }
}

// Who finds no place here will call again.
void Tcp::waitForSocket(const Source& from, Segment segment) {
    segment.data = {}; // its frame goes
    auto known = std::ranges::find_if(waiting_, [&](const auto& call) {
        return call.first.ip == from.ip && call.first.port == from.port && call.second.to == segment.to;
    });
    if (known != waiting_.end())
        known->second = segment;
    else if (waiting_.size() < socketCount)
        waiting_.emplace_back(from, segment);
}

void Tcp::receiveWaiting() {
    for (const auto& [from, segment] : std::exchange(waiting_, {}))
        receiveSyn(table_.findConnection(tcpSocket, from, segment.to), from, segment);
}

void Tcp::accept(Socket& socket, const Source& from, const Segment& segment) {
    socket.remoteMac = from.mac;
    socket.remoteIp = from.ip;
    socket.remotePort = from.port;
    socket.localPort = segment.to;
    socket.idleTime = 0;
    socket.state = SocketState::synReceived;
    begin(socket, segment);
    socket.sendNext = socket.sendUnacknowledged = initialSequence_;
    if (socket.httpMode) {
        table_.clearReceived(socket);
        for (auto buffer : {SocketBuffer::transmit, SocketBuffer::variables, SocketBuffer::combined})
            buffers_.BufferClear(of(socket, buffer));
    }
    socket.ArmRetransmission();
    table_.reportState(socket, codeIncoming);
    device_.PostMessage(messageSocketSend, socket.number);
}

void Tcp::completeConnection(Socket& socket, const Segment& segment) {
    bool isAnswer = segment.has(TcpHeader::acknowledge);
    socket.state = SocketState::established;
    begin(socket, segment);
    if (isAnswer) socket.sendNext = segment.acknowledgement;
    socket.sendUnacknowledged = socket.sendNext;
    socket.countdown = 0;
    table_.reportState(socket, codeConnected);
    if (isAnswer) sendNextData(socket, true);
}

// What a SYN tells about its sender. Data that the last connection left unsent goes out on this one.
void Tcp::begin(Socket& socket, const Segment& segment) {
    socket.peerStart = segment.sequence;
    socket.receiveNext = socket.roomEnd = socket.earlyEnd = segment.sequence + 1;
    socket.peerMss = segment.mss;
    socket.peerWindow = segment.window;
    socket.zeroWindow = !segment.window;
    socket.repeated = 0;
    socket.finWasSent = false;
    socket.inband = Socket::Inband::data;
    socket.commandOverflow = false;
    socket.http = {};
    for (uint8_t* armed : {&socket.dataArmed, &socket.commandArmed, &socket.variablesArmed})
        if (!*armed) *armed = Socket::late;
    buffers_.BufferDiscardRead(sending(socket));
    table_.endings.begin(socket);
}

// May the segment be part of the stream? It may also complete the connection, or end what was to become one.
bool Tcp::isConnected(Socket& socket, const Source& from, const Segment& segment) {
    auto end = [&](uint8_t code) {
        refuse(from, segment);
        table_.close(socket, code);
        return false;
    };
    if (socket.state == SocketState::arpPending) return false;
    if (socket.state == SocketState::synSent) {
        // The peer remembers a connection from before a restart. The reset ends that one, and the next SYN, which
        // follows at once from the same port, gets in. Where the peer ignores resets, a new port does.
        refuse(from, segment);
        socket.countdown = 1;
        socket.keepsPort = !socket.retries;
        return false;
    }
    if (socket.state != SocketState::synReceived) return true;

    if (!segment.has(TcpHeader::acknowledge)) return end(codeNoAcknowledgement);
    if (segment.acknowledgement != socket.sendUnacknowledged + 1) return end(codeBadAcknowledgement);
    socket.sendNext = socket.sendUnacknowledged = segment.acknowledgement;
    socket.state = SocketState::established;
    socket.countdown = 0;
    table_.reportState(socket, codeConnectedByPeer);
    return true;
}

void Tcp::processStream(Socket& socket, const Source& from, const Segment& segment) {
    if (!takeAcknowledgement(socket, segment)) {
        refuse(from, segment);
        return table_.close(socket, codeBadAcknowledgement);
    }
    if (isFinAcknowledged(socket)) {
        if (socket.state == SocketState::lastAck) return table_.close(socket, codeClosedByPeer);
        if (socket.state == SocketState::finSent) socket.ArmRetransmission();
        socket.state = SocketState::finAcknowledged;
    }

    bool needsAnswer = takeData(socket, segment);
    // The end counts only when nothing before it is missing.
    if (segment.has(TcpHeader::fin) && socket.receiveNext == segment.sequence + segment.length()) {
        ++socket.receiveNext;
        needsAnswer = true;
        if (socket.state == SocketState::finAcknowledged) {
            SendTcpSegment(socket, TcpHeader::acknowledge);
            return table_.close(socket, codeClosedByDevice);
        }
        socket.state = isFinInFlight(socket) ? SocketState::lastAck : SocketState::peerClosed;
        table_.endings.peerLeft(socket);
        table_.reportState(socket, codePeerClosed);
    }
    // Peers count repeated acknowledgements as a sign of loss only when there is no data with them.
    if (needsAnswer && missesData(socket)) return SendTcpSegment(socket, TcpHeader::acknowledge);
    sendNextData(socket, needsAnswer);
}

// False: the peer acknowledges what was never there.
bool Tcp::takeAcknowledgement(Socket& socket, const Segment& segment) {
    if (!segment.has(TcpHeader::acknowledge)) return true;
    int32_t ahead = CompareSequence(segment.acknowledgement, socket.sendUnacknowledged);
    if (ahead < 0) return true; // an old one

    BufferHandle buffer = sending(socket);
    bool withFin = ahead && socket.finWasSent && segment.acknowledgement == socket.finSequence + 1;
    uint32_t size = uint32_t(ahead) - withFin;
    uint32_t inFlight = buffers_.BufferPendingRead(buffer);
    uint32_t most = inFlight + unsent(socket);
    if (size > most) return false;
    // After a repetition the peer may know more than what has been sent again.
    while (inFlight < size) {
        auto known = buffers_.BufferPeekRegion(buffer, size - inFlight);
        if (known.empty()) return false;
        inFlight += uint32_t(known.size());
    }
    buffers_.BufferReleasePart(buffer, size);
    socket.repeated -= std::min(socket.repeated, size);

    socket.sendUnacknowledged = segment.acknowledgement;
    if (CompareSequence(socket.sendNext, socket.sendUnacknowledged) < 0) socket.sendNext = socket.sendUnacknowledged;
    if (ahead) socket.ArmRetransmission();
    uint32_t unacknowledged = socket.sendNext - socket.sendUnacknowledged;
    if (!unacknowledged && socket.state != SocketState::finAcknowledged) socket.countdown = 0;
    socket.peerWindow = segment.window > unacknowledged ? segment.window - unacknowledged : 0;

    // Without room at the peer, the countdown leads to questions for it.
    if (!segment.window && socket.zeroWindow)
        socket.countdown = Socket::repetitionTime;
    else if (!segment.window)
        socket.ArmRetransmission();
    socket.zeroWindow = !segment.window;
    return true;
}

// True when the peer has to be told how far its data has come. Mere acknowledgements get no answer, or two devices that
// both miss something would go on forever.
bool Tcp::takeData(Socket& socket, const Segment& segment) {
    int32_t known = CompareSequence(socket.receiveNext, segment.sequence);
    if (known < 0) {
        uint32_t end = segment.sequence + segment.length();
        bool isOffered = CompareSequence(socket.roomEnd, end) >= 0;
        if (isOffered && CompareSequence(end, socket.earlyEnd) > 0) socket.earlyEnd = end;
        return segment.length() || segment.has(TcpHeader::fin);
    }
    auto fresh = segment.data.subspan(std::min(size_t(known), segment.data.size()));
    if (socket.isEstablished())
        socket.receiveNext += store(socket, fresh);
    else if (!socket.isClosedByPeer())
        socket.receiveNext += uint32_t(fresh.size());  // nobody reads it any more
    bool isQuestion = known == 1 && !segment.length(); // how much room is there?
    return segment.length() || isQuestion || segment.has(TcpHeader::fin);
}

uint32_t Tcp::store(Socket& socket, std::span<const uint8_t> data) {
    if (!data.empty()) table_.endings.wasUsed(socket);
    if (socket.inbandCommands) return storeInband(socket, data);
    auto taken = uint32_t(data.size());
    if (!socket.doNotStore) {
        taken = buffers_.BufferWrite(of(socket, SocketBuffer::receive), data);
        buffers_.BufferCommitWrite(of(socket, SocketBuffer::receive));
    }
    if (socket.messageMode && taken) device_.PostEvent(eventSocketMessage, {uint8_t(taken >> 8), uint8_t(taken)});
    return taken;
}

// With the escape character FF and the end character 0D, FF 01 "abc" 0D is the command "abc" 0D, and FF FF is one FF of
// data. Data waits until there is room, commands that are too long are lost.
uint32_t Tcp::storeInband(Socket& socket, std::span<const uint8_t> bytes) {
    BufferHandle receive = of(socket, SocketBuffer::receive), command = of(socket, SocketBuffer::command);
    std::vector<uint8_t> data;
    const size_t room = socket.doNotStore ? bytes.size() : buffers_.room(receive);
    uint32_t taken = 0;
    for (; taken < bytes.size(); ++taken) {
        uint8_t byte = bytes[taken];
        bool isEscape = byte == socket.escapeCharacter;
        if (socket.inband == Socket::Inband::command) {
            if (!buffers_.BufferWrite(command, {&byte, 1})) socket.commandOverflow = true;
            if (byte != socket.endCharacter) continue;
            bool isWhole = !std::exchange(socket.commandOverflow, false);
            if (isWhole)
                buffers_.BufferCommitWrite(command);
            else
                buffers_.BufferDiscardWrite(command);
            socket.inband = Socket::Inband::data;
        } else if (isEscape && socket.inband == Socket::Inband::data) {
            socket.inband = Socket::Inband::escape;
        } else if (!isEscape && socket.inband == Socket::Inband::escape) {
            socket.inband = Socket::Inband::command;
        } else {
            if (data.size() == room) break;
            data.push_back(byte);
            socket.inband = Socket::Inband::data;
        }
    }
    if (!socket.doNotStore) buffers_.BufferWrite(receive, data);
    buffers_.BufferCommitWrite(receive);
    return taken;
}

// The answer to what belongs to no connection.
void Tcp::refuse(const Source& from, const Segment& segment) {
    TcpHeader header{.from = segment.to, .to = from.port, .flags = TcpHeader::reset};
    if (segment.has(TcpHeader::acknowledge)) {
        header.sequence = segment.acknowledgement;
    } else {
        header.acknowledgement = segment.sequence + segment.length() + segment.has(TcpHeader::syn);
        header.flags |= TcpHeader::acknowledge;
    }
    sendPacket({from.interface, from.mac}, from.ip, header, 0);
}

// Sending.

void Tcp::connect(Socket& socket) {
    socket.state = SocketState::synSent;
    table_.reportState(socket, codeConnecting);
    socket.ArmRetransmission();
    sendForState(socket);
}

void Tcp::sendForState(Socket& socket) {
    if (socket.state == SocketState::synReceived) {
        socket.sendNext = socket.sendUnacknowledged;
        SendTcpSegment(socket, TcpHeader::syn | TcpHeader::acknowledge);
    } else if (socket.state == SocketState::synSent) {
        const bool keepsPort = std::exchange(socket.keepsPort, false) || socket.requestedLocalPort;
        if (!keepsPort) socket.localPort = table_.automaticPort();
        socket.sendNext = socket.sendUnacknowledged = initialSequence_;
        SendTcpSegment(socket, TcpHeader::syn);
    } else {
        serve(socket);
    }
}

void Tcp::serve(Socket& socket) {
    if (!socket.isEstablished() && !isClosing(socket)) return;
    if (socket.inbandCommands) combine(socket);
    while (!socket.zeroWindow && sendNextData(socket, false)) {
    }
    if (socket.windowUpdatePending && hasMuchRoom(socket)) SendTcpSegment(socket, TcpHeader::acknowledge);
}

// The next data, and behind the last of it the end of a connection that closes. Without either an acknowledgement, if
// there is a need for one. True when something was sent.
bool Tcp::sendNextData(Socket& socket, bool acknowledge) {
    uint32_t waiting = unsent(socket);
    uint32_t size =
        std::min({waiting, socket.peerWindow, uint32_t(socket.peerMss), uint32_t(links_.mostToSend(socket.interface))});
    bool isOpen = socket.isEstablished() || (socket.state == SocketState::peerClosed && !table_.endings.mayEnd(socket));
    bool allOrNothing = socket.messageMode && !socket.inbandCommands && isOpen;
    if ((allOrNothing && size < waiting) || table_.endings.holdsAnswer(socket)) size = 0;
    bool ends = !isOpen && isClosing(socket) && size == waiting && !isFinInFlight(socket) && !hasMoreToCombine(socket);
    if (!size && !ends && !acknowledge) return false;

    uint8_t flags = TcpHeader::acknowledge;
    if (size) flags |= TcpHeader::push;
    if (ends) {
        flags |= TcpHeader::fin;
        socket.finWasSent = true;
        socket.finSequence = socket.sendNext + size;
        if (socket.state == SocketState::peerClosed) socket.state = SocketState::lastAck;
    }
    SendTcpSegment(socket, flags, size);
    return true;
}

void Tcp::SendTcpSegment(Socket& socket, uint8_t flags, uint32_t size) {
    if (flags & TcpHeader::syn) socket.ownMss = ownMss(socket);
    TcpHeader header{.from = socket.localPort,
                     .to = socket.remotePort,
                     .sequence = socket.sendNext,
                     .flags = flags,
                     .window = offerRoom(socket)};
    if (flags & TcpHeader::acknowledge) header.acknowledgement = socket.receiveNext;
    size = buffers_.BufferRead(sending(socket), links_.packet(tcpData, size));
    socket.sendNext += size;
    socket.peerWindow -= size;

    if (flags & TcpHeader::syn) {
        links_.WriteFrame(tcpData, std::array<uint8_t, mssOptionSize>{
                                       optionMss, mssOptionSize, uint8_t(socket.ownMss >> 8), uint8_t(socket.ownMss)});
        size = mssOptionSize;
        header.offset = (sizeof header + mssOptionSize) / 4 << 4;
    }
    sendPacket({socket.interface, socket.remoteMac}, socket.remoteIp, header, size);

    bool isCounted = flags & (TcpHeader::syn | TcpHeader::fin);
    socket.sendNext += isCounted;
    socket.idleTime = 0;
    socket.windowUpdatePending = !hasMuchRoom(socket);
    if ((size || isCounted) && !socket.countdown) socket.ArmRetransmission();
}

void Tcp::sendPacket(const Route& route, uint32_t to, TcpHeader header, size_t size) {
    IpHeader ip{.fragment = neverFragment, .protocol = protocolTcp, .from = links_.ownIp(route.interface), .to = to};
    auto length = uint16_t(sizeof header + size);
    links_.WriteFrame(sizeof ip, header);
    header.checksum = Checksum().addPseudoHeader(ip, length).add(links_.packet(sizeof ip, length)).value();
    links_.WriteFrame(sizeof ip, header);
    links_.sendIp(route, ip, length);
}

void Tcp::repeat(Socket& socket) {
    if (socket.state == SocketState::finAcknowledged) return;
    if (!socket.isEstablished() && !isClosing(socket)) return sendForState(socket);

    uint32_t inFlight = buffers_.BufferPendingRead(sending(socket));
    buffers_.BufferDiscardRead(sending(socket));
    socket.repeated = std::max(socket.repeated, inFlight);
    socket.sendNext = socket.sendUnacknowledged;
    socket.peerWindow += inFlight;
    if (sendNextData(socket, false)) return;
    // Nobody has to answer an empty segment, unless it stands before what has been acknowledged.
    --socket.sendNext;
    SendTcpSegment(socket, TcpHeader::acknowledge);
    ++socket.sendNext;
}

void Tcp::close(Socket& socket) {
    socket.state = SocketState::finSent;
    table_.reportState(socket, codeClosing);
    socket.ArmRetransmission();
    serve(socket);
}

void Tcp::reset(Socket& socket, uint8_t code) {
    SendTcpSegment(socket, TcpHeader::reset);
    table_.close(socket, code);
}

void Tcp::giveUp(Socket& socket) { reset(socket, codeFor(codeNoAnswer, socket.state)); }

// With commands between the data, the stream is put together from two buffers: replies first and as they are, then data
// with every escape character doubled.
void Tcp::combine(Socket& socket) {
    BufferHandle combined = of(socket, SocketBuffer::combined);
    auto write = [&](uint8_t byte) { return buffers_.BufferWrite(combined, {&byte, 1}) == 1; };
    if (socket.escapePending && write(socket.escapeCharacter)) socket.escapePending = false;
    for (SocketBuffer part : {SocketBuffer::reply, SocketBuffer::transmit}) {
        BufferHandle buffer = of(socket, part);
        while (!socket.escapePending && buffers_.room(combined) && buffers_.unread(buffer)) {
            uint8_t byte = 0;
            buffers_.BufferRead(buffer, {&byte, 1});
            write(byte);
            bool isDoubled = part == SocketBuffer::transmit && byte == socket.escapeCharacter;
            if (isDoubled && !write(byte)) socket.escapePending = true;
        }
        buffers_.BufferCommitRead(buffer);
    }
    buffers_.BufferCommitWrite(combined);
}

bool Tcp::hasMoreToCombine(const Socket& socket) const {
    return socket.inbandCommands && buffers_.BufferCapacity(sending(socket)) &&
           (socket.escapePending || buffers_.BufferLength(of(socket, SocketBuffer::reply)) ||
            buffers_.BufferLength(of(socket, SocketBuffer::transmit)));
}

// What the buffers say.

BufferHandle Tcp::sending(const Socket& socket) const {
    return of(socket, socket.inbandCommands ? SocketBuffer::combined : SocketBuffer::transmit);
}

uint32_t Tcp::unsent(const Socket& socket) const {
    if (!socket.finWasSent) return buffers_.unread(sending(socket));
    // What the application has written since then does not belong to this connection.
    return uint32_t(std::max(0, CompareSequence(socket.finSequence, socket.sendNext)));
}

uint16_t Tcp::ownMss(const Socket& socket) const {
    uint32_t half = buffers_.BufferCapacity(of(socket, SocketBuffer::receive)) / 2;
    return uint16_t(std::min<uint32_t>(half ? half - 1 : 0, links_.mostToReceive(socket.interface)));
}

// Once the device has closed the connection, nobody reads what still comes.
uint32_t Tcp::room(const Socket& socket) const {
    const BufferHandle buffer = of(socket, SocketBuffer::receive);
    const bool isClosed = socket.state == SocketState::finSent || socket.state == SocketState::finAcknowledged;
    return isClosed ? buffers_.BufferCapacity(buffer) : buffers_.BufferFree(buffer);
}

// While data has to come again, the end of the room stays: new data would come too early as well, and a peer that
// learns of more room does not take the acknowledgement for a sign of loss.
uint16_t Tcp::offerRoom(Socket& socket) {
    uint32_t offered = room(socket);
    if (missesData(socket)) {
        int32_t known = CompareSequence(socket.roomEnd, socket.receiveNext);
        offered = std::min(offered, uint32_t(std::max<int32_t>(known, socket.ownMss)));
    }
    socket.roomEnd = socket.receiveNext + offered;
    return uint16_t(offered);
}

bool Tcp::hasMuchRoom(const Socket& socket) const {
    if (missesData(socket)) return false;
    const uint32_t offered = room(socket);
    return offered > socket.ownMss && offered > buffers_.BufferCapacity(of(socket, SocketBuffer::receive)) / 2;
}

bool Tcp::isWhole(const Socket& socket) const {
    if (!socket.isEstablished() && !isClosing(socket)) return true;
    uint32_t inFlight = socket.sendNext - socket.sendUnacknowledged;
    return inFlight == buffers_.BufferPendingRead(sending(socket)) + isFinInFlight(socket);
}
