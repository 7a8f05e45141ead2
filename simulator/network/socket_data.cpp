#include "simulator/network/socket_data.h"

#include "simulator/device/device.h"
#include "simulator/network/network.h"
#include "simulator/ports/buffers.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace {

std::array<uint8_t, sizeof(DatagramHeader)> bytesOfHeader(const DatagramHeader& header) {
    return std::bit_cast<std::array<uint8_t, sizeof header>>(header);
}

}

// An event that tells of data in a buffer.
struct SocketData::Notice {
    EventCode event;
    uint8_t Socket::* armed;
    SocketBuffer buffer;
};
const std::array<SocketData::Notice, 3> SocketData::notices{
    {{eventSocketData, &Socket::dataArmed, SocketBuffer::receive},
     {eventSocketCommand, &Socket::commandArmed, SocketBuffer::command},
     {eventSocketVariables, &Socket::variablesArmed, SocketBuffer::variables}}};

SocketData::SocketData(Device& device)
    : device_(device), buffers_(device.part<BufferMemory>()), network_(device.part<Network>()) {
    addCommands();
    addTransfer();
    addBufferAccess();

    addHooks();
    for (const Notice& notice : notices)
        addNotice(notice);
    addDatagramEvent();
    addOverflowEvent();
    addStateEvent();
    addRoomEvent();
    network_.table.endings.watchHandlers(network_.table.sockets);
    device_.eventRules[eventSocketMessage].begin = [](const Event& event) {
        return Turn::handler(event.parameters[1], event.parameters[0]); // the count, low byte first
    };
}

// Reading.

size_t SocketData::readable(const Socket& socket, size_t most) {
    if (socket.httpMode || network_.table.feedsConnection(socket)) return 0;
    return socket.protocol == tcpSocket ? most : std::min<size_t>(most, inHand(socket).left);
}

std::string SocketData::SocketPeek(Socket& socket, size_t most) {
    std::string data = buffers_.peek(buffers_.of(socket.number, SocketBuffer::receive), readable(socket, most));
    if (data.empty()) network_.table.endings.wasAsked(socket);
    return data;
}

std::string SocketData::SocketRead(Socket& socket, size_t most) {
    std::string data = buffers_.take(buffers_.of(socket.number, SocketBuffer::receive), readable(socket, most));
    if (socket.protocol != tcpSocket) inHand(socket).left -= uint16_t(data.size());
    Endings& endings = network_.table.endings;
    if (!data.empty())
        endings.wasRead(socket);
    else if (most) // and not for want of room where it would go, or of a whole line
        endings.wasAsked(socket);
    // The peer may wait for room, and the application for the peer's end.
    if (socket.windowUpdatePending || socket.untoldState) device_.wakeMainLoop();
    return data;
}

bool SocketData::SocketNextDatagram(Socket& socket) {
    if (socket.protocol == tcpSocket) return true;
    if (network_.table.feedsConnection(socket)) return false;
    BufferHandle buffer = buffers_.of(socket.number, SocketBuffer::receive);
    auto& [header, left] = inHand(socket);
    dropDatagram(socket);
    if (buffers_.unread(buffer) < sizeof header) return false;
    auto bytes = bytesOfHeader({});
    buffers_.BufferRead(buffer, bytes);
    buffers_.BufferCommitRead(buffer);
    header = std::bit_cast<DatagramHeader>(bytes);
    left = header.length;
    return true;
}

void SocketData::dropDatagram(const Socket& socket) {
    uint16_t left = std::exchange(inHand(socket).left, uint16_t(0));
    if (left && !network_.table.feedsConnection(socket))
        buffers_.take(buffers_.of(socket.number, SocketBuffer::receive), left);
}

bool SocketData::handlesDatagram(const Socket& socket) const {
    const Event& event = device_.machine.event();
    return event.code == eventSocketData && event.object() == socket.number && socket.protocol != tcpSocket;
}

// Writing.

bool SocketData::maySend(const Socket& socket) const {
    const Event& event = device_.machine.event();
    bool inPage = socket.http.pageRuns && event.code == eventSocketRoom && event.object() == socket.number;
    return bool(socket.httpMode) == inPage; // not for a page whose connection has ended
}

