#pragma once

#include "system/network.h"

// Gives the project file of the user's own copy of a sample, in the folder of their projects. The first time it is
// made, as a debug project for this device; after that it is left alone, but for a target that no device has any more.
std::string ownCopyOf(const std::string& sample, const network::MacAddress& device);
