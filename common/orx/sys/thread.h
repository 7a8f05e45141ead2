#pragma once

#include "common/orx/ref/ref_count.h"

#include <functional>

#include <pthread.h>

namespace orx::sys {

class Thread {
public:
    enum WaitResult { Ended = 0, Failed = -1, Timeout = -2 };
    static constexpr uint32_t forever = UINT32_MAX;

    Thread();
    ~Thread();
    Thread(const Thread&) = delete;
    Thread& operator=(const Thread&) = delete;

    bool Start(std::function<void()> procedure);
    bool Start(void (*procedure)(void*), void* argument);
    WaitResult Wait(uint32_t milliseconds = forever);
    void Close(); // a thread that still runs goes on by itself

private:
    struct Run;
    static void* Enter(void* run);

    ref::StrongRef<Run> run_;
    pthread_t id_ = {};
    bool isJoined_ = false;
};

}