void SocketData::SocketWrite(Socket& socket, std::string_view text) {
    Endings& endings = network_.table.endings;
    if (endings.answersNobody(socket)) return endings.wroteToNobody(socket, text.size());
    if (!maySend(socket)) return;
    if (!text.empty()) endings.wasUsed(socket);
    BufferHandle buffer = buffers_.of(socket.number, SocketBuffer::transmit);
    if (network_.table.hasDatagramHeaders(socket)) {
        if (!buffers_.BufferPendingWrite(buffer)) {
            // The place of the header, which is complete when the datagram is.
            bool fits = buffers_.BufferWrite(buffer, bytesOfHeader({})) == sizeof(DatagramHeader);
            if (!fits) return buffers_.BufferDiscardWrite(buffer);
        }
        uint8_t interface = socket.inUse() ? socket.interface : socket.targetInterface;
        size_t most = network_.links.mostToSend(interface) + sizeof(DatagramHeader);
        text = text.substr(0, most - std::min<size_t>(most, buffers_.BufferPendingWrite(buffer)));
    }
    buffers_.BufferWrite(buffer, bytesOf(text));
}

void SocketData::SocketSend(Socket& socket) {
    if (!maySend(socket)) return;
    BufferHandle buffer = buffers_.of(socket.number, SocketBuffer::transmit);
    if (network_.table.hasDatagramHeaders(socket)) {
        if (!buffers_.BufferPendingWrite(buffer)) SocketWrite(socket, "");
        uint32_t size = buffers_.BufferPendingWrite(buffer);
        if (size < sizeof(DatagramHeader)) return;
        DatagramHeader header = inHand(socket).header;
        header.length = uint16_t(size - sizeof header);
        header.toSender = handlesDatagram(socket) && socket.isEstablished();
        header.interface &= uint8_t(~DatagramHeader::broadcast);
        if (socket.broadcastTarget) header.interface |= DatagramHeader::broadcast;
        buffers_.overwrite(buffer, bytesOfHeader(header));
    }
    buffers_.BufferCommitWrite(buffer);
    device_.wakeMainLoop();
}

// Events. Each socket has one of a kind at a time: the next may come when the handler has ended. One that has taken
// nothing from the buffer is called again at the next tick, because it may wait for something else.
// A handler that waits in a doevents makes the other sockets wait: behind it, each of them has its turn before the same
// socket comes again.

void SocketData::raiseEvents() {
    std::lock_guard lock(device_.mutex);
    auto& sockets = network_.table.sockets;
    for (size_t turn = 1; turn <= sockets.size(); ++turn) {
        Socket& socket = sockets[(lastAwaited_ + turn) % sockets.size()];
        for (const Notice& notice : notices) {
            uint8_t& armed = socket.*notice.armed;
            bool isRedirected = notice.buffer == SocketBuffer::receive && buffers_.redirection(socket.number);
            bool isWanted = notice.buffer != SocketBuffer::receive || socket.dataNotices;
            if (armed == Socket::armed && isWanted && !isRedirected && held(socket, notice))
                device_.postOnce(armed, notice.event, {socket.number});
        }
        uint32_t waiting = buffers_.BufferLength(buffers_.of(socket.number, SocketBuffer::transmit));
        if (socket.roomArmed == Socket::armed && waiting <= socket.roomThreshold)
            device_.postOnce(socket.roomArmed, eventSocketRoom, {socket.number});
    }
}

uint32_t SocketData::held(const Socket& socket, const Notice& notice) const {
    return buffers_.BufferLength(buffers_.of(socket.number, notice.buffer));
}

Socket& SocketData::select(const Event& event) {
    device_.selected.socket = event.object();
    return network_.table.sockets[event.object()];
}

void SocketData::addNotice(const Notice& notice) {
    EventRules& rules = device_.eventRules[notice.event];
    rules.begin = [&](const Event& event) {
        std::lock_guard lock(device_.mutex);
        Socket& socket = select(event);
        if (socket.*notice.armed == Socket::late) {
            socket.*notice.armed = Socket::armed;
            device_.wakeMainLoop();
            return Turn{.action = Turn::drop};
        }
        heldAtBegin_[socket.number][size_t(notice.buffer)] = held(socket, notice);
        return Turn::handler();
    };
    rules.end = [&](const Event& event) {
        std::lock_guard lock(device_.mutex);
        Socket& socket = network_.table.sockets[event.object()];
        bool isUntouched = held(socket, notice) == heldAtBegin_[socket.number][size_t(notice.buffer)];
        socket.*notice.armed = isUntouched ? Socket::waits : Socket::armed;
        for (Socket& other : network_.table.sockets) {
            if (other.*notice.armed != Socket::refused) continue;
            other.*notice.armed = Socket::armed;
            lastAwaited_ = socket.number;
        }
        device_.wakeMainLoop();
        return false;
    };
    rules.refused = [&](const Event& event) {
        std::lock_guard lock(device_.mutex);
        network_.table.sockets[event.object()].*notice.armed = Socket::refused;
    };
}

