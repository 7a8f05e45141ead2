// The settings of sockets and network interfaces, and what the application can ask about them. What moves data is in
// socket_data.cpp.

#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "simulator/network/dotted_text.h"
#include "simulator/network/network.h"
#include "simulator/network/socket_data.h"
#include "simulator/ports/buffers.h"
#include "system/text.h"

#include <algorithm>
#include <array>
#include <concepts>

namespace {

constexpr size_t longestPortList = 32;
constexpr std::array<std::string_view, 4> interfaceNames{"NET", "WLN", "PPP", "PPPoE"};

// "NET,PPP"
std::string interfaceText(uint8_t interfaces) {
    std::string text;
    for (uint8_t i = 0; i < interfaceNames.size(); ++i)
        if (interfaces >> i & 1) text += (text.empty() ? "" : ",") + std::string(interfaceNames[i]);
    return text;
}

uint8_t parseInterfaces(std::string text) {
    uint8_t interfaces = 0;
    std::ranges::replace(text, ' ', ',');
    for (const std::string& word : text::split(text, ','))
        for (uint8_t i = 0; i < interfaceNames.size(); ++i)
            if (text::lower(word) == text::lower(interfaceNames[i])) interfaces |= uint8_t(1 << i);
    return interfaces;
}

// Joins the system calls to the device. Each runs under the device's mutex and most work on the current socket.
class SocketCalls {
public:
    explicit SocketCalls(Device& device)
        : device_(device), buffers_(device.part<BufferMemory>()), table_(device.part<Network>().table),
          links_(device.part<Network>().links), data_(device.part<SocketData>()) {}

    void addSettings();
    void addPortLists();
    void addState();
    void addBuffers();
    void addNetworkSettings();
    void addAddresses();

private:
    enum When { always, whileClosed };

    template <class Get> void get(uint32_t number, Get value) {
        device_.syscalls.getter(number, [this, value] {
            std::lock_guard lock(device_.mutex);
            return value(current());
        });
    }
    void add(uint32_t number, std::invocable<Syscall&, Socket&> auto handler) {
        device_.syscalls.add(number, [this, handler](Syscall& call) {
            std::lock_guard lock(device_.mutex);
            handler(call, current());
        });
    }
    template <class Value, class Set> void set(uint32_t number, Value maximum, Set change) {
        device_.syscalls.setter<Value>(number, maximum, [this, change](Value value) {
            std::lock_guard lock(device_.mutex);
            change(current(), value);
        });
    }
    template <class Value>
    void property(uint32_t getter, uint32_t setter, Value Socket::* member, Value maximum, When when = always) {
        get(getter, [member](const Socket& socket) { return socket.*member; });
        set(setter, maximum, [member, when](Socket& socket, Value value) {
            if (when == always || !socket.inUse()) socket.*member = value;
        });
    }
    template <class Value> void setting(uint32_t getter, uint32_t setter, Value& place, Value maximum) {
        get(getter, [&place](const Socket&) { return place; });
        set(setter, maximum, [&place](const Socket&, Value value) { place = value; });
    }
    // An address of the device on an interface; it can't change while a socket uses it.
    void address(uint32_t getter, uint32_t setter, uint32_t& place, uint8_t interface) {
        get(getter, [&place](const Socket&) { return network::ipText(place); });
        add(setter, [this, &place, interface](Syscall& call, const Socket&) {
            if (!table_.isInUse(interface)) parseDottedIp(call.ArgString(0), place);
        });
    }

    Socket& current() { return table_.sockets[device_.selected.socket]; }
    BufferHandle of(const Socket& socket, SocketBuffer buffer) const { return buffers_.of(socket.number, buffer); }

