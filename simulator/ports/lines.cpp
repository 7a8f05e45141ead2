#include "simulator/ports/lines.h"

#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "simulator/panel/lamps.h"

namespace {

struct CurrentLines {
    explicit CurrentLines(Device&) {}
    uint8_t line = 0;
    uint8_t input = 0; // of those that can raise an event
};

void addLines(SyscallTable& syscalls, IoLines& lines, uint8_t& current) {
    syscalls.getter(170, [&] { return current; });
    syscalls.setter<uint8_t>(171, IoLines::none, [&](uint8_t line) { current = line; });
    syscalls.getter(167, [&] { return uint8_t(lines.level(current)); });
    syscalls.setter<uint8_t>(187, 1, [&](uint8_t level) { lines.setLevel(current, level); });
    syscalls.getter(172, [&] { return uint8_t(lines.enabled(current)); });
    syscalls.setter<uint8_t>(173, 1, [&](uint8_t on) { lines.enable(current, on); });

    syscalls.add(303, [&](Syscall& call) { call.SetResultByte(1, lines.level(call.ArgByte(0))); });
    syscalls.add(304, [&](Syscall& call) { call.SetResultByte(1, lines.enabled(call.ArgByte(0))); });
    syscalls.add(305, [&](Syscall& call) { lines.setLevel(call.ArgByte(0), call.ArgByte(1)); });
}

void addInputs(SyscallTable& syscalls, IoLines& lines, uint8_t& current) {
    syscalls.getter(15, [&] { return current; });
    syscalls.setter<uint8_t>(16, IoLines::inputs, [&](uint8_t input) { current = input; });
    syscalls.getter(419, [&] { return uint8_t(current < IoLines::inputs && lines.interruptEnabled[current]); });
    syscalls.setter<uint8_t>(420, 1, [&](uint8_t on) {
        if (current < IoLines::inputs) lines.interruptEnabled[current] = on;
    });
}

void addLamps(Device& device, Lamps& lamps) {
    SyscallTable& syscalls = device.syscalls;
    uint8_t& channel = device.selected.lampChannel;
    syscalls.getter(5, [&] { return channel; });
    syscalls.setter<uint8_t>(6, Lamps::channels - 1, [&](uint8_t number) { channel = number; });

    constexpr uint8_t statusLamp = 255; // on no line
    auto lamp = [&](uint32_t getter, uint32_t setter, uint8_t Lamps::Lines::* line) {
        syscalls.getter(getter, [&, line] { return channel ? lamps.lines[channel].*line : statusLamp; });
        syscalls.setter<uint8_t>(setter, IoLines::none, [&, line](uint8_t number) {
            std::lock_guard lock(device.mutex);
            if (channel) lamps.lines[channel].*line = number;
        });
    };
    lamp(7, 8, &Lamps::Lines::green);
    lamp(9, 10, &Lamps::Lines::red);
}

}

void registerLineServices(Device& device) {
    CurrentLines& current = device.part<CurrentLines>();
    addLines(device.syscalls, device.lines, current.line);
    addInputs(device.syscalls, device.lines, current.input);
    addLamps(device, device.part<Lamps>());
}
