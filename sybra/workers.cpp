#include "sybra/workers.h"

#include "system/com.h"

#include <algorithm>

namespace sybra {

Workers::~Workers() {
    {
        const std::lock_guard lock(mutex_);
        isQuitting_ = true;
    }
    changed_.notify_all();
    for (std::thread& thread : threads_)
        thread.join();
}

void Workers::run(std::function<void()> work, const void* owner) {
    {
        const std::lock_guard lock(mutex_);
        const bool needsThread = unfinished_ >= threads_.size() && threads_.size() < limit_;
        if (needsThread) com::check(com::guard([&] { threads_.emplace_back(&Workers::serve, this); }));
        waiting_.emplace_back(owner, std::move(work));
        ++unfinished_;
    }
    changed_.notify_one();
}

void Workers::hurry(const void* owner) {
    const std::lock_guard lock(mutex_);
    const auto work = std::ranges::find(waiting_, owner, [](const auto& each) { return each.first; });
    if (work != waiting_.end()) std::rotate(waiting_.begin(), work, work + 1);
}

void Workers::serve() {
    std::unique_lock lock(mutex_);
    while (true) {
        changed_.wait(lock, [&] { return isQuitting_ || !waiting_.empty(); });
        if (waiting_.empty()) return;
        std::function<void()> work = std::move(waiting_.front().second);
        waiting_.pop_front();

        lock.unlock();
        work();
        work = nullptr;
        lock.lock();
        --unfinished_;
    }
}

}
