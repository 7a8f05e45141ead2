#include "simulator/network/endings.h"

#include "simulator/device/device.h"

namespace {

constexpr std::array<EventCode, 3> events{eventSocketData, eventSocketCommand, eventSocketRoom};

}

Endings::Endings(Device& device) : device_(device), buffers_(device.part<BufferMemory>()) {}

bool Endings::mayEnd(const Socket& socket) const {
    bool isServed = socket.httpMode; // by the web server, which closes it
    const Connection& connection = connections_[socket.number];
    return isServed || connection.isLetEnd ||
           (!connection.isNews && isDone(socket, data) && isDone(socket, command) && isDone(socket, room));
}

bool Endings::holdsAnswer(const Socket& socket) const {
    return socket.state == SocketState::peerClosed && connections_[socket.number].isFresh && !mayEnd(socket);
}

bool Endings::isStillHandled(const Socket& socket) const {
    const auto& handlings = connections_[socket.number].handlings;
    return handlings[data].hasBegun || handlings[command].hasBegun;
}

bool Endings::isFreeSoon(const Socket& socket) const {
    if (socket.state == SocketState::peerClosed) return connections_[socket.number].isNews || mayEnd(socket);
    return socket.state == SocketState::lastAck || socket.state == SocketState::closed ||
           socket.state == SocketState::idle;
}

bool Endings::isDone(const Socket& socket, Kind kind) const {
    const Connection& connection = connections_[socket.number];
    const Handling& handling = connection.handlings[kind];
    if (!device_.image.handlers[events[kind]].present) return true;
    if (handling.isAtWork) return kind == room && !socket.inUse();
    if (kind == room) return true;
    bool comes = kind == command || (socket.dataNotices && !buffers_.redirection(socket.number));
    auto buffer = kind == command ? SocketBuffer::command : SocketBuffer::receive;
    if (!comes || !buffers_.BufferLength(buffers_.of(socket.number, buffer))) return true;
    return handling.leavesRest || (handling.isHeldUp && connection.isAwaited);
}

bool Endings::hasRoom(const Socket& socket) const {
    return !socket.inUse() || !buffers_.written(buffers_.of(socket.number, SocketBuffer::transmit));
}

void Endings::begin(const Socket& socket) {
    forgetQuestions(socket.number);
    connections_[socket.number].isLetEnd = false;
    connections_[socket.number].isNews = false;
}

void Endings::peerClosed(const Socket& socket) {
    connections_[socket.number].isNews = device_.image.handlers[eventSocketState].present;
    connections_[socket.number].isFresh = true;
}

void Endings::forgetQuestions(uint8_t socket) {
    connections_[socket].isAwaited = false;
    connections_[socket].askedIn.reset();
}

void Endings::wasUsed(const Socket& socket) {
    connections_[socket.number].questions = 0;
    for (Handling& handling : connections_[socket.number].handlings)
        handling.isIdle = handling.isAloof = handling.leavesRest = false;
}

void Endings::nextWanted(const Socket& socket) {
    for (Handling& handling : connections_[socket.number].handlings)
        handling.hasBegun = false;
}

void Endings::roomWanted(const Socket& socket) { connections_[socket.number].handlings[room].isAtWork = true; }

void Endings::stateAsked(const Socket& socket) {
    if (socket.state != SocketState::peerClosed && socket.state != SocketState::closed) return;
    Connection& connection = connections_[socket.number];
    uint32_t now = device_.machine.doEventsCount();
    if (connection.askedIn == now - 1) connection.isAwaited = true;
    // In a loop without doevents nothing else can happen.
    constexpr uint16_t mostQuestions = 1000;
    connection.questions =
        connection.askedIn == now && hasRoom(socket) ? uint16_t(connection.questions + 1) : uint16_t(0);
    if (connection.questions == mostQuestions) connection.isLetEnd = true;
    connection.askedIn = now;
}

void Endings::letEnd(const Socket& socket) { connections_[socket.number].isLetEnd = true; }

void Endings::watchHandlers(std::array<Socket, 16>& sockets) {
    for (Kind kind : {data, command, room})
        watch(kind, device_.eventRules[events[kind]], sockets);
    watchNews(device_.eventRules[eventSocketState], sockets);
    device_.hooks.application.push_back([this] {
        std::lock_guard lock(device_.mutex);
        connections_ = {};
    });
    device_.hooks.tick.push_back([this] {
        std::lock_guard lock(device_.mutex);
        for (Connection& connection : connections_)
            connection.isFresh = false;
    });
}

void Endings::watchNews(EventRules& rules, std::array<Socket, 16>& sockets) {
    auto isOver = [this](const Event& event) {
        std::lock_guard lock(device_.mutex);
        if (event.parameters[1] != codePeerClosed) return;
        connections_[event.object()].isNews = false;
        device_.wakeMainLoop();
    };
    rules.refused = isOver;
    rules.paused = [=, this, &sockets](const Event& event) {
        std::lock_guard lock(device_.mutex);
        if (hasRoom(sockets[event.object()])) isOver(event);
    };
    rules.end = [isOver, end = rules.end](const Event& event) {
        isOver(event);
        return end(event);
    };
}

void Endings::watch(Kind kind, EventRules& rules, std::array<Socket, 16>& sockets) {
    auto handlingOf = [this, kind](const Event& event) -> Handling& {
        return connections_[event.object()].handlings[kind];
    };
    rules.begin = [=, this, &sockets, begin = rules.begin](const Event& event) {
        std::lock_guard lock(device_.mutex);
        Turn turn = begin(event);
        bool hadRoom = hasRoom(sockets[event.object()]);
        bool runs = turn.action == Turn::runHandler;
        handlingOf(event) = {.hasBegun = runs, .isAtWork = runs, .isIdle = hadRoom, .isAloof = hadRoom};
        return turn;
    };
    rules.refused = [=, this, refused = rules.refused](const Event& event) {
        std::lock_guard lock(device_.mutex);
        handlingOf(event).isHeldUp = true;
        refused(event);
    };
    rules.paused = [=, this](const Event& event) {
        std::lock_guard lock(device_.mutex);
        Handling& handling = handlingOf(event);
        handling.isHeldUp = true;
        handling.isAtWork = !handling.isIdle;
    };
    rules.resumed = [=, this, &sockets](const Event& event) {
        std::lock_guard lock(device_.mutex);
        Handling& handling = handlingOf(event);
        handling.isAtWork = true;
        handling.isHeldUp = false;
        handling.isIdle = hasRoom(sockets[event.object()]);
    };
    rules.end = [=, this, &sockets, end = rules.end](const Event& event) {
        std::lock_guard lock(device_.mutex);
        Handling& handling = handlingOf(event);
        forgetQuestions(event.object());
        handling.hasBegun = false;
        handling.leavesRest = handling.isAloof;
        handling.isAtWork = kind == room && sockets[event.object()].roomArmed && !handling.isAloof;
        return end(event);
    };
}
