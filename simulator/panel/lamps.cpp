#include "simulator/panel/lamps.h"

#include "simulator/device/device.h"
#include "system/text.h"

#include <algorithm>

namespace {

constexpr size_t mostSteps = 16;
constexpr uint8_t slowestStep = 20; // ticks
constexpr uint8_t fastestStep = 5;
constexpr uint8_t blinkHalf = 5;

}

void Pattern::play(std::string_view text, std::string_view stepCharacters) {
    *this = {};
    ticksPerStep_ = slowestStep;
    for (char c : text) {
        char step = text::lowerLetter(c);
        if (c == '*')
            ticksPerStep_ = std::max<uint8_t>(ticksPerStep_ / 2, fastestStep);
        else if (c == '~')
            repeats_ = true;
        else if (stepCharacters.find(step) != stepCharacters.npos && steps_.size() < mostSteps)
            steps_.push_back({.green = step == 'g' || step == 'b', .red = step == 'r' || step == 'b'});
    }
    ticksLeft_ = 1;
    playing_ = true;
}

Pattern::Change Pattern::tick() {
    if (!playing_ || --ticksLeft_) return Change::none;
    ticksLeft_ = ticksPerStep_;
    if (next_ == steps_.size()) {
        playing_ = repeats_;
        next_ = 0;
        if (!playing_) return Change::end;
    }
    if (!steps_.empty()) now_ = steps_[next_++];
    return Change::step;
}

void Lamps::LampPatternPlay(uint8_t channel, std::string_view text, bool replace) {
    std::lock_guard lock(device_.mutex);
    if (replace || !patterns_[channel].playing()) patterns_[channel].play(text, "-grb");
}

void Lamps::tick() {
    std::lock_guard lock(device_.mutex);
    tickStatusLamps();
    if (!device_.machine.runRequested()) return;
    for (uint8_t channel = 1; channel < channels; ++channel)
        tickChannel(channel);
}

void Lamps::tickStatusLamps() {
    Pattern::Step lit;
    if (!device_.machine.runRequested()) {
        lit = statusBlink();
    } else if (patterns_[0].playing()) {
        if (patterns_[0].tick() == Pattern::Change::end) device_.PostEvent(eventLampPatternDone, {0});
        lit = patterns_[0].now();
    }
    device_.panel.greenLamp = lit.green;
    device_.panel.redLamp = lit.red;
}

// No application runs: the lamps tell why.
Pattern::Step Lamps::statusBlink() {
    if (device_.dark) {
        --device_.dark;
        return {};
    }
    blinkTicks_ = uint8_t((blinkTicks_ + 1) % (2 * blinkHalf));
    bool on = blinkTicks_ < blinkHalf;
    if (device_.applicationMissing) return {.green = false, .red = on};
    return {.green = on, .red = on && device_.memoryOverflow};
}

// A lamp is lit while its line is low.
void Lamps::tickChannel(uint8_t channel) {
    Pattern& pattern = patterns_[channel];
    Pattern::Change change = pattern.tick();
    if (change == Pattern::Change::none) return;
    bool ended = change == Pattern::Change::end;
    Pattern::Step lit = ended ? Pattern::Step() : pattern.now();
    device_.lines.setLevel(lines[channel].green, !lit.green);
    device_.lines.setLevel(lines[channel].red, !lit.red);
    if (ended) device_.PostEvent(eventLampPatternDone, {channel});
}

void Buzzer::BuzzerPatternPlay(std::string_view text, bool replace) {
    std::lock_guard lock(device_.mutex);
    if (replace || !pattern_.playing()) pattern_.play(text, "-b");
}

void Buzzer::tick() {
    bool on = tickPattern();
    if (on != sounding_) device_.host.sound(on);
    sounding_ = on;
    logSound();
}

// A pattern as a whole: it may repeat for days.
void Buzzer::logSound() {
    if (sounding_ == isLogged_ || (isLogged_ && isPlaying())) return;
    isLogged_ = sounding_;
    device_.host.LogMessage(isLogged_ ? "Sound ON" : "Sound OFF");
}

bool Buzzer::isPlaying() {
    std::lock_guard lock(device_.mutex);
    return pattern_.playing();
}

bool Buzzer::tickPattern() {
    std::lock_guard lock(device_.mutex);
    if (!device_.machine.runRequested()) return false;
    if (pattern_.tick() == Pattern::Change::end) device_.PostEvent(eventBuzzerPatternDone);
    return pattern_.playing() && pattern_.now().green;
}