void SocketData::addHooks() {
    auto& sockets = network_.table.sockets;
    device_.hooks.pass.push_back([this] { raiseEvents(); });
    device_.hooks.application.push_back([&] {
        std::lock_guard lock(device_.mutex);
        for (Socket& socket : sockets) {
            socket.dataArmed = socket.commandArmed = socket.overflowArmed = socket.variablesArmed = Socket::armed;
            socket.roomArmed = 0;
        }
    });
    device_.hooks.tick.push_back([&] {
        std::lock_guard lock(device_.mutex);
        for (Socket& socket : sockets)
            for (const Notice& notice : notices)
                if (socket.*notice.armed == Socket::waits) socket.*notice.armed = Socket::armed;
    });
}

// The handler for data finds a datagram, and what it leaves of it is lost.
void SocketData::addDatagramEvent() {
    EventRules& rules = device_.eventRules[eventSocketData];
    rules.begin = [&, begin = rules.begin](const Event& event) {
        std::lock_guard lock(device_.mutex);
        Turn turn = begin(event);
        Socket& socket = network_.table.sockets[event.object()];
        if (SocketNextDatagram(socket)) return turn;
        socket.dataArmed = Socket::waits;
        return Turn{.action = Turn::drop};
    };
    rules.end = [this, arm = rules.end](const Event& event) {
        std::lock_guard lock(device_.mutex);
        dropDatagram(network_.table.sockets[event.object()]);
        return arm(event);
    };
}

void SocketData::addOverflowEvent() {
    EventRules& rules = device_.eventRules[eventSocketOverflow];
    rules.begin = [this](const Event& event) {
        select(event);
        return Turn::handler();
    };
    rules.end = [this](const Event& event) {
        std::lock_guard lock(device_.mutex);
        network_.table.sockets[event.object()].overflowArmed = Socket::armed;
        return false;
    };
    rules.refused = rules.end;
}

// The handler finds the state that it is told of, though a later one may have come, and everybody else the last one. A
// closed socket can be used again once the application knows that it is closed.
void SocketData::addStateEvent() {
    EventRules& rules = device_.eventRules[eventSocketState];
    rules.begin = [this](const Event& event) {
        std::lock_guard lock(device_.mutex);
        uint8_t code = event.parameters[1];
        lastState_ = std::exchange(select(event).stateCode, code);
        return Turn::handler(code, uint8_t(code >> 5));
    };
    rules.end = [this](const Event& event) {
        std::lock_guard lock(device_.mutex);
        Socket& socket = network_.table.sockets[event.object()];
        if (socket.stateCode == event.parameters[1]) socket.stateCode = lastState_;
        bool knows = socket.state == SocketState::closed && event.parameters[1] < codeResolving;
        if (!knows) return false;
        // What was on its way to the last peer is not for the next one, unless the application calls the same again.
        const bool isLost = socket.protocol == tcpSocket && socket.incomingMode;
        for (SocketBuffer kind : {SocketBuffer::transmit, SocketBuffer::combined}) {
            const BufferHandle buffer = buffers_.of(socket.number, kind);
            isLost ? buffers_.BufferCommitRead(buffer) : buffers_.BufferDiscardRead(buffer);
        }
        socket.state = SocketState::idle;
        device_.wakeMainLoop(); // somebody may wait for it
        return false;
    };
}

// Who asks for room in the handler for room is told when that has ended.
void SocketData::addRoomEvent() {
    EventRules& rules = device_.eventRules[eventSocketRoom];
    rules.begin = [this](const Event& event) {
        std::lock_guard lock(device_.mutex);
        const Socket& socket = select(event);
        bool maySend = socket.isEstablished() || socket.state == SocketState::peerClosed;
        bool isWanted = maySend && network_.table.endings.isRoomWanted(socket);
        return isWanted ? Turn::handler() : Turn{.action = Turn::drop};
    };
    rules.refused = [this](const Event& event) {
        std::lock_guard lock(device_.mutex);
        Socket& socket = network_.table.sockets[event.object()];
        if (!socket.httpMode) socket.roomArmed = Socket::waits;
    };
    rules.end = [this](const Event&) {
        std::lock_guard lock(device_.mutex);
        for (Socket& socket : network_.table.sockets)
            if (socket.roomArmed == Socket::waits) socket.roomArmed = Socket::armed;
        device_.wakeMainLoop();
        return false;
    };
}

// System calls, for the current socket.

Socket& SocketData::current() { return network_.table.sockets[device_.selected.socket]; }
BufferHandle SocketData::buffer(SocketBuffer kind) const { return buffers_.of(device_.selected.socket, kind); }

template <class Handler> void SocketData::add(uint32_t number, Handler handler) {
    device_.syscalls.add(number, [this, handler](Syscall& call) {
        std::lock_guard lock(device_.mutex);
        handler(call);
    });
}

