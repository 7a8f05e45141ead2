#pragma once
// When a connection ends that its peer has left.
//
// The peer's end comes right behind its data, and the application needs time for that. So one follows the other:
//
//   1. The application reads what the peer has sent. Only then it hears SOCK_PEER_CLOSED, and may answer that too.
//   2. When none of its handlers is at work for the connection any more, the device ends it, and the application hears
//      SOCK_CLOSED. After a reset it hears only that, also no sooner.
//   3. The next peer gets the socket when the handlers that worked for the last one have ended.
//
// But a handler may never read the rest, or wait for just this end. So 1 and 2 each also come when the handlers have
// left the socket alone for half a second, and sooner, after 50 ms, when they ask how it stands all the time. Who goes
// on asking after 2 works for the next peer from then on. Nothing waits after sock.timeout, or after a sock.close that
// is not itself the answer to a state.
//
// Only time in which the handlers had a turn counts. It doesn't while one calculates, while something waits to be sent,
// or while they wait for another socket. When that one's handler keeps them from coming, five seconds are enough: it
// may wait for them. It is 50 ms for a socket that accepts nobody: the handler has called a server with it, and may
// wait for that one's end.

#include "simulator/device/events.h"
#include "simulator/network/socket.h"
#include "simulator/ports/buffers.h"

#include <array>
#include <cstdint>

class Device;

// All of it is called with the device's mutex held.
class Endings {
public:
    explicit Endings(Device& device);

    // 1: has the application read what has come, as far as it wants it?
    bool isRead(const Socket& socket) const;
    // 2: may the device end the connection?
    bool mayEnd(const Socket& socket) const;
    // For a moment the answer waits for the end, to go in one segment with it. A peer that closes its socket between
    // the two may miss the end, and the socket stays busy until it comes again.
    bool holdsAnswer(const Socket& socket) const;
    // 3: is a handler for the last connection at work?
    bool isStillHandled(const Socket& socket) const;
    // What the handler that runs would write is for somebody who has gone, and the next one would get it.
    bool answersNobody(const Socket& socket);
    // What waits to be sent, as that handler sees it. A loop that fills the buffer ends also when nobody gets any of
    // it, and so does one that waits for room.
    uint32_t unsent(const Socket& socket);
    // Not only by somebody who has gone.
    bool isRoomWanted(const Socket& socket) const;

    // What happens to the connection.
    void begin(const Socket& socket); // also in place of one that lasts
    void peerLeft(const Socket& socket);
    void told(const Socket& socket);   // the application hears SOCK_PEER_CLOSED
    void letEnd(const Socket& socket); // whatever the handlers do

    // What the application does.
    void wasUsed(const Socket& socket); // it has read or written, or something has come for it
    void wroteToNobody(const Socket& socket, size_t count);
    void wasRead(const Socket& socket);
    void wasAsked(const Socket& socket);   // how it stands, or whether something has come
    void waitsForRoom();                   // the handler that runs, at another socket
    void roomWanted(const Socket& socket); // its event shall come
    void nextWanted(const Socket& socket); // its handlers go on with the next connection

    // Once the rules of their events are complete.
    void watchHandlers(Sockets& sockets);

private:
    enum Kind : uint8_t { data, command, room, kinds };
    struct Connection {
        uint32_t number = 1;                    // counted
        std::array<uint32_t, kinds> handlers{}; // the number of the connection that each works for; 0: it doesn't run
        uint32_t roomFor = 0;                   // the number of the one that waits for room; 0: none

        bool isFresh = false;    // the peer has left since the last tick
        bool isNews = false;     // the handler for states has yet to hear of it, or to end
        bool isRestLeft = false; // nobody will read what there is
        bool isLetEnd = false;

        uint32_t unheard = 0;      // bytes that its handlers have written for nobody
        uint8_t roomQuestions = 0; // since then

        uint16_t quiet = 0; // for how long the handlers have left the socket alone
        // Since the last tick:
        bool hadTurn = false;
        uint8_t questions = 0;
        bool asksOthers = false; // the handler for this socket, how another one stands
    };

    Connection* servedBy(const Event& event); // null: its handler is for no socket
    uint32_t* running(const Socket& socket);  // its entry in `handlers`; null: it is not for this socket
    void watch(Kind kind, EventRules& rules, Sockets& sockets);
    void watchStates(EventRules& rules);
    void tick(const Socket& socket);

    Device& device_;
    const BufferMemory& buffers_;
    std::array<Connection, socketCount> connections_;
    // Since the last tick, which may have come late, and right behind the one before:
    bool isRoomAwaited_ = false;
    uint32_t turns_ = 0; // a bit for each event whose handler has gone on behind a doevents
};
