#pragma once
// Blink patterns on the device's lamps, and beep patterns on its buzzer.

#include "simulator/ports/lines.h"

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

class Device;

// A text of up to 16 steps, played one after the other: "R" red, "G" green, "B" both or a beep, "-" off. Each "*", up
// to two, halves the 200 ms of a step; "~" repeats the pattern until the next one. "RB-*" is red, red and green, dark.
class Pattern {
public:
    struct Step {
        bool green = false, red = false;
    };
    enum class Change { none, step, end };

    void play(std::string_view text, std::string_view stepCharacters);
    bool playing() const { return playing_; }
    Change tick();
    Step now() const { return now_; }

private:
    std::vector<Step> steps_;
    uint8_t ticksPerStep_ = 0;
    bool repeats_ = false;

    bool playing_ = false;
    size_t next_ = 0;
    uint8_t ticksLeft_ = 0;
    Step now_;
};

// Channel 0 is the pair of status lamps on the device's front, 1 to 4 are pairs of lamps on I/O lines.
class Lamps {
public:
    static constexpr uint8_t channels = 5;
    explicit Lamps(Device& device) : device_(device) {}

    struct Lines {
        uint8_t green = IoLines::none, red = IoLines::none;
    };
    std::array<Lines, channels> lines; // those of channel 0 are never used

    // A pattern that still plays goes on unless `replace` is set.
    void LampPatternPlay(uint8_t channel, std::string_view text, bool replace);
    void tick();

private:
    void tickStatusLamps();
    Pattern::Step statusBlink();
    void tickChannel(uint8_t channel);

    Device& device_;
    std::array<Pattern, channels> patterns_;
    uint8_t blinkTicks_ = 0;
};

class Buzzer {
public:
    explicit Buzzer(Device& device) : device_(device) {}

    uint8_t mode = 0;
    uint16_t frequency = 0; // kept for the application; the simulated buzzer has one tone

    void BuzzerPatternPlay(std::string_view text, bool replace);
    void tick();

private:
    bool tickPattern();
    bool isPlaying();
    void logSound();

    Device& device_;
    Pattern pattern_;
    bool sounding_ = false, isLogged_ = false;
};
