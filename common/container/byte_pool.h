#pragma once
// The bytes of RDATA, where a constant may lie inside earlier ones or overlap their end.

#include <cstdint>
#include <span>
#include <vector>

namespace container {

class BytePool {
public:
    static constexpr size_t largest = 0xFFFF; // that a program can have

    // The section may hold bytes already, and others may change it.
    explicit BytePool(std::vector<uint8_t>& section) : section_(section) {}

    // The offset of the first place that has all the bytes; else they go on from the longest end of the section that
    // they begin with.
    uint32_t add(std::span<const uint8_t> bytes);

private:
    static constexpr uint32_t nowhere = 0xFFFFFFFF;
    static constexpr int chainBits = 12;
    // The places whose first four bytes have one hash, from the start of the section on.
    struct Chain {
        uint32_t first = nowhere, last = nowhere, length = 0;
    };

    uint32_t find(std::span<const uint8_t> bytes);
    size_t overlapAtEnd(std::span<const uint8_t> bytes) const;
    void indexNewPlaces();
    Chain& chainOf(const uint8_t* group);

    std::vector<uint8_t>& section_;
    std::vector<Chain> chains_ = std::vector<Chain>(1 << chainBits);
    std::vector<uint32_t> next_; // on its chain, by place
};

}
