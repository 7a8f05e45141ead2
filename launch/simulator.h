#pragma once
// The simulated device on this computer.

#include "system/network.h"

#include <chrono>

// The one that runs, or a new one, but never another user's. It throws when none answers in time.
network::MacAddress startSimulator(std::chrono::seconds patience = std::chrono::seconds(15));

// Whether the user's own device is on the virtual cable between it and this computer.
bool isOnCable();

// Makes the cable, whose other end is this computer's adapter with the address 10.9.8.1, and sees to it that the next
// simulator is on it. Only root can do that; what follows is done as the user who has called sudo.
void prepareCable();
