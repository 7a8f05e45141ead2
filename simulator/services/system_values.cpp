// What an application can ask about the device itself, and the few things it can tell it.

#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "simulator/ports/buffers.h"

#include <atomic>

namespace {

constexpr uint16_t model = 80; // of the device, for applications that run on several

struct SystemValues {
    explicit SystemValues(Device&) {}
    std::atomic<bool> networkFailed = false; // at the start
    // The application finds them as it has left them; nothing else reads them.
    uint16_t note = 0;
    uint8_t flag = 1;
};

void addCounters(Device& device) {
    SyscallTable& syscalls = device.syscalls;
    syscalls.getter(136, [&] { return uint16_t(device.halfSeconds); });
    syscalls.getter(594, [&] { return uint32_t(device.halfSeconds); });
    syscalls.getter(595, [&] { return uint32_t(device.milliseconds); });
    syscalls.setter<uint32_t>(596, UINT32_MAX, [&](uint32_t value) { device.milliseconds = value; });
}

void addState(Device& device, SystemValues& values) {
    SyscallTable& syscalls = device.syscalls;
    device.hooks.start.push_back([&] { values.networkFailed = !device.hasTransport(); });
    syscalls.getter(1, [&] { return uint8_t(device.panel.mdButton); });
    syscalls.getter(21, [&] { return uint8_t(device.buttonHalfSeconds); });
    syscalls.getter(71, [&] { return uint8_t(device.machine.debugMode()); });
    syscalls.getter(84, [&] { return device.part<BufferMemory>().unrequestedPages(); });
    syscalls.getter(201, [&] { return uint8_t(values.networkFailed); });
    syscalls.getter(202, [&] { return uint8_t(device.linkUp); });
    syscalls.getter(428, [] { return Device::version; });
    syscalls.getter(495, [] { return ""; }); // devices with an identification of their own give it here
    syscalls.getter(624, [] { return model; });
}

void addEffects(Device& device, SystemValues& values) {
    SyscallTable& syscalls = device.syscalls;
    syscalls.add(70, [&](Syscall&) { device.restart(RestartCause::application); });
    syscalls.add(543, [&](Syscall& call) { device.machine.showDebugText(call.ArgString(0)); });
    syscalls.getter(179, [&] { return values.note; });
    syscalls.setter<uint16_t>(180, UINT16_MAX, [&](uint16_t value) { values.note = value; });
    syscalls.getter(644, [&] { return values.flag; });
    syscalls.setter<uint8_t>(645, 1, [&](uint8_t value) { values.flag = value; });
    // These work on hardware that the simulated device doesn't have.
    for (uint32_t number : {609, 611})
        syscalls.add(number, [](Syscall&) {});
}

}

void registerSystemServices(Device& device) {
    SystemValues& values = device.part<SystemValues>();
    addCounters(device);
    addState(device, values);
    addEffects(device, values);
}