// Up to a length at 0 and the capacity of the string at 2.
template <class Read> void SocketData::addReader(uint32_t number, Read read) {
    add(number, [read](Syscall& call) {
        call.SetResultString(2, read(std::min<size_t>(call.ArgWord(0), call.ArgStringCapacity(2))));
    });
}

void SocketData::addCommands() {
    SyscallTable& syscalls = device_.syscalls;
    syscalls.getter(203, [this] { return device_.selected.socket; });
    syscalls.setter<uint8_t>(204, socketCount - 1, [this](uint8_t socket) { device_.selected.socket = socket; });
    syscalls.getter(248, [] { return socketCount; });

    auto command = [&](uint32_t number, MessageKind message) {
        add(number, [=, this](Syscall&) {
            bool isServed = current().httpMode && message != messageSocketConnect;
            // Closing what is closed would meet the next peer.
            const bool isOver = message != messageSocketConnect && !current().inUse() && !current().connectWaits;
            if (isServed || isOver) return;
            // Who only follows the peer, when told of its end, has not read what came before.
            bool follows = device_.machine.event().code == eventSocketState;
            if (message == messageSocketClose && !follows) network_.table.endings.letEnd(current());
            if (!device_.PostMessage(message, current().number)) return;
            if (message != messageSocketConnect || current().inUse()) return;
            network_.table.endings.nextWanted(current());
            current().connectWaits = true;
        });
    };
    command(226, messageSocketConnect);
    command(227, messageSocketClose);
    command(228, messageSocketReset);
    command(229, messageSocketDiscard);
}

void SocketData::addTransfer() {
    SyscallTable& syscalls = device_.syscalls;
    addReader(238, [this](size_t most) { return SocketRead(current(), most); });
    addReader(14, [this](size_t most) { return SocketPeek(current(), most); });
    add(239, [this](Syscall& call) { SocketWrite(current(), call.ArgString(0)); });
    add(240, [this](Syscall&) { SocketSend(current()); });
    syscalls.getter(189, [this] {
        std::lock_guard lock(device_.mutex);
        return uint8_t(!SocketNextDatagram(current()));
    });
    syscalls.getter(241, [this] { return inHand(current()).left; });

    add(236, [this](Syscall&) {
        if (current().httpMode) return;
        network_.table.clearReceived(current());
        network_.table.endings.wasUsed(current());
        inHand(current()).left = 0;
    });
    add(237, [this](Syscall&) {
        if (!current().inUse()) buffers_.BufferClear(buffer(SocketBuffer::transmit));
    });
    add(243, [this](Syscall& call) {
        if (current().httpMode || network_.table.endings.answersNobody(current())) return;
        current().roomThreshold = call.ArgWord(0);
        current().roomArmed = device_.machine.event().code == eventSocketRoom ? Socket::waits : Socket::armed;
        network_.table.endings.roomWanted(current());
        device_.wakeMainLoop();
    });
}

void SocketData::addBufferAccess() {
    // What is on its way to a peer stays until the peer has it.
    auto takeUnsent = [this](SocketBuffer kind, size_t most) {
        const Socket& socket = current();
        const bool isConnected = socket.protocol == tcpSocket && socket.inUse();
        const bool isOnItsWay = isConnected && (buffers_.BufferPendingRead(buffer(kind)) || socket.repeated);
        return socket.httpMode || isOnItsWay ? std::string() : buffers_.take(buffer(kind), most);
    };
    addReader(637, [=](size_t most) { return takeUnsent(SocketBuffer::transmit, most); });
    addReader(643, [=](size_t most) { return takeUnsent(SocketBuffer::combined, most); });
    addReader(640, [this](size_t most) { return buffers_.take(buffer(SocketBuffer::reply), most); });

    auto appender = [&](uint32_t number, SocketBuffer kind) {
        add(number, [=, this](Syscall& call) {
            buffers_.BufferWrite(buffer(kind), bytesOf(call.ArgString(0)));
            buffers_.BufferCommitWrite(buffer(kind));
            device_.wakeMainLoop();
        });
    };
    appender(639, SocketBuffer::command);
    appender(641, SocketBuffer::variables);
    appender(642, SocketBuffer::combined);
    add(638, [this](Syscall& call) {
        if (current().protocol != tcpSocket || current().httpMode) return;
        buffers_.BufferWrite(buffer(SocketBuffer::receive), bytesOf(call.ArgString(0)));
        buffers_.BufferCommitWrite(buffer(SocketBuffer::receive));
        device_.wakeMainLoop();
    });
    add(81, [this](Syscall& call) {
        dropDatagram(current()); // the rest of it is in the buffer that received it
        call.SetResultByte(1, buffers_.redirect(current().number, call.ArgByte(0)));
    });
}
