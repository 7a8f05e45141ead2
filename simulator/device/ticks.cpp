// What the tick does for the application, and the system calls for lamp and buzzer patterns and for the timer event.

#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "simulator/panel/keypad.h"
#include "simulator/panel/lamps.h"

#include <atomic>

namespace {

class Timer {
public:
    explicit Timer(Device& device) : device_(device) {
        device.hooks.application.push_back([this] { armed_ = true; });
        device.eventRules[eventTimer].end = [this](const Event&) {
            armed_ = true;
            return false;
        };
    }

    std::atomic<uint8_t> period = 50; // ticks; 0 means 256

    void tick() {
        if (!armed_ || --ticksLeft_) return;
        ticksLeft_ = period;
        device_.postOnce(armed_, eventTimer);
    }

private:
    Device& device_;
    std::atomic<bool> armed_ = true;
    uint8_t ticksLeft_ = 50;
};

void addPatterns(Device& device, Lamps& lamps, Buzzer& buzzer) {
    SyscallTable& syscalls = device.syscalls;
    syscalls.add(184, [&](Syscall& call) {
        lamps.LampPatternPlay(device.selected.lampChannel, call.ArgString(0), call.ArgByte(4));
    });
    syscalls.add(178, [&](Syscall& call) { buzzer.BuzzerPatternPlay(call.ArgString(0), call.ArgByte(4)); });
    syscalls.getter(603, [&] { return buzzer.mode; });
    syscalls.setter<uint8_t>(604, 1, [&](uint8_t mode) { buzzer.mode = mode; });
    syscalls.getter(605, [&] { return buzzer.frequency; });
    syscalls.setter<uint16_t>(606, 3000, [&](uint16_t frequency) { buzzer.frequency = frequency; });
    device.eventRules[eventLampPatternDone].begin = [&](const Event& event) {
        device.selected.lampChannel = event.object();
        return Turn::handler();
    };
}

}

void registerTickServices(Device& device) {
    auto& lamps = device.part<Lamps>();
    auto& buzzer = device.part<Buzzer>();
    auto& keypad = device.part<Keypad>();
    auto& timer = device.part<Timer>();
    addPatterns(device, lamps, buzzer);
    device.syscalls.getter(292, [&] { return timer.period.load(); });
    device.syscalls.setter<uint8_t>(293, 255, [&](uint8_t period) { timer.period = period; });

    device.hooks.tick.push_back([&] {
        lamps.tick();
        {
            std::lock_guard lock(device.mutex);
            keypad.tick();
        }
        buzzer.tick();
        timer.tick();
    });
}
