#pragma once
// The device's storage chips, kept in backing files: EEPROM, flash with the application, and the flash disk's pages.

#include "simulator/device/host.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

// A page of the flash disk on its way from or to the chip.
struct SectorBuffer {
    static constexpr uint32_t size = 264;
    std::array<uint8_t, size> bytes{};
    size_t put(uint32_t offset, std::span<const uint8_t> data); // both are cut to the page and return the bytes copied
    size_t get(uint32_t offset, std::span<uint8_t> data) const;
};

class Storage {
public:
    static constexpr uint32_t eepromSize = 2048;
    static constexpr uint32_t flashSize = 0x100000;
    static constexpr uint32_t applicationStart = 0x40000; // of the application's area in the flash
    static constexpr uint32_t applicationSize = 0xC0000;
    static constexpr uint32_t blockSize = 128; // of an upload
    static constexpr uint32_t sectorCount = 4096;

    explicit Storage(DeviceHost& host) : host_(host) {}

    // False: the range leads outside, or the file can't be used.
    bool EepromRead(uint32_t offset, std::span<uint8_t> bytes);
    bool EepromWrite(uint32_t offset, std::span<const uint8_t> bytes);

    // Page `sector` of the flash disk's file.
    bool sectorRead(uint32_t sector, SectorBuffer& buffer);
    bool sectorWrite(uint32_t sector, const SectorBuffer& buffer);

    void loadFlash();
    std::span<const uint8_t> application() const { return std::span(flash_).subspan(applicationStart); }
    bool writeApplicationBlock(uint32_t block, std::span<const uint8_t, blockSize> bytes);

private:
    DeviceHost& host_;
    std::vector<uint8_t> flash_ = std::vector<uint8_t>(flashSize, 0xFF);
};
