#pragma once
// A network in which a test is alone with this computer, and may use the well-known ports.

#include "system/network.h"

#include <cstring>
#include <functional>
#include <gtest/gtest.h>
#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <thread>

// For the calling thread and whatever it starts. False without the right to make networks.
inline bool enterOwnNetwork() {
    if (unshare(CLONE_NEWNET) && unshare(CLONE_NEWUSER | CLONE_NEWNET)) return false;
    network::UdpSocket socket({network::anyAddress, 0});
    ifreq loopback{};
    std::strcpy(loopback.ifr_name, "lo");
    loopback.ifr_flags = IFF_UP;
    return ioctl(socket.descriptor(), SIOCSIFFLAGS, &loopback) == 0;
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
