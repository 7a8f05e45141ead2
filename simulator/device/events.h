#pragma once
// Events: how the device calls the application. A service family posts an event; the machine takes it from the ring and
// runs the application's handler for its code.

#include <array>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <span>

enum EventCode : uint8_t {
    eventStart = 1,
    eventTimer = 2,
    eventSocketCommand = 3,  // socket
    eventSocketData = 4,     // socket
    eventSocketState = 5,    // socket, state code
    eventSocketOverflow = 6, // socket
    eventLinkChange = 7,
    eventLampPatternDone = 8, // channel
    eventSerialEscape = 9,    // port
    eventSerialData = 10,     // port
    eventSerialRoom = 11,     // port
    eventSerialOverflow = 12, // port
    eventSocketRoom = 13,     // socket
    eventDoEventsEnd = 15,
    eventButtonReleased = 16, // half-seconds since the last button event
    eventBuzzerPatternDone = 17,
    eventSocketMessage = 18, // byte count, high byte first
    eventInputLines = 19,    // mask
    eventKeypad = 20,        // keypad event, key
    eventKeypadOverflow = 21,
    eventWireless = 22,        // 1 parameter
    eventSocketVariables = 24, // socket
    eventConnectionData = 25,  // connection record
    eventConnectionState = 26, // connection record, state
    eventConnectionRoom = 27,  // connection record
    eventButtonPressed = 31,   // half-seconds since the last button event
};

struct Event {
    uint8_t code = 0; // 1 to 31
    uint8_t count = 0;
    std::array<uint8_t, 7> parameters{};
    uint8_t object() const { return parameters[0]; } // the socket, port or record, where there is one
};

constexpr uint8_t socketCount = 16; // simulator.kph tells it to applications

// The objects that system calls work on. Events select them, and a doevents restores them.
struct Selection {
    uint8_t socket = 0;
    uint8_t serialPort = 0; // 0 to 3
    uint8_t lampChannel = 0;
    uint8_t connection = 0; // 0 to 254
};

// 256 bytes; an event takes one for its code (bits 0 to 4) and its count of parameters (bits 5 to 7), and one for each
// parameter: 45 03 80 is event 5 of socket 3 with state 80.
class EventRing {
public:
    bool post(uint8_t code, std::span<const uint8_t> parameters); // false: no room, nothing has changed
    std::optional<Event> take();
    bool empty() const;
    void clear();

private:
    mutable std::mutex mutex_;
    std::array<uint8_t, 256> slots_{};
    uint8_t read_ = 0, write_ = 0;
    size_t used_ = 0;
};

// One-byte requests to the main loop: the high nibble is the kind, the low one an object's number.
enum MessageKind : uint8_t {
    messageHalfSecond = 0x10,
    messageNetworkTimer = 0x20, // every tick that finds the last one handled
    messageButtonPressed = 0x40,
    messageNextHopResolved = 0x50,
    messageSocketSend = 0x70,
    messageSocketConnect = 0x80,
    messageSocketClose = 0x90,
    messageSocketReset = 0xA0,
    messageSocketDiscard = 0xB0,
    messageMachineStopped = 0xC0,
    messageButtonReleased = 0xD0,
};
static_assert(socketCount <= 16, "The number of a socket must fit into the low nibble of a message.");

class MessageQueue {
public:
    bool post(uint8_t message); // false: the queue is full
    uint8_t take();             // 0: empty

private:
    std::mutex mutex_;
    std::array<uint8_t, 256> slots_{}; // 0: free
    uint8_t read_ = 0, write_ = 0;
};

// What the machine does with an event that its family has looked at.
struct Turn {
    enum Action {
        runHandler,   // the application's handler, if it has one; then the event has ended
        end,          // no handler: the event has ended
        drop,         // nothing more happens
        runProcedure, // the code at `procedure`; then the event has ended
    };
    Action action = runHandler;
    std::array<uint8_t, 2> argument{}; // for the handler's argument variable
    uint8_t argumentSize = 0;
    uint32_t procedure = 0;
    bool keepRegisters = false; // a procedure that goes on with what the last one left in them

    static Turn handler() { return {}; }
    static Turn handler(uint8_t first) { return {.argument = {first, 0}, .argumentSize = 1}; }
    static Turn handler(uint8_t first, uint8_t second) { return {.argument = {first, second}, .argumentSize = 2}; }
};

// How a family takes part in the events that it posts. All run on the machine's thread; each may be missing.
struct EventRules {
    // The event's turn has come: select its object, tell what to do.
    std::function<Turn(const Event&)> begin;
    // It has ended, with or without handler: let its source post again. True: begin it once more.
    std::function<bool(const Event&)> end;
    // It was dropped, because its handler still waits in a doevents: let its source post again later.
    std::function<void(const Event&)> refused;
    // The flag that says so, where it is not one for the whole event code.
    std::function<bool*(const Event&)> busy;
    // The handler goes on behind its doevents.
    std::function<void(const Event&)> resumed{};
};
