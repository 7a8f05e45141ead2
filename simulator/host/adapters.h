#pragma once

#include "system/network.h"

// The computer's adapters; none when the system doesn't tell.
std::vector<network::Adapter> knownAdapters();

// Of the first adapter that is a real one; zeros without any.
network::MacAddress firstAdapterAddress();
