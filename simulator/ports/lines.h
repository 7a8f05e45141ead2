#pragma once
// The 56 lines that lead out of the device. Nothing is connected to a simulated one: no line can be enabled, every line
// reads low, and what is set or clocked out on it is lost. To a keypad, a line without a level is one without keys.

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>

struct IoLines {
    static constexpr uint8_t count = 56;
    static constexpr uint8_t none = count;                // the number that stands for no line
    static constexpr uint8_t firstInput = 16, inputs = 8; // these can raise the input-line event

    std::array<bool, inputs> interruptEnabled{};
    std::array<std::optional<bool>, count> connected{}; // the levels that come from outside

    bool enabled(uint8_t) const { return false; }
    void enable(uint8_t, bool) {}
    bool level(uint8_t line) const { return line < count && connected[line].value_or(false); }
    bool isHeldLow(uint8_t line) const { return line < count && connected[line] == false; }
    void setLevel(uint8_t, bool) {}
    // The bits that come back on `dataIn` while `value` goes out on a synchronous channel.
    uint16_t transfer(uint16_t /*value*/, uint8_t bits, uint8_t dataIn) const {
        return level(dataIn) ? uint16_t((1u << std::min<uint8_t>(bits, 16)) - 1) : 0;
    }
};
