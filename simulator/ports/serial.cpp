#include "simulator/ports/serial.h"

#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "simulator/network/network.h"
#include "simulator/ports/port_calls.h"
#include "system/bytes.h"

#include <algorithm>
#include <utility>

namespace {

constexpr uint32_t pauseBeforeEscape = 100; // milliseconds
constexpr uint8_t bitsOfByte = 8;

std::string asBits(std::string_view bytes) {
    std::string bits;
    for (char byte : bytes)
        for (int bit = bitsOfByte - 1; bit >= 0; --bit)
            bits += char(byte >> bit & 1);
    return bits;
}

}

SerialPorts::SerialPorts(Device& device) : device_(device), data_(device.part<Ports>().serial) {
    for (SerialPort& port : ports_)
        port.line = &openEnd_;
    addProperties();
    addData();
    addEvents();
}

SerialPort& SerialPorts::current() { return ports_[device_.selected.serialPort]; }
size_t SerialPorts::number(const SerialPort& port) const { return size_t(&port - ports_.data()); }
PortObject& SerialPorts::data(const SerialPort& port) { return data_[number(port)]; }

void SerialPorts::enable(bool on) {
    SerialPort& port = current();
    if (on && !port.enabled) {
        port.escapes = 0;
        port.lastByte.reset();
        port.enabled = port.line->open(port);
    } else if (!on && port.enabled) {
        port.enabled = 0;
        data(port).PortClearReceive();
    }
}

// The main loop.

bool SerialPorts::raise(const SerialPort& port, uint8_t& armed, uint8_t code) {
    return device_.postOnce(armed, code, {uint8_t(number(port))});
}

void SerialPorts::serve(SerialPort& port) {
    PortObject& data = this->data(port);
    if (port.enabled) receive(port);
    if (port.enabled) {
        if (port.receiveGap && port.closesAfterGap && port.lastByte && silenceIsOver(port)) port.enabled = 0;
        if (port.mode == SerialPort::bytes) data.PortReleaseSent(uint32_t(port.line->send(data.nextToSend())));
        if (port.roomArmed == 1 && data.PortThresholdReached() && raise(port, port.roomArmed, eventSerialRoom))
            data.PortSetThreshold(0);
    }
    // The other side may have closed the port behind its last data.
    if (port.dataArmed && !data.isRedirected() && data.receiveCount() && silenceIsOver(port) && !carriesPpp(port))
        raise(port, port.dataArmed, eventSerialData);
}

bool SerialPorts::carriesPpp(const SerialPort& port) const {
    const Links& links = device_.part<Network>().links;
    return links.pppEnabled && links.pppPort == number(port);
}

bool SerialPorts::silenceIsOver(const SerialPort& port) const {
    return !port.receiveGap || !port.lastByte || device_.milliseconds - *port.lastByte >= port.receiveGap * 10u;
}

void SerialPorts::receive(SerialPort& port) {
    PortObject& data = this->data(port);
    std::string arrived = port.line->receive();
    size_t room = data.receiveFree() / (port.mode == SerialPort::bytes ? 1 : bitsOfByte);
    if (arrived.size() > room) {
        raise(port, port.overflowArmed, eventSerialOverflow);
        arrived.resize(room);
    }
    if (arrived.empty()) return;
    arrived = port.mode == SerialPort::bytes ? withoutEscape(port, arrived) : asBits(arrived);
    if (data.PortDeliver(bytesOf(arrived))) port.lastByte = device_.milliseconds;
}

// Characters that could have been an escape but are followed by others are data.
std::string SerialPorts::withoutEscape(SerialPort& port, std::string_view arrived) {
    std::string data;
    for (char byte : arrived) {
        bool afterPause =
            data.empty() && (!port.lastByte || device_.milliseconds - *port.lastByte >= pauseBeforeEscape);
        bool isEscape = port.escapeMode && uint8_t(byte) == port.escapeCharacter &&
                        (port.escapeMode == SerialPort::single || afterPause);
        if (!isEscape) {
            data += std::string(std::exchange(port.escapes, uint8_t(0)), char(port.escapeCharacter)) + byte;
        } else if (++port.escapes >= (port.escapeMode == SerialPort::single ? 1 : 3)) {
            port.enabled = 0;
            raise(port, port.escapeArmed, eventSerialEscape);
            break;
        }
    }
    return data;
}

