#include "simulator/device/storage.h"

#include "system/bytes.h"

#include <algorithm>

size_t SectorBuffer::put(uint32_t offset, std::span<const uint8_t> data) {
    if (offset >= size) return 0;
    size_t count = std::min<size_t>(data.size(), size - offset);
    std::copy_n(data.begin(), count, bytes.begin() + offset);
    return count;
}

size_t SectorBuffer::get(uint32_t offset, std::span<uint8_t> data) const {
    if (offset >= size) return 0;
    size_t count = std::min<size_t>(data.size(), size - offset);
    std::copy_n(bytes.begin() + offset, count, data.begin());
    return count;
}

bool Storage::EepromRead(uint32_t offset, std::span<uint8_t> bytes) {
    return rangeInside(offset, bytes.size(), eepromSize) &&
           host_.ReadBackingFile("eeprom", offset, bytes) == bytes.size();
}

bool Storage::EepromWrite(uint32_t offset, std::span<const uint8_t> bytes) {
    return rangeInside(offset, bytes.size(), eepromSize) &&
           host_.WriteBackingFile("eeprom", offset, bytes) == bytes.size();
}

bool Storage::sectorRead(uint32_t sector, SectorBuffer& buffer) {
    return sector < sectorCount &&
           host_.ReadBackingFile("fd", sector * SectorBuffer::size, buffer.bytes) == SectorBuffer::size;
}

bool Storage::sectorWrite(uint32_t sector, const SectorBuffer& buffer) {
    return sector < sectorCount &&
           host_.WriteBackingFile("fd", sector * SectorBuffer::size, buffer.bytes) == SectorBuffer::size;
}

void Storage::loadFlash() {
    size_t count = host_.ReadBackingFile("flash", 0, flash_);
    std::fill(flash_.begin() + ptrdiff_t(count), flash_.end(), uint8_t(0xFF));
}

bool Storage::writeApplicationBlock(uint32_t block, std::span<const uint8_t, blockSize> bytes) {
    uint64_t offset = uint64_t(block) * blockSize;
    if (!rangeInside(offset, blockSize, applicationSize)) return false;
    auto place = uint32_t(applicationStart + offset);
    if (host_.WriteBackingFile("flash", place, bytes) != blockSize) return false;
    std::copy(bytes.begin(), bytes.end(), flash_.begin() + place);
    return true;
}
