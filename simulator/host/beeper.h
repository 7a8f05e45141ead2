#pragma once

#include "platform/process.h"

#include <optional>
#include <string>

// A tone of 800 Hz, played by whatever player the computer has; silent without any.
class Beeper {
public:
    Beeper() = default;
    ~Beeper();
    Beeper(const Beeper&) = delete;
    void start();
    void stop();

private:
    std::string sound_; // the file that is played
    std::optional<process::Child> player_;
};
