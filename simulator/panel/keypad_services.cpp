// How the application sets up the keypad and asks it for events.

#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "simulator/panel/keypad.h"
#include "simulator/services/number_list.h"

#include <limits>
#include <type_traits>

namespace {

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

}

void registerKeypadServices(Device& device) {
    auto& keypad = device.part<Keypad>();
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
    device.hooks.pass.push_back([&] {
        std::lock_guard lock(device.mutex);
        keypad.pass();
    });
}
