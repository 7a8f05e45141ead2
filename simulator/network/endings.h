#pragma once
// When a connection may end that its peer has ended. What the peer sent before is read first, and answered: the end
// waits while one of the application's handlers is at work for the socket, or has something left to read, and until
// the handler for states has learnt of it, which may give the answer.
//
// It doesn't wait for a handler that had room to answer and still left everything alone. Nor does it wait for one that
// has nothing left to do and stands in a doevents, for that one may wait for just this end.

#include "simulator/device/events.h"
#include "simulator/network/socket.h"
#include "simulator/ports/buffers.h"

#include <array>
#include <cstdint>
#include <optional>

class Device;

// All of it is called with the device's mutex held.
class Endings {
public:
    explicit Endings(Device& device);

    bool mayEnd(const Socket& socket) const;
    // For a moment the answer waits for the end, to go in one segment with it. A peer that closes its socket between
    // the two may miss the end, and the socket stays busy until it comes again.
    bool holdsAnswer(const Socket& socket) const;
    // A handler for the last connection's data stands in a doevents. Its answer would go to whoever comes next.
    bool isStillHandled(const Socket& socket) const;
    // It is busy, but whoever calls now need not be refused.
    bool isFreeSoon(const Socket& socket) const;

    void begin(const Socket& socket);      // a new connection
    void peerClosed(const Socket& socket); // and the application is told so
    void wasUsed(const Socket& socket);    // its data has come, was read or written
    void nextWanted(const Socket& socket); // a handler has gone on reading behind the end, and serves who comes next
    void roomWanted(const Socket& socket); // the application has asked for its event
    void stateAsked(const Socket& socket); // by the application
    void letEnd(const Socket& socket);     // whatever the handlers do
    // Once the rules of their events are complete.
    void watchHandlers(std::array<Socket, 16>& sockets);

private:
    enum Kind : uint8_t { data, command, room, kinds };
    struct Handling {
        bool hasBegun = false;   // and not ended
        bool isAtWork = false;   // running, or in a doevents, where it may wait for room to answer
        bool isHeldUp = false;   // it stands in a doevents, or can't come because the one for another socket does
        bool isIdle = false;     // it had room to answer when it began or went on, and has not used the socket since
        bool isAloof = false;    // the same since it began
        bool leavesRest = false; // it won't read what there is
    };
    struct Connection {
        std::array<Handling, kinds> handlings;
        bool isAwaited = false;               // the application asks for the state in one doevents after the other
        std::optional<uint32_t> askedIn = {}; // the number of the last one
        bool isLetEnd = false;
        bool isNews = false;    // for the handler for states, which may answer
        bool isFresh = false;   // the peer has closed it since the last tick
        uint16_t questions = 0; // for the state, since the socket was used and without a doevents in between
    };

    void watch(Kind kind, EventRules& rules, std::array<Socket, 16>& sockets);
    void watchNews(EventRules& rules, std::array<Socket, 16>& sockets);
    bool isDone(const Socket& socket, Kind kind) const;
    bool hasRoom(const Socket& socket) const;
    void forgetQuestions(uint8_t socket);

    Device& device_;
    const BufferMemory& buffers_;
    std::array<Connection, 16> connections_;
};
