#pragma once
// A socket of the device's TCP/IP stack: what the application has set, and the connection.

#include "simulator/device/events.h"
#include "system/big_endian.h"
#include "system/network.h"

#include <array>
#include <cstdint>
#include <string>

enum NetworkInterface : uint8_t {
    noInterface,
    interfaceNet,   // "NET", Ethernet
    interfaceWln,   // "WLN", wireless: only a name here
    interfacePpp,   // "PPP", on a serial port
    interfacePppoe, // "PPPoE"
};
constexpr uint8_t interfaceBit(uint8_t interface) { return interface ? uint8_t(1 << (interface - 1)) : 0; }

enum SocketProtocol : uint8_t { udpSocket, tcpSocket, rawSocket };

enum class SocketState : uint8_t {
    idle,
    closed, // until the application has been told
    synReceived,
    established, // the only one of UDP and raw sockets that are in use
    peerClosed,
    synSent,
    lastAck,         // closed by the peer and by the device
    finSent,         // closed by the device
    finAcknowledged, // and the peer knows it
    arpPending,      // looking for the next hop
};

// How a connection stands, for the application. The top three bits tell the stage.
enum StateCode : uint8_t {
    codeClosedByPeer = 0x01,
    codeClosedByDevice = 0x02,
    codeResetByPeer = 0x03, // to 0x08, by the state
    codeReset = 0x09,
    codeNoAnswer = 0x0A, // to 0x0E, by the state
    codeTcpIdle = 0x0F,
    codeBadAcknowledgement = 0x10,
    codeDiscarded = 0x11,
    codeNoAcknowledgement = 0x12,
    codeNoNextHop = 0x14,
    codeIdle = 0x15,
    codeResolving = 0x20,
    codeIncoming = 0x40,
    codeConnecting = 0x60,
    codeConnectedByPeer = 0x80,
    codeConnected = 0x81,
    codePeerClosed = 0xA0,
    codeClosing = 0xC0,
};

// What the web server knows about a request and its answer. Every new connection begins with all of it cleared.
struct HttpState {
    enum class Part : uint8_t { keyword, value, rest, query, bodyStart, body };
    Part part = Part::keyword; // of the request: what its next byte belongs to
    std::string text;          // what has come of a keyword or value
    uint8_t keyword = 0;       // the one that the value belongs to
    bool isPost = false;
    uint32_t bodyLeft = 0;
    bool copyIsCurrent = false; // the browser has the file, and it has not changed

    bool responding = false; // the response's header is written
    uint8_t contentType = 0;
    bool isCompressed = false;
    uint32_t page = 0; // where the file begins in the application's image; 0: there is none
    uint16_t pageSize = 0, position = 0;
    bool pageRuns = false; // the page's code: what it writes becomes part of the page
    bool proxyEndWritten = false;
    bool hasEnded = false;
};

// Stands before each datagram in a receive buffer, and in the transmit buffer of a socket that sends datagrams.
#pragma pack(push, 1)
struct DatagramHeader {
    static constexpr uint8_t broadcast = 0x80; // in `interface`

    uint16_t length = 0;  // of the data
    uint8_t toSender = 0; // transmit: 1 goes to the address in here instead of the socket's peer
    network::MacAddress mac{};
    Big32 ip{};
    uint8_t reserved = 0;
    uint16_t port = 0; // raw: the EtherType
    uint8_t interface = 0;
    uint8_t reserved2 = 0;
};
#pragma pack(pop)
static_assert(sizeof(DatagramHeader) == 18);

struct Socket {
    uint8_t number = 0;

