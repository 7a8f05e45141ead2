#pragma once
// Interrupts an engine that runs for too long. It watches for as long as it lives.

#include <QObject>
#include <chrono>

class QJSEngine;

class Watchdog {
public:
    using Clock = std::chrono::steady_clock;
    static inline std::chrono::milliseconds limit{10'000};

    explicit Watchdog(QJSEngine& engine);
    ~Watchdog();

    // For the time of a call out of the script, which may lead into the engine again. That time counts unless an event
    // loop has run in it: then the call has waited for the user.
    class Pause {
    public:
        explicit Pause(Watchdog& watchdog);
        Pause(const Pause&) = delete;
        ~Pause();

    private:
        Watchdog& watchdog_;
        Clock::time_point start_ = Clock::now();
    };

private:
    class Keeper;

    QJSEngine& engine_;
    QObject listener_;
    bool hasWaited_ = false;

    // Under the keeper's lock.
    Clock::time_point deadline_ = Clock::now() + limit;
    bool isPaused_ = false;
};
