#include "simulator/ports/connections.h"

#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "simulator/network/dotted_text.h"
#include "simulator/ports/port_calls.h"
#include "simulator/services/number_text.h"
#include "system/bytes.h"
#include "system/text.h"

#include <algorithm>
#include <utility>

namespace {

constexpr size_t mostLocalPorts = 128;
constexpr uint32_t millisecondsOfTick = 10;

// "80, 8080"
std::vector<uint16_t> parsePorts(std::string_view text) {
    std::vector<uint16_t> ports;
    for (const std::string& number : text::split(text, ','))
        if (auto port = uint16_t(parseInteger(number)); port && ports.size() < mostLocalPorts) ports.push_back(port);
    return ports;
}

std::string portsText(const std::vector<uint16_t>& ports) {
    std::string text;
    for (uint16_t port : ports)
        text += (text.empty() ? "" : ",") + std::to_string(port);
    return text;
}

bool isWelcome(const Connection& record, const ConnectionModule::Arrival& arrival) {
    bool isTargetAddress = arrival.address == record.targetAddress;
    switch (record.acceptMode) {
    case Connection::target: return isTargetAddress && arrival.port == record.targetPort;
    case Connection::targetAddressOnly: return isTargetAddress;
    default: return true;
    }
}

}

Connections::Connections(Device& device) : device_(device), ports_(device.part<Ports>()) {
    for (size_t i = 0; i < records_.size(); ++i) {
        records_[i].number = uint8_t(i);
        data(records_[i]).PortSetDatagramMode(true);
    }
    addSettings();
    addState();
    addData();
    addEvents();
}

Connection& Connections::current() { return records_[device_.selected.connection]; }
PortObject& Connections::data(const Connection& record) { return ports_.connections[record.number]; }

uint32_t Connections::ticks(const Connection& record) const {
    return (device_.milliseconds - record.startTime) / millisecondsOfTick;
}

void Connections::changeState(Connection& record, uint8_t state) {
    record.state = state;
    record.startTime = device_.milliseconds;
    device_.PostEvent(eventConnectionState, {record.number, state});
}

// For datagrams there is nobody to wait for: the application hears only of the outcome.
void Connections::open(Connection& record) {
    if (record.state != Connection::closed) return;
    used_ = std::max(used_, record.number + size_t(1));
    if (record.protocol == Connection::stream) return changeState(record, Connection::opening);
    record.state = Connection::opening;
    record.startTime = device_.milliseconds;
}

void Connections::close(Connection& record) {
    if (record.state != Connection::opening && record.state != Connection::established) return;
    if (record.protocol == Connection::stream) return changeState(record, Connection::closing);
    record.state = Connection::closing;
}

// The main loop.

void Connections::serve(Connection& record) {
    uint8_t limited = record.protocol == Connection::stream ? Connection::opening : Connection::established;
    bool isLate = record.state == limited && record.timeout && ticks(record) >= record.timeout;
    if (isLate || record.state == Connection::closing) {
        module_->close(record);
        changeState(record, Connection::closed);
    } else if (record.state == Connection::opening) {
        if (module_->connect(record)) {
            record.remoteAddress = record.targetAddress;
            record.remotePort = record.targetPort;
            changeState(record, Connection::established);
        }
    } else if (record.state == Connection::closed) {
        accept(record);
    }
    exchangeData(record);
}

void Connections::accept(Connection& record) {
    for (uint16_t port : record.localPorts) {
        auto arrival = module_->accept(record.protocol, port);
        if (!arrival) continue;
        if (!isWelcome(record, *arrival) || !take(record, *arrival)) continue;
        if (record.protocol == Connection::stream) changeState(record, Connection::incoming);
        return changeState(record, Connection::established);
    }
}

bool Connections::take(Connection& record, const ConnectionModule::Arrival& arrival) {
    PortObject& data = this->data(record);
    if (!arrival.data.empty() && !data.PortDeliver(bytesOf(arrival.data))) return false;
    if (data.datagramMode()) data.PortAttachInfo({.port = arrival.port});
    record.remoteAddress = arrival.address;
    record.remotePort = arrival.port;
    record.startTime = device_.milliseconds;
    return true;
}

void Connections::exchangeData(Connection& record) {
    PortObject& data = this->data(record);
    if (record.state == Connection::established) {
        if (auto arrival = module_->receive(record)) take(record, *arrival);
        data.PortReleaseSent(uint32_t(module_->send(record, data.nextToSend())));
        if (data.PortThresholdReached() && device_.PostEvent(eventConnectionRoom, {record.number}))
            data.PortSetThreshold(0);
    }
    if (record.dataArmed && !data.isRedirected() && data.receiveCount())
        device_.postOnce(record.dataArmed, eventConnectionData, {record.number});
}

void Connections::addEvents() {
    device_.hooks.application.push_back([this] {
        std::lock_guard lock(device_.mutex);
        for (Connection& record : records_)
            record.dataArmed = 1;
    });
    device_.hooks.pass.push_back([this] {
        std::lock_guard lock(device_.mutex);
        for (Connection& record : std::span(records_).first(used_))
            serve(record);
    });

    auto select = [this](const Event& event) -> Connection& {
        device_.selected.connection = event.object();
        return current();
    };
    EventRules* rules = device_.eventRules.data();
    rules[eventConnectionState].begin = [=](const Event& event) {
        return Turn::handler(select(event).toldState = event.parameters[1]);
    };
    rules[eventConnectionRoom].begin = [=](const Event& event) {
        select(event);
        return Turn::handler();
    };

    // The handler for data finds a datagram, and what it leaves of it is lost.
    auto arm = [this](const Event& event) {
        std::lock_guard lock(device_.mutex);
        records_[event.object()].dataArmed = 1;
        device_.wakeMainLoop();
        return false;
    };
    rules[eventConnectionData].begin = [=, this](const Event& event) {
        std::lock_guard lock(device_.mutex);
        PortObject& data = this->data(select(event));
        if (data.datagramMode()) data.PortNextDatagram();
        return Turn::handler();
    };
    rules[eventConnectionData].end = [=, this](const Event& event) {
        std::lock_guard lock(device_.mutex);
        PortObject& data = this->data(records_[event.object()]);
        if (data.datagramMode()) data.PortRead(data.currentLength());
        return arm(event);
    };
    rules[eventConnectionData].refused = arm;
}

