#include "common/protocol/simulator.h"

#include "common/protocol/messages.h"
#include "system/errors.h"
#include "system/files.h"
#include "system/text.h"

#include <algorithm>
#include <cstdio>

#include <net/if.h>
#include <unistd.h>

namespace simulator {
namespace {

// Of the socket that has this port or adapter in one of the system's tables.
std::optional<unsigned> userOf(const char* table, const char* format, unsigned place) {
    try {
        for (const std::string& line : text::split(files::readText(table), '\n')) {
            unsigned found, user;
            if (std::sscanf(line.c_str(), format, &found, &user) == 2 && found == place) return user;
        }
    } catch (const errors::SystemError&) { // a container may lack the table
    }
    return std::nullopt;
}

}

std::vector<network::Adapter> knownAdapters() {
    try {
        return network::adapters();
    } catch (const errors::SystemError&) {
        return {};
    }
}

network::MacAddress deviceAddress(const std::vector<network::Adapter>& adapters) {
    constexpr network::MacAddress none{}, withoutAdapter{0, 1, 2, 3, 4, 200};
    const auto rank = [&](const network::Adapter& adapter) {
        if (adapter.loopback || adapter.mac == none || adapter.name == hostEnd || adapter.name == deviceEnd) return 0;
        return adapter.builtIn ? 2 : 1; // those of docks come and go
    };
    const auto best = std::ranges::max_element(adapters, {}, rank); // the first of them
    return best == adapters.end() || !rank(*best) ? withoutAdapter : best->permanentMac;
}

bool isAnotherUsers() {
    constexpr unsigned root = 0;
    const unsigned own = getuid();
    if (own == root) return false;
    //   12: 00000000:FFFF 00000000:0000 07 00000000:00000000 00:00000000 00000000  1000        0 ...
    constexpr char ofPort[] = "%*u: %*x:%x %*x:%*x %*x %*x:%*x %*x:%*x %*x %u";
    // 000000007fb70187 3      3    0003   3     1 0      1000   426244
    constexpr char ofAdapter[] = "%*s %*d %*d 0003 %u %*d %*u %u";
    std::optional<unsigned> user = userOf("/proc/thread-self/net/udp", ofPort, protocol::devicePort);
    const unsigned cable = if_nametoindex(deviceEnd);
    if (!user && cable) user = userOf("/proc/thread-self/net/packet", ofAdapter, cable);
    return user && *user != root && *user != own;
}

}
