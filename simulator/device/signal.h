#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>

// Wakes the one thread that waits for something to change, also when the change came just before it began to wait.
class Signal {
public:
    void notify() {
        {
            std::lock_guard lock(mutex_);
            notified_ = true;
        }
        condition_.notify_one();
    }
    void wait(int milliseconds) {
        std::unique_lock lock(mutex_);
        condition_.wait_for(lock, std::chrono::milliseconds(milliseconds), [&] { return notified_; });
        notified_ = false;
    }

private:
    std::mutex mutex_;
    std::condition_variable condition_;
    bool notified_ = false;
};