// System calls, for the current record.

template <class Handler> void Connections::add(uint32_t number, Handler handler) {
    device_.syscalls.add(number, [this, handler](Syscall& call) {
        std::lock_guard lock(device_.mutex);
        handler(call, current(), data(current()));
    });
}

template <class Get> void Connections::get(uint32_t number, Get value) {
    device_.syscalls.getter(number, [this, value] {
        std::lock_guard lock(device_.mutex);
        return value(current());
    });
}

template <class Value>
void Connections::property(uint32_t getter, uint32_t setter, Value Connection::* member, Value maximum) {
    get(getter, [member](const Connection& record) { return record.*member; });
    device_.syscalls.setter<Value>(setter, maximum, [this, member](Value value) {
        std::lock_guard lock(device_.mutex);
        current().*member = value;
    });
}

void Connections::addSettings() {
    SyscallTable& syscalls = device_.syscalls;
    constexpr uint8_t anyByte = 255;
    constexpr uint16_t anyWord = 65535;
    syscalls.getter(658, [this] { return uint16_t(device_.selected.connection); });
    syscalls.setter<uint16_t>(659, uint16_t(records_.size() - 1),
                              [this](uint16_t record) { device_.selected.connection = uint8_t(record); });
    syscalls.getter(660, [this] { return uint16_t(records_.size()); });
    syscalls.getter(652, [this] { return moduleFlag_; });
    syscalls.setter<uint8_t>(653, 1, [this](uint8_t on) { moduleFlag_ = on; });

    get(661, [](const Connection& record) { return record.protocol; });
    add(662, [](Syscall& call, Connection& record, PortObject& data) {
        if (record.state != Connection::closed) return;
        record.protocol = call.ArgByteMax(0, Connection::stream);
        data.PortSetDatagramMode(record.protocol == Connection::datagrams);
    });
    get(656, [](const Connection& record) { return portsText(record.localPorts); });
    add(657, [this](Syscall& call, Connection& record, PortObject&) {
        record.localPorts = parsePorts(call.ArgString(0));
        used_ = std::max(used_, record.number + size_t(1));
    });
    get(670, [](const Connection& record) { return network::ipText(record.targetAddress); });
    add(671,
        [](Syscall& call, Connection& record, PortObject&) { parseDottedIp(call.ArgString(0), record.targetAddress); });
    property(672, 673, &Connection::targetPort, anyWord);
    property(654, 655, &Connection::acceptMode, uint8_t(Connection::anybody2));
    property(717, 718, &Connection::optionA, anyWord);
    property(719, 720, &Connection::optionB, uint8_t(3));
    property(668, 669, &Connection::optionC, anyByte);
    property(647, 648, &Connection::optionD, anyByte);
}

void Connections::addState() {
    get(649, [](const Connection& record) { return record.state; });
    get(667, [](const Connection& record) { return record.toldState; });
    get(688, [](const Connection& record) { return record.remotePort; });
    get(663, [](const Connection& record) { return network::ipText(record.remoteAddress); });
    add(664, [](Syscall& call, Connection& record, PortObject& data) {
        const PortObject::DatagramInfo* datagram = data.PortCurrentInfo();
        call.SetResultWord(0, datagram ? datagram->port : record.remotePort);
    });

    get(650, [](const Connection& record) { return record.timeout; });
    add(651, [this](Syscall& call, Connection& record, PortObject&) {
        record.timeout = call.ArgWord(0);
        record.startTime = device_.milliseconds;
    });
    get(674, [this](const Connection& record) {
        return uint16_t(std::min<uint32_t>(ticks(record), std::max<uint16_t>(record.timeout, 1)));
    });
    add(675, [this](Syscall&, Connection& record, PortObject&) { open(record); });
    add(676, [this](Syscall&, Connection& record, PortObject&) { close(record); });
}

void Connections::addData() {
    addPortCalls(device_,
                 {.requestReceivePages = 690,
                  .requestTransmitPages = 691,
                  .receiveSize = 689,
                  .transmitSize = 684,
                  .waiting = 687,
                  .committed = 683,
                  .uncommitted = 680,
                  .room = 682,
                  .read = 677,
                  .peek = 692,
                  .append = 678,
                  .commit = 679,
                  .clearTransmit = 681,
                  .blocked = 665,
                  .setBlocked = 666,
                  .redirect = 693},
                 [this] { return CurrentPort{data(current()), current().state != Connection::closed}; });
    add(685, [](Syscall& call, Connection&, PortObject& data) {
        call.SetResultDword(0, data.transmitSize() - data.committed());
    });
    add(686, [](Syscall& call, Connection&, PortObject& data) { data.PortSetThreshold(call.ArgWord(0)); });
    add(716, [](Syscall&, Connection&, PortObject& data) { data.PortClearReceive(); });
    add(721, [](Syscall&, Connection&, PortObject& data) { data.PortNextDatagram(); });
}

void registerConnectionServices(Device& device) { device.part<Connections>(); }
