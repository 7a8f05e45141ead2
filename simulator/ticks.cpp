// What the tick does for the application: lamp and buzzer patterns, the keypad, the timer event.

#include "simulator/device.h"
#include "simulator/keypad.h"
#include "simulator/lamps.h"
#include "simulator/number_list.h"
#include "simulator/services.h"

#include <algorithm>
#include <limits>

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

// The setter's number follows the getter's.
template <class Value>
void addKeypadOption(Device& device, Keypad& keypad, uint32_t getter, Value& option,
                     Value maximum = std::numeric_limits<Value>::max()) {
    using Number = std::conditional_t<std::is_same_v<Value, bool>, uint8_t, Value>;
    device.syscalls.getter(getter, [&] { return Number(option); });
    device.syscalls.setter<Number>(getter + 1, maximum, [&](Number value) {
        std::lock_guard lock(device.mutex);
        if (!keypad.enabled()) option = Value(value);
    });
}

void addKeypadLines(Device& device, Keypad& keypad, uint32_t getter, std::vector<uint8_t>& lines) {
    device.syscalls.add(getter, [&](Syscall& call) { setResultNumberList(call, lines); });
    device.syscalls.add(getter + 1, [&](Syscall& call) {
        std::lock_guard lock(device.mutex);
        if (!keypad.enabled()) lines = parseNumberList(call.ArgString(0), Keypad::mostLines, IoLines::none);
    });
}

// As text, each entry is two numbers: "2,0,3,0" are the short and the long press of key 0.
void addKeypadLockOut(Device& device, Keypad& keypad) {
    device.syscalls.add(445, [&](Syscall& call) {
        std::vector<uint8_t> numbers;
        for (auto [event, key] : keypad.options.lockOut)
            numbers.insert(numbers.end(), {event, key});
        setResultNumberList(call, numbers);
    });
    device.syscalls.add(446, [&](Syscall& call) {
        std::vector<uint8_t> numbers = parseNumberList(call.ArgString(0), 8, 255);
        if (numbers.size() % 2) numbers.push_back(0);
        std::lock_guard lock(device.mutex);
        if (keypad.enabled()) return;
        keypad.options.lockOut.clear();
        for (size_t i = 0; i < numbers.size(); i += 2)
            keypad.options.lockOut.push_back({numbers[i], numbers[i + 1]});
    });
}

void addKeypad(Device& device, Keypad& keypad) {
    SyscallTable& syscalls = device.syscalls;
    syscalls.getter(429, [&] { return uint8_t(keypad.enabled()); });
    syscalls.setter<uint8_t>(430, 1, [&](uint8_t on) {
        std::lock_guard lock(device.mutex);
        keypad.enable(on);
    });

    Keypad::Options& options = keypad.options;
    constexpr uint8_t longestTime = 254;
    addKeypadOption(device, keypad, 425, options.postsEvents);
    addKeypadOption(device, keypad, 431, options.pressedTime, longestTime);
    addKeypadOption(device, keypad, 433, options.longPressTime, longestTime);
    addKeypadOption(device, keypad, 435, options.repeatPeriod, longestTime);
    addKeypadOption(device, keypad, 437, options.releasedTime, longestTime);
    addKeypadOption(device, keypad, 439, options.longReleaseTime, longestTime);
    addKeypadOption(device, keypad, 545, options.usesPanel);
    addKeypadOption(device, keypad, 547, options.noKey);
    addKeypadOption(device, keypad, 588, options.holdAlarmTime);
    addKeypadLines(device, keypad, 441, options.scanLines);
    addKeypadLines(device, keypad, 443, options.returnLines);
    addKeypadLockOut(device, keypad);

    syscalls.add(417, [&](Syscall& call) {
        std::lock_guard lock(device.mutex);
        auto entry = keypad.KeypadGetEvent();
        call.SetResultByte(0, entry ? entry->event : 255);
        call.SetResultByte(4, entry ? entry->key : 255);
        call.SetResultByte(8, !entry);
    });
    syscalls.add(450, [&](Syscall&) {
        std::lock_guard lock(device.mutex);
        keypad.KeypadClearQueue();
    });
}

}

void registerTickServices(Device& device) {
    auto& lamps = device.part<Lamps>();
    auto& buzzer = device.part<Buzzer>();
    auto& keypad = device.part<Keypad>();
    auto& timer = device.part<Timer>();
    addPatterns(device, lamps, buzzer);
    addKeypad(device, keypad);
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
    device.hooks.pass.push_back([&] {
        std::lock_guard lock(device.mutex);
        keypad.pass();
    });
}
