#pragma once
// Read-only data: constants that lie within earlier ones share their bytes.

#include "mofa/model.h"

namespace mofa {

class ReadOnlyPool {
public:
    explicit ReadOnlyPool(Model& model);

    // Stores the bytes at the first place in RDATA where they are already, or where they continue what ends it, or else
    // behind it. Returns the item's position in readOnlyItems.
    Index add(std::span<const uint8_t> bytes);

private:
    DWORD place(std::span<const uint8_t> bytes) const;
    bool matches(DWORD offset, std::span<const uint8_t> bytes) const;
    void indexPairs();
    static uint16_t pairAt(const uint8_t* bytes) { return uint16_t(bytes[0] | bytes[1] << 8); }

    Model& model_;
    std::vector<uint8_t>& pool_;
    std::unordered_map<std::string, Index> itemsByContent_;
    std::unordered_map<uint64_t, Index> itemsByRange_;
    // For each pair of bytes the first place where it occurs, and from each place the next one with the same pair.
    std::vector<DWORD> firstPlace_ = std::vector<DWORD>(0x10000, none), lastPlace_ = firstPlace_, nextPlace_;
};

}
