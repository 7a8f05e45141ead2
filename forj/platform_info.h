#pragma once
// The platform that a project is built for: a folder with a description (*.kp) and a header (*.kph).

#include <cstdint>
#include <string>
#include <string_view>

struct PlatformInfo {
    std::string folder; // "/platforms/P1"
    std::string header; // "/platforms/P1/p.kph"
    std::string version;
    std::string defines; // further options for the compilers
    uint64_t ram = 0, rom = 0;
    int64_t codeBits = 16, dataBits = 16;
};

enum class PlatformState { valid, missing, incomplete };
PlatformState ReadPlatformInfo(std::string_view platformsFolder, std::string_view name, PlatformInfo& info);

// "48K" is 49152, "2 M" is 2097152.
uint64_t ParseSize(std::string_view text);
