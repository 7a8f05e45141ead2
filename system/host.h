#pragma once
// What changes from one run to the next: clocks, random numbers, new identifiers. A test can fix all of it.

#include "system/com.h"

#include <cstdint>
#include <ctime>
#include <span>

class Host {
public:
    virtual ~Host() = default;
    virtual int64_t time();                  // nanoseconds since 1970, UTC
    virtual int64_t steadyTime();            // nanoseconds that never go back
    virtual std::tm localTime(int64_t time); // in the user's time zone
    virtual void randomBytes(std::span<uint8_t> bytes);
    virtual GUID newGuid();

    static Host& current();
};

// Puts another host in place for as long as this object lives.
class HostOverride {
public:
    explicit HostOverride(Host& host);
    ~HostOverride();

private:
    Host* previous_;
};
