#pragma once
// What the simulator and those who start it must agree on.

#include "system/network.h"

namespace simulator {

constexpr char instanceLock[] = "17E659F1-0164-41BA-89EB-1E8808D834F7"; // the one that runs holds it
constexpr char settingsKey[] = "Kavor/KvOS Simulator/Settings";

// The two adapters of the virtual cable between this computer and the device.
constexpr char hostEnd[] = "kavor0", deviceEnd[] = "kavor1";

// The computer's adapters; none when the system doesn't tell.
std::vector<network::Adapter> knownAdapters();

// The permanent one of the computer's first built-in adapter, or else of its first. The cable, which comes and goes,
// never counts, and its device's end gets this address too: so a project keeps its target.
network::MacAddress deviceAddress(const std::vector<network::Adapter>& adapters = knownAdapters());

// Whether the simulator that answers is another user's: all on a computer have the same port or cable, and the same
// address. One that root has started may be anybody's, and root may use any.
bool isAnotherUsers();

}
