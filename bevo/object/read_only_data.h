#pragma once
// The constants of the generated code: equal ones are one item.

#include "bevo/object/addresses.h"
#include "common/container/byte_pool.h"
#include "system/bytes.h"

#include <deque>
#include <string>
#include <unordered_map>

struct ReadOnlyItem {
    uint32_t offset;
    uint32_t size;
    ReferenceList references; // receive the offset
};

class ReadOnlyData {
public:
    ReadOnlyItem& add(std::span<const uint8_t> bytes) {
        ReadOnlyItem*& known = byContent_[std::string(textOf(bytes))];
        if (!known) known = &items_.emplace_back(pool_.add(bytes), uint32_t(bytes.size()));
        return *known;
    }

    const std::vector<uint8_t>& bytes() const { return bytes_; }
    const std::deque<ReadOnlyItem>& items() const { return items_; }

private:
    std::vector<uint8_t> bytes_;
    container::BytePool pool_{bytes_};
    std::deque<ReadOnlyItem> items_;
    std::unordered_map<std::string, ReadOnlyItem*> byContent_;
};