    // Settings. Flags are 0 or 1.
    uint8_t protocol = udpSocket;
    uint8_t acceptBroadcasts = 0;
    uint8_t broadcastTarget = 0;
    uint32_t targetIp = 0;
    uint16_t targetPort = 0;
    uint16_t requestedLocalPort = 0; // 0: the stack chooses
    uint8_t targetInterface = interfaceNet;
    uint8_t interfaces = interfaceBit(interfaceNet); // on which connections are accepted
    uint16_t idleTimeout = 0;                        // half-seconds; 0: none
    uint8_t reconnectionMode = 0;                    // who may take over the socket while it is in use
    uint8_t incomingMode = 0;                        // who may connect: 0 nobody, 1 the target, 2 its IP address, 3 all
    std::string listeningPorts, httpPorts;           // "80, 8080"
    network::MacAddress macFilter{};                 // who may connect to a raw socket
    uint8_t doNotStore = 0;
    uint8_t messageMode = 0;    // TCP: each arrival is announced, and sent is all or nothing
    uint8_t inbandCommands = 0; // TCP: commands between the data, begun by the escape character
    uint8_t escapeCharacter = 255, endCharacter = 13;

    // Events, and whether each may be posted. One that waits may be again after the next tick, or, for room, when the
    // handler that has asked for it has ended; one that was refused, when the handler that stood in a doevents has. One
    // that is late was posted before this connection began, and comes again behind the news of it.
    static constexpr uint8_t armed = 1, waits = 2, refused = 3, late = 4;
    uint8_t dataNotices = 1;
    uint8_t dataArmed = 0, commandArmed = 0, overflowArmed = 0, variablesArmed = 0, roomArmed = 0;
    uint32_t roomThreshold = 0; // bytes left to send

    // The connection.
    SocketState state = SocketState::idle;
    uint8_t stateCode = 0;
    uint8_t untoldState = 0;   // the application has yet to hear of it
    bool connectWaits = false; // asked for; it begins when the socket is idle
    uint8_t interface = interfaceNet;
    network::MacAddress remoteMac{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF};
    uint32_t remoteIp = 0, nextHop = 0;
    uint16_t remotePort = 0, localPort = 0; // raw sockets: the EtherType
    uint8_t broadcastConnection = 0;
    uint16_t idleTime = 0;              // half-seconds
    uint8_t countdown = 0, retries = 0; // ticks until the last packet is repeated; 0: no need

    // TCP. The bytes read from the transmit buffer but not released are those in flight.
    uint32_t sendNext = 0, sendUnacknowledged = 0, receiveNext = 0;
    uint32_t peerStart = 0;  // sequence number of the peer's SYN
    uint32_t roomEnd = 0;    // the peer may send data up to here
    uint32_t earlyEnd = 0;   // data up to here has come too early, and has to come again
    uint32_t repeated = 0;   // so much of what comes next was sent before, and may have arrived
    uint32_t peerWindow = 0; // what is left of it
    uint16_t ownMss = 0, peerMss = 0;
    bool zeroWindow = false;
    bool windowUpdatePending = false; // the peer knows of little room
    bool keepsPort = false;           // the next SYN comes from the port of the last one
    bool finWasSent = false;
    uint32_t finSequence = 0;
    enum class Inband : uint8_t { data, escape, command } inband = Inband::data;
    bool commandOverflow = false;
    bool escapePending = false; // the second half of a doubled escape character

    uint8_t httpMode = 0;
    uint8_t proxyOutput = 0; // a response ends with a marker, and the connection goes on
    HttpState http;
    uint32_t codePage = 0;     // whose code has run last, maybe for a connection that has ended
    bool pageWaits = false;    // in a doevents
    bool pageCodeRuns = false; // or waits, maybe for a connection that has ended

    bool inUse() const { return state != SocketState::idle && state != SocketState::closed; }
    bool isEstablished() const { return state == SocketState::established; }
    bool isClosedByPeer() const { return state == SocketState::peerClosed || state == SocketState::lastAck; }
    static constexpr uint8_t repetitionTime = 200; // ticks
    void ArmRetransmission() { countdown = repetitionTime, retries = 0; }
};
using Sockets = std::array<Socket, socketCount>;
