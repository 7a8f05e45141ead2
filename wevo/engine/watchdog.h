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

    // For the time of a call out of the script, which may lead into the engine again. That time counts unless the call
    // has shown a dialog: waiting for a page is no excuse, for the user can do nothing meanwhile.
    class Pause : QObject {
    public:
        explicit Pause(Watchdog& watchdog);
        ~Pause();

    private:
        bool eventFilter(QObject* receiver, QEvent* event) override;

        Watchdog& watchdog_;
        bool hasAskedTheUser_ = false;
        Clock::time_point start_ = Clock::now();
    };

private:
    class Keeper;

    QJSEngine& engine_;

    // Under the keeper's lock.
    Clock::time_point deadline_ = Clock::now() + limit;
    bool isPaused_ = false;
};
