#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace vexa {

using VersionTriple = std::array<int, 3>; // major, minor, build

constexpr uint32_t packVersion(const VersionTriple& version) {
    return uint32_t(version[0] & 0xFFFF) << 16 | uint32_t(version[1] & 0xFF) << 8 | uint32_t(version[2] & 0xFF);
}

constexpr uint32_t ownVersion = packVersion({5, 4, 50});
constexpr const char* ownVersionText = "5.04.50 (x86)";

// "5..4.50.7" is 5, 4, 50; what is missing is 0.
VersionTriple ParseVersionTriple(std::string_view text, char separator = '.');

}
