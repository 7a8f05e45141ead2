#pragma once
// The constants of the generated code, packed together: an item may lie inside earlier ones or overlap their end.

#include "bevo/object/addresses.h"

#include <cstdint>
#include <deque>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

struct ReadOnlyItem {
    uint32_t offset;
    uint32_t size;
    ReferenceList references; // receive the offset
};

class ReadOnlyData {
public:
    ReadOnlyItem& add(std::span<const uint8_t> bytes);

    const std::vector<uint8_t>& pool() const { return pool_; }
    const std::deque<ReadOnlyItem>& items() const { return items_; }

private:
    uint32_t place(std::span<const uint8_t> bytes);
    uint32_t findInside(std::span<const uint8_t> bytes) const;
    uint32_t overlapAtEnd(std::span<const uint8_t> bytes) const;
    void append(std::span<const uint8_t> bytes);

    std::vector<uint8_t> pool_;
    std::deque<ReadOnlyItem> items_;
    std::unordered_map<std::string, ReadOnlyItem*> byContent_;
    std::unordered_map<uint32_t, std::vector<uint32_t>> places_; // where each group of four bytes occurs
};
