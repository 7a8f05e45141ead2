#pragma once
// Read-only data: constants that lie within earlier ones share their bytes.

#include "mofa/model/model.h"

namespace mofa {

class ReadOnlyPool {
public:
    explicit ReadOnlyPool(Model& model);

    // Stores the bytes at the first place in RDATA where they are already, or where they continue what ends it, or else
    // behind it. Returns the item's position in readOnlyItems.
    Index add(std::span<const uint8_t> bytes);

private:
    static constexpr int chainBits = 12;

    DWORD place(std::span<const uint8_t> bytes) const;
    bool matches(DWORD offset, std::span<const uint8_t> bytes) const;
    void indexPairs();
    static size_t chainOf(const uint8_t* pair) {
        constexpr uint32_t spread = 2654435761; // a prime near 2^32 / 1.618
        return (pair[0] | pair[1] << 8) * spread >> (32 - chainBits);
    }

    Model& model_;
    std::vector<uint8_t>& pool_;
    std::unordered_map<std::string, Index> itemsByContent_;
    std::unordered_map<uint64_t, Index> itemsByRange_;
    // The places in RDATA by their first two bytes: where each chain begins and ends, and the next place on it.
    std::vector<DWORD> first_ = std::vector<DWORD>(1 << chainBits, none), last_ = first_, next_;
};

}
