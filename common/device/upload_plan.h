#pragma once
// Which blocks of an application image the device needs, and what an image tells about itself.

#include <cstdint>
#include <deque>
#include <span>
#include <string>
#include <vector>

// Blocks in a row that are sent, or that the device keeps.
struct BlockRun {
    bool isKept;
    uint32_t count;
    bool operator==(const BlockRun&) const = default;
};
// Compares with what the device holds, `unit` bytes at a time. Both images consist of whole blocks.
std::deque<BlockRun> planUpload(std::span<const uint8_t> image, std::span<const uint8_t> held, size_t unit);

// A script may have put its signature behind the image's end. When that fills no block, it is not for the device.
void dropUnevenEnd(std::vector<uint8_t>& image);

// The names in the image's header; empty when they don't lie in it.
std::string buildId(std::span<const uint8_t> image);
std::string requiredFirmware(std::span<const uint8_t> image); // "SIMULATOR-3.60"
