#include "simulator/panel/keypad.h"

#include "simulator/device/device.h"

#include <algorithm>

namespace {

constexpr size_t queueSize = 16;
constexpr uint8_t panelCodes = 64;
constexpr uint8_t codesOfScanLine = 16;

}

Keypad::Keypad(Device& device) : device_(device) {
    device.hooks.application.push_back([this] { eventArmed_ = overflowArmed_ = true; });
    EventRules& event = device.eventRules[eventKeypad];
    event.begin = [](const Event& event) { return Turn::handler(event.parameters[0], event.parameters[1]); };
    event.end = [this](const Event&) {
        eventArmed_ = true;
        return false;
    };
    device.eventRules[eventKeypadOverflow].end = [this](const Event&) {
        std::lock_guard lock(device_.mutex);
        overflow_ = false;
        overflowArmed_ = true;
        return false;
    };
}

void Keypad::enable(bool on) {
    if (!enabled_) {
        queue_.clear();
        overflow_ = false;
        heldTicks_ = 0;
        keys_.fill({});
    }
    enabled_ = on;
}

void Keypad::tick() {
    if (!enabled_) return;
    if (options.usesPanel)
        watchPanel();
    else
        scanLines();
}

// The panel tells one key at a time. It is followed until it has been let go.
void Keypad::watchPanel() {
    uint8_t code = device_.panel.key;
    bool none = code == options.noKey;
    if (!none && code >= panelCodes) return;
    Key& key = keys_[0];
    if (!none && !key.isDown()) panelKey_ = code;
    watch(key, panelKey_, !none && code == panelKey_);

    if (none)
        heldTicks_ = 0;
    else if (options.holdAlarmTime && ++heldTicks_ >= options.holdAlarmTime) {
        heldTicks_ = 0;
        queue(heldTooLong, panelKey_);
    }
}

// A closed key passes the low level of its scan line on to its return line.
void Keypad::scanLines() {
    if (options.returnLines.empty()) return;
    IoLines& lines = device_.lines;
    std::vector<bool> levels;
    for (uint8_t line : options.scanLines) {
        levels.push_back(lines.level(line));
        lines.setLevel(line, true);
    }
    for (uint8_t scan = 0; scan < std::max<size_t>(options.scanLines.size(), 1); ++scan) {
        bool driven = scan < options.scanLines.size();
        for (uint8_t back = 0; back < options.returnLines.size(); ++back) {
            if (driven) lines.setLevel(options.scanLines[scan], false);
            bool closed = lines.isHeldLow(options.returnLines[back]);
            if (driven) lines.setLevel(options.scanLines[scan], true);
            watch(keys_[scan * mostLines + back], uint8_t(scan * codesOfScanLine + back), closed);
        }
    }
    for (size_t i = 0; i < levels.size(); ++i)
        lines.setLevel(options.scanLines[i], levels[i]);
}

void Keypad::watch(Key& key, uint8_t code, bool closed) {
    if (key.closed != closed) key.ticks = 0;
    key.closed = closed;
    if (key.ticks < 255) ++key.ticks;
    auto after = [&](uint8_t time, State next, KeyEvent event) {
        if (key.ticks < time) return;
        key.ticks = 0;
        key.state = next;
        queue(event, code);
    };
    if (key.isDown() && !closed) return after(options.releasedTime, State::released, released);
    switch (key.state) {
    case State::idle:
        if (closed) after(options.pressedTime, State::pressed, pressed);
        break;
    case State::pressed: return after(options.longPressTime, State::longPressed, longPressed);
    case State::longPressed: return after(options.repeatPeriod, State::longPressed, repeated);
    case State::released:
        if (closed)
            after(options.pressedTime, State::pressed, pressed);
        else
            after(options.longReleaseTime, State::idle, longReleased);
    }
}

void Keypad::queue(KeyEvent event, uint8_t code) {
    if (!enabled_) return;
    if (queue_.size() == queueSize) {
        enabled_ = false;
        overflow_ = true;
        return;
    }
    queue_.push_back({event, code});
    if (std::ranges::count(options.lockOut, queue_.back())) enabled_ = false;
}

void Keypad::pass() {
    if (overflow_) device_.postOnce(overflowArmed_, eventKeypadOverflow);
    if (!options.postsEvents || queue_.empty()) return;
    Entry next = queue_.front();
    if (device_.postOnce(eventArmed_, eventKeypad, {next.event, next.key})) queue_.erase(queue_.begin());
}

std::optional<Keypad::Entry> Keypad::KeypadGetEvent() {
    if (options.postsEvents || queue_.empty()) return std::nullopt;
    Entry next = queue_.front();
    queue_.erase(queue_.begin());
    return next;
}