    Device& device_;
    BufferMemory& buffers_;
    SocketTable& table_;
    Links& links_;
    SocketData& data_;
};

void SocketCalls::addSettings() {
    constexpr uint8_t flag = 1, anyByte = 255;
    constexpr uint16_t anyWord = 65535;
    property(207, 208, &Socket::protocol, uint8_t(rawSocket), whileClosed);
    property(205, 206, &Socket::acceptBroadcasts, flag);
    property(216, 217, &Socket::broadcastTarget, flag);
    property(214, 215, &Socket::targetPort, anyWord);
    property(190, 191, &Socket::requestedLocalPort, anyWord);
    property(246, 247, &Socket::reconnectionMode, uint8_t(3));
    property(192, 193, &Socket::incomingMode, uint8_t(3));
    property(65, 251, &Socket::messageMode, flag, whileClosed);
    property(38, 39, &Socket::inbandCommands, flag, whileClosed);
    property(40, 41, &Socket::escapeCharacter, anyByte, whileClosed);
    property(42, 43, &Socket::endCharacter, anyByte, whileClosed);
    property(3, 4, &Socket::doNotStore, flag);
    property(244, 245, &Socket::dataNotices, flag);
    property(44, 45, &Socket::proxyOutput, flag);

    get(218, [](const Socket& socket) { return socket.idleTimeout; });
    set(219, anyWord, [](Socket& socket, uint16_t halfSeconds) {
        socket.idleTimeout = halfSeconds;
        socket.idleTime = 0;
    });
    get(530, [](const Socket& socket) { return socket.targetInterface; });
    set(531, uint8_t(interfacePppoe), [this](Socket& socket, uint8_t interface) {
        socket.targetInterface = links_.offered() & interfaceBit(interface) ? interface : uint8_t(noInterface);
    });
    get(46, [](const Socket& socket) { return socket.httpMode; });
    set(47, flag, [](Socket& socket, uint8_t on) {
        if (on) socket.http = {};
        if (on || !socket.inUse()) socket.httpMode = on;
    });
}

void SocketCalls::addPortLists() {
    auto list = [&](uint32_t getter, uint32_t setter, std::string Socket::* member) {
        get(getter, [member](const Socket& socket) { return socket.*member; });
        add(setter,
            [member](Syscall& call, Socket& socket) { socket.*member = call.ArgString(0).substr(0, longestPortList); });
    };
    list(48, 49, &Socket::httpPorts);
    list(210, 211, &Socket::listeningPorts);
}

// In the handler for a datagram the peer is its sender.
void SocketCalls::addState() {
    auto header = [this](const Socket& socket) -> const DatagramHeader* {
        return data_.handlesDatagram(socket) ? &data_.inHand(socket).header : nullptr;
    };
    auto interfaceOf = [](const DatagramHeader& header) {
        return uint8_t(header.interface & ~DatagramHeader::broadcast);
    };
    get(534, [=](const Socket& socket) { return header(socket) ? interfaceOf(*header(socket)) : socket.interface; });
    get(220, [=](const Socket& socket) { return DottedText(header(socket) ? header(socket)->mac : socket.remoteMac); });
    get(221, [=](const Socket& socket) {
        return network::ipText(header(socket) ? uint32_t(header(socket)->ip) : socket.remoteIp);
    });
    get(222, [this](const Socket& socket) {
        return socket.protocol == tcpSocket ? socket.remotePort : data_.inHand(socket).header.port;
    });
    get(223, [=](const Socket& socket) {
        return header(socket) ? uint8_t(header(socket)->interface / DatagramHeader::broadcast)
                              : socket.broadcastConnection;
    });
    get(209, [](const Socket& socket) { return socket.localPort; });
    get(2, [](const Socket& socket) { return socket.idleTime; });
    auto stateOf = [this](const Socket& socket) {
        table_.endings.wasAsked(socket);
        // Who waits for a connection must not take the end of the last one for its failure.
        bool isAhead = socket.connectWaits && device_.machine.event().code != eventSocketState;
        return isAhead ? uint8_t(codeResolving) : socket.stateCode;
    };
    get(224, stateOf);
    get(185, [=](const Socket& socket) { return uint8_t(stateOf(socket) >> 5); });
    get(465, [](const Socket& socket) { return uint8_t(socket.http.isPost); });
}

void SocketCalls::addBuffers() {
    using enum SocketBuffer;
    using Query = uint32_t (BufferMemory::*)(BufferHandle) const;
    constexpr struct {
        uint32_t number;
        SocketBuffer buffer;
        Query query;
    } queries[] = {
        {230, receive, &BufferMemory::BufferCapacity},   {231, transmit, &BufferMemory::BufferCapacity},
        {631, command, &BufferMemory::BufferCapacity},   {632, reply, &BufferMemory::BufferCapacity},
        {633, variables, &BufferMemory::BufferCapacity}, {634, combined, &BufferMemory::BufferCapacity},
        {232, receive, &BufferMemory::unread},           {96, command, &BufferMemory::unread},
        {95, variables, &BufferMemory::unread},          {97, reply, &BufferMemory::written},
        {98, combined, &BufferMemory::written},          {99, reply, &BufferMemory::room},
    };
    for (auto& [number, buffer, query] : queries)
        get(number, [=, this](const Socket& socket) {
            if (buffer == receive) table_.endings.wasAsked(socket);
            return (buffers_.*query)(of(socket, buffer));
        });
    get(233, [this](const Socket& socket) { return table_.endings.unsent(socket); });
    get(235, [this](const Socket& socket) {
        return buffers_.BufferCapacity(of(socket, transmit)) - table_.endings.unsent(socket);
    });
    get(242, [this](const Socket& socket) {
        uint32_t length = table_.endings.unsent(socket);
        bool isDatagram = socket.protocol != tcpSocket && length >= sizeof(DatagramHeader);
        return isDatagram ? length - uint32_t(sizeof(DatagramHeader)) : length;
    });

    add(50, [this](Syscall& call, const Socket& socket) {
        call.SetResultString(0, buffers_.take(of(socket, command), call.ArgStringCapacity(0)));
        table_.endings.wasUsed(socket);
    });
    add(427, [this](Syscall& call, const Socket& socket) {
        call.SetResultString(0, buffers_.peek(of(socket, command), call.ArgStringCapacity(0)));
    });
    add(556, [this](Syscall& call, const Socket& socket) {
        size_t most = std::min(call.ArgByte(0), call.ArgStringCapacity(1));
        call.SetResultString(1, buffers_.take(of(socket, variables), most));
    });
    add(188, [this](Syscall& call, const Socket& socket) {
        call.SetResultString(0, buffers_.peek(of(socket, variables), call.ArgStringCapacity(0)));
    });
    add(51, [this](Syscall& call, const Socket& socket) {
        buffers_.append(of(socket, reply), call.ArgString(0));
        table_.endings.wasUsed(socket);
        device_.wakeMainLoop();
    });
}

void SocketCalls::addNetworkSettings() {
    setting(186, 225, table_.acceptIncoming, uint8_t(1));
    setting(459, 460, links_.pppEnabled, uint8_t(1));
    setting(461, 462, links_.pppPort, uint8_t(3));
    setting(447, 448, links_.pppoeSession, uint16_t(65535));

    get(557, [this](const Socket&) { return interfaceText(links_.offered()); });
    get(532, [](const Socket& socket) { return interfaceText(socket.interfaces); });
    add(533, [this](Syscall& call, Socket& socket) {
        socket.interfaces = parseInterfaces(call.ArgString(0)) & links_.offered();
    });
}

void SocketCalls::addAddresses() {
    address(195, 196, links_.ip, interfaceNet);
    address(199, 200, links_.gateway, interfaceNet);
    address(197, 198, links_.netmask, interfaceNet);
    address(477, 478, links_.pppoeIp, interfacePppoe);
    get(490, [this](const Socket&) { return network::ipText(links_.pppIp); });
    add(491, [this](Syscall& call, const Socket&) {
        if (!links_.pppEnabled && !table_.isInUse(interfacePpp)) parseDottedIp(call.ArgString(0), links_.pppIp);
    });
    get(486, [this](const Socket&) { return DottedText(links_.pppoeServer); });
    add(487, [this](Syscall& call, const Socket&) {
        if (!table_.isInUse(interfacePppoe)) DottedParse(call.ArgString(0), links_.pppoeServer);
    });
    get(194, [this](const Socket&) { return DottedText(device_.macAddress); });

    get(212, [](const Socket& socket) { return network::ipText(socket.targetIp); });
    add(213, [](Syscall& call, Socket& socket) { parseDottedIp(call.ArgString(0), socket.targetIp); });
    get(482, [](const Socket& socket) { return DottedText(socket.macFilter); });
    add(483, [](Syscall& call, Socket& socket) { DottedParse(call.ArgString(0), socket.macFilter); });

    add(528, [](Syscall& call, const Socket&) { call.SetResultString(4, DottedText(bytesOf(call.ArgString(0)))); });
    add(529, [](Syscall& call, const Socket&) {
        std::array<uint8_t, 255> bytes{};
        size_t count = DottedParse(call.ArgString(0), std::span(bytes).first(call.ArgStringCapacity(4)));
        call.SetResultString(4, textOf(std::span(bytes).first(count)));
    });
}

}

void registerSocketServices(Device& device) {
    SocketCalls& calls = device.part<SocketCalls>();
    calls.addSettings();
    calls.addPortLists();
    calls.addState();
    calls.addBuffers();
    calls.addNetworkSettings();
    calls.addAddresses();
}
