#pragma once
// A network in which a test is alone with this computer, and may use the well-known ports.

#include "system/network.h"
#include "system/process.h"

#include <cstring>
#include <fstream>
#include <functional>
#include <gtest/gtest.h>
#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <thread>

// Gives a plain user the right. They stay who they are: a nameless user could not start the web engine's sandbox.
inline bool enterOwnUserNamespace() {
    const unsigned user = geteuid(), group = getegid();
    if (unshare(CLONE_NEWUSER)) return false;
    const auto keep = [](const char* map, unsigned id) { std::ofstream(map) << id << ' ' << id << " 1"; };
    std::ofstream("/proc/self/setgroups") << "deny";
    keep("/proc/self/uid_map", user);
    keep("/proc/self/gid_map", group);
    return true;
}

// For the calling thread and whatever it starts. It has an adapter, as nearly every computer has; the simulated device
// takes its address. False without the right to make networks.
inline bool enterOwnNetwork() {
    if (unshare(CLONE_NEWNET) && (!enterOwnUserNamespace() || unshare(CLONE_NEWNET))) return false;
    // Debian 13 and Ubuntu drop what comes from an address to which there is no way, as that of a new device.
    std::ofstream("/proc/sys/net/ipv4/conf/all/rp_filter") << 0;
    std::ofstream("/proc/sys/net/ipv4/conf/default/rp_filter") << 0;
    network::UdpSocket socket({network::anyAddress, 0});
    ifreq loopback{};
    std::strcpy(loopback.ifr_name, "lo");
    loopback.ifr_flags = IFF_UP;
    return ioctl(socket.descriptor(), SIOCSIFFLAGS, &loopback) == 0 &&
           process::run({"/usr/bin/env", "ip", "link", "add", "eth0", "type", "veth", "peer", "name", "eth1"})
                   .exitCode == 0;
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
