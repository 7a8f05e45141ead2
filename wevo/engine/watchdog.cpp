#include "wevo/engine/watchdog.h"

#include <QCoreApplication>
#include <QJSEngine>
#include <QWidget>
#include <condition_variable>
#include <mutex>
#include <thread>

// The one thread of all watchdogs. While there are any it looks at them now and then, so that nothing need wake it.
class Watchdog::Keeper {
public:
    // Never destroyed, for its thread does not end.
    static Keeper& one() {
        static Keeper* keeper = new Keeper;
        return *keeper;
    }

    std::mutex mutex;
    std::condition_variable hasWork;
    std::vector<Watchdog*> watchdogs;

private:
    Keeper() {
        std::thread([this] { watch(); }).detach();
    }

    void watch() {
        for (;; std::this_thread::sleep_for(std::chrono::milliseconds(50))) {
            std::unique_lock lock(mutex);
            hasWork.wait(lock, [&] { return !watchdogs.empty(); });
            for (Watchdog* watchdog : watchdogs)
                if (!watchdog->isPaused_ && Clock::now() > watchdog->deadline_) watchdog->engine_.setInterrupted(true);
        }
    }
};

Watchdog::Watchdog(QJSEngine& engine) : engine_(engine) {
    Keeper& keeper = Keeper::one();
    const std::lock_guard lock(keeper.mutex);
    keeper.watchdogs.push_back(this);
    keeper.hasWork.notify_one();
}

Watchdog::~Watchdog() {
    const std::lock_guard lock(Keeper::one().mutex);
    std::erase(Keeper::one().watchdogs, this);
    engine_.setInterrupted(false);
}

Watchdog::Pause::Pause(Watchdog& watchdog) : watchdog_(watchdog) {
    QCoreApplication::instance()->installEventFilter(this);
    const std::lock_guard lock(Keeper::one().mutex);
    watchdog.isPaused_ = true;
    watchdog.engine_.setInterrupted(false);
}

Watchdog::Pause::~Pause() {
    const std::lock_guard lock(Keeper::one().mutex);
    watchdog_.isPaused_ = false;
    const Clock::time_point now = Clock::now();
    if (hasAskedTheUser_) watchdog_.deadline_ += now - start_;
    if (now > watchdog_.deadline_) watchdog_.engine_.setInterrupted(true);
}

bool Watchdog::Pause::eventFilter(QObject* receiver, QEvent* event) {
    if (event->type() == QEvent::Show && receiver->isWidgetType())
        hasAskedTheUser_ |= static_cast<QWidget*>(receiver)->isModal();
    return false;
}
