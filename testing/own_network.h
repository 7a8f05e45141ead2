#pragma once
// A network in which a test is alone with this computer, and may use the well-known ports.

#include "system/process.h"

#include <functional>
#include <gtest/gtest.h>
#include <sched.h>
#include <thread>

// For the calling thread and whatever it starts. False without the right to make networks.
inline bool enterOwnNetwork() {
    return unshare(CLONE_NEWNET) == 0 && process::run({"/usr/bin/env", "ip", "link", "set", "lo", "up"}).exitCode == 0;
}

// Call it last: without the right to make networks the test counts as skipped.
inline void withOwnNetwork(const std::function<void()>& test, bool (*enter)() = enterOwnNetwork) {
    bool hasNetwork = false;
    std::thread([&] {
        hasNetwork = enter();
        if (hasNetwork) test();
    }).join();
    if (!hasNetwork) GTEST_SKIP() << "needs the right to make networks";
}
