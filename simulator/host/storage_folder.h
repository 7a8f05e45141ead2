#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>

// The files of the simulated device: its log, and below "kvos" its storage chips.
class StorageFolder {
public:
    using Log = std::function<void(std::string_view message)>;
    StorageFolder(std::string folder, Log log) : folder_(std::move(folder)), log_(std::move(log)) {}

    std::string logFile() const { return folder_ + "log.txt"; }
    std::string backingFile(std::string_view name) const;

    // Creates a file whole or not at all. One that lost its end gets it back, erased.
    void prepare(std::string_view name, std::span<const uint8_t> erased) const; // throws a SystemError
    void protect(std::string_view name) const;                                  // from other users of this computer
    size_t read(std::string_view name, uint32_t offset, std::span<uint8_t> bytes) const;
    size_t write(std::string_view name, uint32_t offset, std::span<const uint8_t> bytes) const;

private:
    std::string folder_;
    Log log_;
};
