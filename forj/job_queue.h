#pragma once
// Compilers at work side by side.

#include "forj/command.h"

#include <condition_variable>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

class CJobQueue {
public:
    CJobQueue(size_t maximumRunning, bool verbose) : maximumRunning_(maximumRunning), verbose_(verbose) {}
    ~CJobQueue() { Stop(); }

    // False when the job is refused because another one has failed.
    bool AddJob(std::string description, Command command);
    bool WaitAll(); // whether all jobs succeeded
    void Stop();    // drops the waiting jobs and waits for the running ones

private:
    struct Job {
        std::string description; // printed when it starts
        Command command;
    };
    void work(Job job);
    void start(const Job& job);
    void fail(const Job& job, int status);

    const size_t maximumRunning_;
    const bool verbose_;
    std::mutex mutex_; // over all that follows
    std::condition_variable idle_;
    size_t running_ = 0;
    std::vector<Job> waiting_;
    std::vector<std::thread> threads_;
    bool succeeded_ = true;
};
