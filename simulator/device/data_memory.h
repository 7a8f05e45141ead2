#pragma once
// The application's data memory. An address that leads outside reads as 0 and writes nothing, whatever it comes from.
//
// A string variable, here "hi" in a variable of 5 characters:
//   02 05 68 69 .. .. ..     length, capacity, characters; what follows the length is undefined

#include "system/bytes.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>

class DataMemory {
public:
    static constexpr uint32_t size = 0x10500;
    static constexpr uint32_t pageSize = 256;

    explicit DataMemory(std::span<uint8_t, size> bytes) : bytes_(bytes) {}

    bool contains(uint32_t address, uint32_t count) const { return rangeInside(address, count, size); }

    // T is uint8_t, uint16_t, uint32_t, float or a packed record.
    template <class T> T read(uint32_t address) const {
        T value{};
        if (contains(address, sizeof(T))) std::memcpy(static_cast<void*>(&value), &bytes_[address], sizeof(T));
        return value;
    }
    template <class T> bool write(uint32_t address, T value) {
        if (!contains(address, sizeof(T))) return false;
        std::memcpy(&bytes_[address], &value, sizeof(T));
        return true;
    }

    // The bytes themselves, to read and write in place; empty when not all of them lie inside.
    std::span<uint8_t> range(uint32_t address, uint32_t count) {
        return contains(address, count) ? bytes_.subspan(address, count) : std::span<uint8_t>();
    }

    bool containsString(uint32_t address) const {
        return contains(address, 2) && contains(address, 2u + std::max(bytes_[address], bytes_[address + 1]));
    }
    std::string string(uint32_t address) const {
        if (!containsString(address)) return {};
        return std::string(reinterpret_cast<const char*>(&bytes_[address + 2]), bytes_[address]);
    }
    uint8_t stringCapacity(uint32_t address) const { return containsString(address) ? bytes_[address + 1] : 0; }
    // Keeps as many characters as the variable takes.
    bool setString(uint32_t address, std::string_view characters) {
        if (!containsString(address)) return false;
        auto count = uint8_t(std::min<size_t>(characters.size(), bytes_[address + 1]));
        std::copy_n(characters.begin(), count, bytes_.begin() + address + 2);
        bytes_[address] = count;
        return true;
    }

private:
    std::span<uint8_t, size> bytes_;
};
