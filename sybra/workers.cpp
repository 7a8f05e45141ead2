#include "sybra/workers.h"

#include "system/com.h"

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

void Workers::run(std::function<void()> work) {
    {
        const std::lock_guard lock(mutex_);
        const bool needsThread = unfinished_ >= threads_.size() && threads_.size() < limit_;
        if (needsThread) com::check(com::guard([&] { threads_.emplace_back(&Workers::serve, this); }));
        waiting_.push_back(std::move(work));
        ++unfinished_;
    }
    changed_.notify_one();
}

void Workers::serve() {
    std::unique_lock lock(mutex_);
    while (true) {
        changed_.wait(lock, [&] { return isQuitting_ || !waiting_.empty(); });
        if (waiting_.empty()) return;
        std::function<void()> work = std::move(waiting_.front());
        waiting_.pop_front();

        lock.unlock();
        work();
        work = nullptr;
        lock.lock();
        --unfinished_;
    }
}

}
