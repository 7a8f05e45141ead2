#pragma once
// A network for one test program, where no port is taken and no other adapter exists.

#include <cstdlib>
#include <fstream>
#include <sched.h>
#include <unistd.h>

// Leaves the computer's network for one with a cable: "near" has the address 10.9.8.1, "far" is its other end. False
// when there is no right to do so.
inline bool enterOwnNetwork() {
    if (unshare(CLONE_NEWNET) != 0) {
        uid_t user = getuid();
        gid_t group = getgid();
        if (unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0) return false;
        std::ofstream("/proc/self/setgroups") << "deny";
        std::ofstream("/proc/self/uid_map") << "0 " << user << " 1";
        std::ofstream("/proc/self/gid_map") << "0 " << group << " 1";
    }
    return std::system("ip link set lo up &&"
                       "ip link add near address 02:11:22:33:44:55 type veth peer name far &&"
                       "ip address add 10.9.8.1/24 broadcast 10.9.8.255 dev near &&"
                       "ip link set near up && ip link set far up") == 0;
}
