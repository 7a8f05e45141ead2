#pragma once

#include "system/host.h"

// Lets the object lose its patience sooner.
struct FastClock : Host {
    int64_t steadyTime() override { return Host::steadyTime() * 4; }
};
