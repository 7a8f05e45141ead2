#pragma once
// The keypad: tells short and long presses apart and queues what happened for the application.

#include "simulator/device/events.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <optional>
#include <vector>

class Device;

// All of it is called with the device's mutex held.
class Keypad {
public:
    static constexpr uint8_t mostLines = 8; // each way

    explicit Keypad(Device& device);

    enum KeyEvent : uint8_t { longReleased, released, pressed, longPressed, repeated, heldTooLong };
    struct Entry {
        uint8_t event, key;
        bool operator==(const Entry&) const = default;
    };

    // The application changes them only while the keypad is disabled. Times are in ticks.
    struct Options {
        bool usesPanel = false; // keys of the device's front, else switches between I/O lines
        uint8_t noKey = 0;      // the panel's code for it
        bool postsEvents = true;
        uint8_t pressedTime = 3, longPressTime = 100, repeatPeriod = 50, releasedTime = 3, longReleaseTime = 100;
        uint16_t holdAlarmTime = 0; // 0: never
        std::vector<uint8_t> scanLines, returnLines;
        std::vector<Entry> lockOut; // these disable the keypad
    } options;

    bool enabled() const { return enabled_; }
    void enable(bool on);

    void tick();
    void pass(); // posts the next event once the application has handled the last one

    std::optional<Entry> KeypadGetEvent();
    void KeypadClearQueue() { queue_.clear(); }

private:
    enum class State : uint8_t { idle, pressed, longPressed, released };
    struct Key {
        State state = State::idle;
        bool closed = false;
        uint8_t ticks = 0; // since the last change
        bool isDown() const { return state == State::pressed || state == State::longPressed; }
    };

    void watchPanel();
    void scanLines();
    void watch(Key& key, uint8_t code, bool closed);
    void queue(KeyEvent event, uint8_t code);

    Device& device_;
    std::atomic<bool> enabled_ = false;
    std::array<Key, mostLines * mostLines> keys_;
    uint8_t panelKey_ = 0; // whose state is that of the first key
    uint16_t heldTicks_ = 0;
    std::vector<Entry> queue_;
    bool overflow_ = false;
    std::atomic<bool> eventArmed_ = true, overflowArmed_ = true;
};
