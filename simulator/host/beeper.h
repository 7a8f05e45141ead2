#pragma once

#include "system/process.h"

#include <functional>
#include <mutex>
#include <optional>
#include <thread>

// A tone of 800 Hz, played by whatever player the computer has.
class Beeper {
public:
    // `ended` is called when the tone ends by itself: after an hour, or because it can't be played.
    explicit Beeper(std::function<void()> ended) : ended_(std::move(ended)) {}
    ~Beeper() { stop(); }
    Beeper(const Beeper&) = delete;
    void start();
    void stop();

private:
    void play();
    bool playOnce();

    std::function<void()> ended_;
    std::thread thread_;
    std::mutex mutex_;
    bool stopped_ = false;
    std::optional<process::Child> player_;
};
