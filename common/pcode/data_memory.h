#pragma once
// The memory that a P-code program works in: little-endian, without alignment, and safe at any address.

#include "system/bytes.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <span>
#include <vector>

namespace pcode {

class DataMemory {
public:
    explicit DataMemory(size_t size) : bytes_(size) {}

    size_t size() const { return bytes_.size(); }

    // An 8-, 16- or 32-bit value; 0 when it doesn't lie whole in the memory.
    template <class T> T read(uint32_t address) const {
        T value = 0;
        if (rangeInside(address, sizeof(T), size())) std::memcpy(&value, bytes_.data() + address, sizeof(T));
        return value;
    }

    // False, and nothing is written, when the value doesn't fit.
    template <class T> bool write(uint32_t address, T value) {
        if (!rangeInside(address, sizeof(T), size())) return false;
        std::memcpy(bytes_.data() + address, &value, sizeof(T));
        return true;
    }

    // The bytes from `address` on, `count` of them or as many as there are.
    std::span<uint8_t> bytes(uint32_t address, size_t count) {
        size_t from = std::min<size_t>(address, size());
        return std::span(bytes_).subspan(from, std::min(count, size() - from));
    }
    std::span<uint8_t> bytes() { return bytes_; }

private:
    std::vector<uint8_t> bytes_;
};

}
