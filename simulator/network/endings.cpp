#include "simulator/network/endings.h"

#include "simulator/device/device.h"

#include <algorithm>
#include <utility>

namespace {

constexpr std::array<EventCode, 3> events{eventSocketData, eventSocketCommand, eventSocketRoom};

// What a tick counts, of what is waited for: half a second, 50 ms or five seconds.
constexpr uint16_t patience = 500, turn = 10, waitingTurn = 100, heldUp = 1;
constexpr uint8_t manyQuestions = 10; // A loop that waits asks that often between two ticks.

}

Endings::Endings(Device& device) : device_(device), buffers_(device.part<BufferMemory>()) {}

// The steps.

bool Endings::isRead(const Socket& socket) const {
    auto isLeft = [&](Kind kind, SocketBuffer buffer) {
        return device_.image.handlers[events[kind]].present &&
               buffers_.BufferLength(buffers_.of(socket.number, buffer));
    };
    const Connection& connection = connections_[socket.number];
    bool hasDataEvents = socket.dataNotices && !buffers_.redirection(socket.number);
    return socket.httpMode || connection.isRestLeft || connection.isLetEnd ||
           !((hasDataEvents && isLeft(data, SocketBuffer::receive)) || isLeft(command, SocketBuffer::command));
}

bool Endings::mayEnd(const Socket& socket) const {
    const Connection& connection = connections_[socket.number];
    auto isAtWork = [&](Kind kind) { return connection.handlers[kind] == connection.number; };
    bool isFillingRoom = isAtWork(room) || connection.roomFor == connection.number;
    bool isHandled = isAtWork(data) || isAtWork(command) || (isFillingRoom && socket.inUse());
    bool isServed = socket.httpMode; // by the web server, which closes it
    return isServed || connection.isLetEnd || (!connection.isNews && !isHandled && isRead(socket));
}

bool Endings::holdsAnswer(const Socket& socket) const {
    return socket.state == SocketState::peerClosed && connections_[socket.number].isFresh && !mayEnd(socket);
}

bool Endings::isStillHandled(const Socket& socket) const {
    const Connection& connection = connections_[socket.number];
    auto isForLast = [&](uint32_t handler) { return handler && handler <= connection.number; };
    return isForLast(connection.handlers[data]) || isForLast(connection.handlers[command]) || socket.pageCodeRuns;
}

// A socket that accepts nobody keeps what is written for the next connection that it makes. Of pages, the web server
// knows who gets them.
bool Endings::answersNobody(const Socket& socket) {
    const Event& event = device_.machine.event();
    const bool isPage = socket.pageCodeRuns && event.code == eventSocketRoom && event.object() == socket.number;
    if (isPage) return !socket.httpMode || !socket.http.pageRuns;
    const uint32_t* handler = running(socket);
    if (!handler || socket.protocol != tcpSocket || !socket.incomingMode) return false;
    bool hasEnded = !socket.inUse() || socket.finWasSent;
    return *handler < connections_[socket.number].number + hasEnded;
}

uint32_t Endings::unsent(const Socket& socket) {
    const BufferHandle buffer = buffers_.of(socket.number, SocketBuffer::transmit);
    const uint32_t written = buffers_.written(buffer);
    if (!answersNobody(socket)) {
        if (written) waitsForRoom();
        return written;
    }
    // Who asks so often without writing waits for room.
    Connection& connection = connections_[socket.number];
    if (++connection.roomQuestions >= manyQuestions) connection.unheard = connection.roomQuestions = 0;
    const bool isOnItsWay = socket.inUse() && socket.finWasSent; // to the handler's own peer
    return std::min(connection.unheard + (isOnItsWay ? written : 0), buffers_.BufferCapacity(buffer));
}

bool Endings::isRoomWanted(const Socket& socket) const {
    return !socket.incomingMode || connections_[socket.number].roomFor >= connections_[socket.number].number;
}

// What happens.

void Endings::begin(const Socket& socket) {
    Connection& connection = connections_[socket.number];
    connection = {.number = connection.number + 1, .handlers = connection.handlers, .roomFor = connection.roomFor};
}

void Endings::peerLeft(const Socket& socket) { connections_[socket.number].isFresh = true; }

void Endings::told(const Socket& socket) {
    connections_[socket.number].isNews = device_.image.handlers[eventSocketState].present;
}

void Endings::letEnd(const Socket& socket) { connections_[socket.number].isLetEnd = true; }

// What the application does.

Endings::Connection* Endings::servedBy(const Event& event) {
    return std::ranges::find(events, event.code) == events.end() ? nullptr : &connections_[event.object()];
}

uint32_t* Endings::running(const Socket& socket) {
    Connection* served = servedBy(device_.machine.event());
    if (served != &connections_[socket.number]) return nullptr;
    auto kind = std::ranges::find(events, device_.machine.event().code) - events.begin();
    uint32_t& handler = served->handlers[size_t(kind)];
    return handler ? &handler : nullptr;
}

void Endings::wasUsed(const Socket& socket) { connections_[socket.number].quiet = 0; }

