#include "system/host.h"

#include "system/errors.h"

#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <sys/random.h>

namespace {

std::atomic<Host*> overriding{nullptr};

template <class Clock> int64_t nanoseconds() {
    return std::chrono::duration_cast<std::chrono::nanoseconds>(Clock::now().time_since_epoch()).count();
}

}

int64_t Host::time() { return nanoseconds<std::chrono::system_clock>(); }
int64_t Host::steadyTime() { return nanoseconds<std::chrono::steady_clock>(); }

std::tm Host::localTime(int64_t time) {
    constexpr int64_t second = 1'000'000'000;
    std::time_t seconds = time / second - (time % second < 0);
    std::tm local{};
    tzset(); // or a device that stays switched on doesn't follow when the computer gets another zone
    localtime_r(&seconds, &local);
    return local;
}

void Host::randomBytes(std::span<uint8_t> bytes) {
    while (!bytes.empty()) {
        ssize_t count = getrandom(bytes.data(), bytes.size(), 0);
        if (count < 0 && errno != EINTR) throw errors::SystemError(errors::last(), "random numbers");
        if (count > 0) bytes = bytes.subspan(size_t(count));
    }
}

GUID Host::newGuid() {
    GUID guid;
    uint8_t bytes[sizeof guid];
    randomBytes(bytes);
    std::memcpy(&guid, bytes, sizeof guid);
    guid.Data3 = uint16_t((guid.Data3 & 0x0FFF) | 0x4000); // version 4: random
    guid.Data4[0] = uint8_t((guid.Data4[0] & 0x3F) | 0x80);
    return guid;
}

Host& Host::current() {
    static Host system;
    Host* host = overriding.load(std::memory_order_acquire);
    return host ? *host : system;
}

HostOverride::HostOverride(Host& host) : previous_(overriding.exchange(&host)) {}
HostOverride::~HostOverride() { overriding = previous_; }
