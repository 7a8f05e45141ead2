#pragma once
// Threads that are started when work finds none of them free, and are then used again.

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

namespace sybra {

class Workers {
public:
    static constexpr size_t unlimited = SIZE_MAX;

    explicit Workers(size_t limit) : limit_(limit) {}
    ~Workers(); // waits for all work

    // Work begins in the order in which it came; it must not throw. E_FAIL is thrown when no thread can be started.
    void run(std::function<void()> work, const void* owner = nullptr);
    void hurry(const void* owner); // whose work begins next, unless it has begun

private:
    void serve();

    const size_t limit_;
    std::vector<std::thread> threads_;

    std::mutex mutex_;
    std::condition_variable changed_;
    std::deque<std::pair<const void*, std::function<void()>>> waiting_; // with their owners
    size_t unfinished_ = 0;
    bool isQuitting_ = false;
};

}
