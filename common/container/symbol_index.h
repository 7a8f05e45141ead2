#pragma once
// Finds names in SYMBOLS. The table holds offsets only; the texts stay in the section, each ended by a zero byte.

#include "interfaces/mofa.h"

#include <span>
#include <string_view>
#include <vector>

namespace container {

class SymbolIndex {
public:
    // The offset of the text, to be set when the text is new: then it is MOFA_NONE.
    DWORD& offsetOf(std::string_view text, std::span<const uint8_t> symbols);
    void clear() { *this = {}; }

private:
    struct Slot {
        uint32_t hash = 0;
        DWORD offset = MOFA_NONE; // of a free slot
    };
    void grow();

    std::vector<Slot> slots_ = std::vector<Slot>(64); // a power of two
    size_t count_ = 0;
};

}