void SerialPorts::addEvents() {
    device_.hooks.application.push_back([this] {
        std::lock_guard lock(device_.mutex);
        for (SerialPort& port : ports_) {
            port.escapeArmed = port.dataArmed = port.overflowArmed = 1;
            port.roomArmed = 0;
        }
    });
    device_.hooks.pass.push_back([this] {
        std::lock_guard lock(device_.mutex);
        for (SerialPort& port : ports_)
            serve(port);
    });

    auto select = [this](const Event& event) {
        device_.selected.serialPort = event.object();
        return Turn::handler();
    };
    auto addRules = [&](EventCode code, uint8_t SerialPort::* armed) {
        auto arm = [this, armed](const Event& event) {
            std::lock_guard lock(device_.mutex);
            ports_[event.object()].*armed = 1;
            device_.wakeMainLoop();
            return false;
        };
        EventRules& rules = device_.eventRules[code];
        rules.begin = select;
        rules.end = arm;
        rules.refused = arm;
    };
    addRules(eventSerialEscape, &SerialPort::escapeArmed);
    addRules(eventSerialData, &SerialPort::dataArmed);
    addRules(eventSerialOverflow, &SerialPort::overflowArmed);

    EventRules& room = device_.eventRules[eventSerialRoom];
    room.begin = select;
    room.end = [this](const Event&) {
        std::lock_guard lock(device_.mutex);
        for (SerialPort& port : ports_)
            if (port.roomArmed == 2) port.roomArmed = 1;
        return false;
    };
}

// System calls, for the current port.

void SerialPorts::addProperties() {
    SyscallTable& syscalls = device_.syscalls;
    syscalls.getter(100, [this] { return device_.selected.serialPort; });
    syscalls.setter<uint8_t>(101, uint8_t(ports_.size() - 1),
                             [this](uint8_t port) { device_.selected.serialPort = port; });
    syscalls.getter(137, [this] { return uint8_t(ports_.size()); });
    auto get = [&](uint32_t number, uint8_t SerialPort::* property) {
        syscalls.getter(number, [this, property] {
            std::lock_guard lock(device_.mutex);
            return current().*property;
        });
    };
    get(102, &SerialPort::enabled);
    syscalls.setter<uint8_t>(103, 1, [this](uint8_t on) {
        std::lock_guard lock(device_.mutex);
        enable(on);
    });

    enum When { always, whileClosed };
    constexpr uint8_t any = 255;
    constexpr struct {
        uint32_t getter, setter;
        uint8_t SerialPort::* property;
        uint8_t maximum;
        When when;
    } properties[] = {
        {108, 109, &SerialPort::settingA, any, whileClosed},
        {106, 107, &SerialPort::settingB, any, whileClosed},
        {110, 111, &SerialPort::settingC, 29, whileClosed},
        {694, 695, &SerialPort::settingD, 29, whileClosed},
        {112, 113, &SerialPort::settingE, 1, whileClosed},
        {114, 115, &SerialPort::settingF, 1, whileClosed},
        {75, 76, &SerialPort::mode, SerialPort::bits2, whileClosed},
        {168, 169, &SerialPort::firstLine, IoLines::none, whileClosed},
        {174, 23, &SerialPort::secondLine, 0, whileClosed}, // a simulated port has no such line to choose
        {120, 121, &SerialPort::escapeMode, SerialPort::single, always},
        {118, 119, &SerialPort::escapeCharacter, any, always},
        {77, 78, &SerialPort::closesAfterGap, any, always},
        {590, 591, &SerialPort::noteA, any, always},
        {592, 593, &SerialPort::noteB, any, always},
    };
    for (auto& [getter, setter, property, maximum, when] : properties) {
        get(getter, property);
        syscalls.setter<uint8_t>(setter, maximum, [this, property, when](uint8_t value) {
            std::lock_guard lock(device_.mutex);
            if (when == always || !current().enabled) current().*property = value;
        });
    }
    get(116, &SerialPort::receiveGap);
    syscalls.setter<uint8_t>(117, any, [this](uint8_t gap) {
        std::lock_guard lock(device_.mutex);
        current().receiveGap = gap;
        if (gap) current().lastByte.reset();
    });
}

void SerialPorts::addData() {
    addPortCalls(device_,
                 {.requestReceivePages = 85,
                  .requestTransmitPages = 86,
                  .receiveSize = 122,
                  .transmitSize = 123,
                  .waiting = 124,
                  .committed = 125,
                  .uncommitted = 133,
                  .room = 127,
                  .read = 130,
                  .peek = 13,
                  .append = 131,
                  .commit = 132,
                  .clearTransmit = 129,
                  .blocked = 11,
                  .setBlocked = 12,
                  .redirect = 79},
                 [this] { return CurrentPort{data(current()), bool(current().enabled)}; });

    auto add = [&](uint32_t number, auto handler) {
        device_.syscalls.add(number, [this, handler](Syscall& call) {
            std::lock_guard lock(device_.mutex);
            handler(call, current(), data(current()));
        });
    };
    add(128, [](Syscall&, SerialPort& port, PortObject& data) {
        if (port.enabled) data.PortClearReceive();
    });
    add(134, [this](Syscall& call, SerialPort& port, PortObject& data) {
        data.PortSetThreshold(call.ArgWord(0));
        port.roomArmed = device_.machine.event().code == eventSerialRoom ? 2 : 1;
    });
    SyscallTable& syscalls = device_.syscalls;
    syscalls.add(635, [&syscalls](Syscall& call) { syscalls.run(130, call); });
    syscalls.add(636, [&syscalls](Syscall& call) { // append and commit
        syscalls.run(131, call);
        syscalls.run(132, call);
    });
}

void registerSerialServices(Device& device) { device.part<SerialPorts>(); }
