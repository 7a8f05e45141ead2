#include "simulator/ports/port_calls.h"

#include "simulator/device/device.h"

#include <algorithm>
#include <mutex>

void addPortCalls(Device& device, const PortCalls& calls, std::function<CurrentPort()> current) {
    auto add = [&](uint32_t number, auto handler) {
        device.syscalls.add(number, [&device, current, handler](Syscall& call) {
            std::lock_guard lock(device.mutex);
            handler(call, current());
        });
    };
    auto query = [&](uint32_t number, auto value) {
        add(number, [value](Syscall& call, CurrentPort port) { call.SetResult(0, value(port.data)); });
    };
    auto requestPages = [&](uint32_t number, uint16_t PortObject::* pages) {
        add(number, [pages](Syscall& call, CurrentPort port) {
            if (!port.inUse) port.data.*pages = call.ArgWord(0);
            call.SetResultWord(2, port.data.*pages);
        });
    };
    requestPages(calls.requestReceivePages, &PortObject::receivePages);
    requestPages(calls.requestTransmitPages, &PortObject::transmitPages);
    query(calls.receiveSize, [](const PortObject& data) { return data.receiveSize(); });
    query(calls.transmitSize, [](const PortObject& data) { return data.transmitSize(); });
    query(calls.waiting,
          [](const PortObject& data) { return data.datagramMode() ? data.currentLength() : data.receiveCount(); });
    query(calls.committed, [](const PortObject& data) { return data.committed(); });
    query(calls.uncommitted, [](const PortObject& data) { return data.written() - data.committed(); });
    query(calls.room, [](const PortObject& data) { return data.transmitSize() - data.written(); });

    // Up to a length at 0 and the capacity of the string at 2.
    auto most = [](Syscall& call) { return std::min<size_t>(call.ArgWord(0), call.ArgStringCapacity(2)); };
    add(calls.read, [=](Syscall& call, CurrentPort port) { call.SetResultString(2, port.data.PortRead(most(call))); });
    add(calls.peek, [=](Syscall& call, CurrentPort port) { call.SetResultString(2, port.data.PortPeek(most(call))); });
    add(calls.append, [](Syscall& call, CurrentPort port) { port.data.PortAppend(call.ArgString(0)); });
    add(calls.commit, [&device](Syscall&, CurrentPort port) {
        port.data.PortCommit();
        device.wakeMainLoop();
    });
    add(calls.clearTransmit, [](Syscall&, CurrentPort port) {
        if (!port.inUse) port.data.PortClearTransmit();
    });

    query(calls.blocked, [](const PortObject& data) { return data.PortBlocked(); });
    add(calls.setBlocked, [](Syscall& call, CurrentPort port) { port.data.PortSetBlocked(call.ArgByte(0)); });
    add(calls.redirect, [&device](Syscall& call, CurrentPort port) {
        uint8_t target = port.inUse ? 0 : device.part<Ports>().redirect(port.data, call.ArgByte(0));
        call.SetResultByte(1, target);
    });
}
