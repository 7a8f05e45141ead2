#pragma once
// The 56 lines that lead out of the device. Nothing is connected to a simulated one: every line reads low, and what is
// set or clocked out on it is lost.

#include <array>
#include <cstdint>

struct IoLines {
    static constexpr uint8_t count = 56;
    static constexpr uint8_t firstInput = 16, inputs = 8; // these can raise the input-line event

    std::array<bool, count> enabled{};
    std::array<bool, inputs> interruptEnabled{};

    std::array<bool, count> connected{}; // the levels that come from outside

    bool level(uint8_t line) const { return line < count && connected[line]; }
    void setLevel(uint8_t, bool) {}
    // The bits that come back while `value` goes out on a synchronous channel.
    uint16_t transfer(uint16_t /*value*/, uint8_t /*bits*/) { return 0; }
};
