#pragma once
// How every loader tells the end of an upload.

#include <string_view>

constexpr std::string_view applicationLoaded = "Application file successfully loaded into the target.";
constexpr std::string_view firmwareLoaded = "Firmware file successfully loaded into the target.";
constexpr std::string_view applicationNotLoaded = "Failed to upload application file to the target";
constexpr std::string_view firmwareNotLoaded = "Failed to upload firmware file to the target";
constexpr std::string_view loadCancelled = "Loading is cancelled by user.";
