#include "forj/job_queue.h"

#include "forj/children.h"
#include "forj/output.h"

#include <cstdio>
#include <system_error>

bool CJobQueue::AddJob(std::string description, Command command) {
    std::lock_guard lock(mutex_);
    if (!succeeded_) return false;
    Job job{std::move(description), std::move(command)};
    if (running_ >= maximumRunning_) {
        waiting_.push_back(std::move(job));
        return true;
    }
    start(job);
    try {
        threads_.emplace_back(&CJobQueue::work, this, std::move(job));
        return true;
    } catch (const std::system_error&) {
        fputs("Job thread cannot be created\n", stderr);
        --running_;
        succeeded_ = false;
        waiting_.clear();
        return false;
    }
}

void CJobQueue::start(const Job& job) {
    print("%s\n", job.description);
    ++running_;
}

// A thread that has done its job goes on with the one that was added last.
void CJobQueue::work(Job job) {
    for (;;) {
        int status = RunProcess(job.command);
        std::lock_guard lock(mutex_);
        if (status != 0 && succeeded_) fail(job, status);
        --running_;
        if (waiting_.empty()) {
            if (running_ == 0) idle_.notify_all();
            return;
        }
        job = std::move(waiting_.back());
        waiting_.pop_back();
        start(job);
    }
}

void CJobQueue::fail(const Job& job, int status) {
    succeeded_ = false;
    waiting_.clear();
    if (status > 0) print("(0): error: process terminated abnormally (0x%x): %s\n", status, job.command.text());
    if (verbose_) printCommand(job.command, status);
}

bool CJobQueue::WaitAll() {
    std::unique_lock lock(mutex_);
    idle_.wait(lock, [&] { return running_ == 0; });
    return succeeded_;
}

void CJobQueue::Stop() {
    {
        std::lock_guard lock(mutex_);
        waiting_.clear();
    }
    for (std::thread& thread : threads_)
        thread.join();
    threads_.clear();
}