void Endings::wroteToNobody(const Socket& socket, size_t count) {
    const uint32_t most = buffers_.BufferCapacity(buffers_.of(socket.number, SocketBuffer::transmit));
    Connection& connection = connections_[socket.number];
    if (!count || connection.unheard >= most) return;
    connection.unheard = uint32_t(std::min<size_t>(connection.unheard + count, most));
    connection.roomQuestions = 0;
}

// Whoever reads what a new peer has sent also answers it.
void Endings::wasRead(const Socket& socket) {
    if (uint32_t* handler = running(socket)) *handler = std::max(*handler, connections_[socket.number].number);
    wasUsed(socket);
}

// Of a socket that is idle, only its own handler can want the next connection.
void Endings::wasAsked(const Socket& socket) {
    uint8_t& questions = connections_[socket.number].questions;
    if (questions < manyQuestions && (socket.state != SocketState::idle || running(socket))) ++questions;
    if (Connection* served = servedBy(device_.machine.event()); served && socket.inUse()) served->asksOthers = true;
}

void Endings::waitsForRoom() {
    Connection* served = servedBy(device_.machine.event());
    if (!served) return;
    served->quiet = 0;
    isRoomAwaited_ = true;
}

void Endings::roomWanted(const Socket& socket) {
    const bool isYetToBegin =
        !socket.inUse() || socket.state == SocketState::arpPending || socket.state == SocketState::synSent;
    connections_[socket.number].roomFor = connections_[socket.number].number + isYetToBegin;
}

void Endings::nextWanted(const Socket& socket) {
    Connection& connection = connections_[socket.number];
    for (uint32_t& handler : connection.handlers)
        if (handler) handler = connection.number + 1;
}

// Time.

void Endings::tick(const Socket& socket) {
    Connection& connection = connections_[socket.number];
    connection.isFresh = false;
    const bool hadTurn = std::exchange(connection.hadTurn, false);
    const bool asksOthers = std::exchange(connection.asksOthers, false);
    const uint8_t questions = std::exchange(connection.questions, uint8_t(0));
    const bool isSending = socket.inUse() && buffers_.written(buffers_.of(socket.number, SocketBuffer::transmit));
    const bool asksOnlyOthers = asksOthers && !questions && isRead(socket); // from where the answer has to come
    if (isSending || asksOnlyOthers) return wasUsed(socket);

    const bool isOver = socket.state == SocketState::idle;
    if (!isOver && socket.state != SocketState::peerClosed && socket.state != SocketState::closed) return;
    // Another socket's handler keeps the one for its data from coming. If that has called a server, it may wait for
    // just this one's end.
    const bool isHeldUp = socket.dataArmed == Socket::refused && turns_ && !isRoomAwaited_;
    const bool isAwaited = isHeldUp && !socket.incomingMode && turns_ >> eventSocketData & 1;
    if (questions == manyQuestions || isAwaited)
        connection.quiet += waitingTurn;
    else if (questions || (hadTurn && !isOver))
        connection.quiet += turn;
    else if (isHeldUp)
        connection.quiet += heldUp;
    if (connection.quiet < patience) return;

    connection.quiet = 0;
    if (isOver)
        nextWanted(socket);
    else if (socket.untoldState == codePeerClosed && !connection.isRestLeft)
        connection.isRestLeft = true;
    else
        connection.isLetEnd = true;
}

void Endings::watchHandlers(Sockets& sockets) {
    for (Kind kind : {data, command, room})
        watch(kind, device_.eventRules[events[kind]], sockets);
    watchStates(device_.eventRules[eventSocketState]);
    device_.hooks.application.push_back([this] {
        std::lock_guard lock(device_.mutex);
        connections_ = {};
    });
    device_.hooks.tick.push_back([&, this] {
        std::lock_guard lock(device_.mutex);
        for (const Socket& socket : sockets)
            tick(socket);
        isRoomAwaited_ = false;
        turns_ = 0;
    });
    for (EventRules& rules : device_.eventRules)
        rules.resumed = [this](const Event& event) {
            std::lock_guard lock(device_.mutex);
            turns_ |= 1u << event.code;
            if (Connection* served = servedBy(event)) served->hadTurn = true;
        };
}

void Endings::watch(Kind kind, EventRules& rules, Sockets& sockets) {
    rules.begin = [=, this, &sockets, begin = rules.begin](const Event& event) {
        std::lock_guard lock(device_.mutex);
        Turn turn = begin(event);
        Connection& connection = connections_[event.object()];
        connection.handlers[kind] = turn.action == Turn::runHandler ? connection.number : 0;
        if (kind == room && !sockets[event.object()].roomArmed) connection.roomFor = 0;
        connection.hadTurn = true;
        return turn;
    };
    rules.end = [=, this, end = rules.end](const Event& event) {
        std::lock_guard lock(device_.mutex);
        Connection& connection = connections_[event.object()];
        connection.handlers[kind] = 0;
        if (!std::ranges::max(connection.handlers)) connection.unheard = 0;
        return end(event);
    };
}

void Endings::watchStates(EventRules& rules) {
    rules.end = [this, end = rules.end](const Event& event) {
        std::lock_guard lock(device_.mutex);
        if (event.parameters[1] == codePeerClosed) connections_[event.object()].isNews = false;
        device_.wakeMainLoop();
        return end(event);
    };
}
