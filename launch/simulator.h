#pragma once
// The simulated device on this computer.

#include "system/network.h"

// The one that runs, or a new one.
network::MacAddress startSimulator();

// Gives the device a network: one end of a virtual cable, whose other end is this computer's adapter with the address
// 10.9.8.1. Throws when the rights for that are missing.
void connectSimulator();
