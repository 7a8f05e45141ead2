#include "common/container/symbol_index.h"

#include <cstring>
#include <functional>

namespace container {

static uint32_t hashOf(std::string_view text) { return uint32_t(std::hash<std::string_view>()(text)); }

static bool isAt(DWORD offset, std::string_view text, std::span<const uint8_t> symbols) {
    if (offset >= symbols.size() || symbols.size() - offset <= text.size()) return false;
    return !std::memcmp(symbols.data() + offset, text.data(), text.size()) && !symbols[offset + text.size()];
}

DWORD& SymbolIndex::offsetOf(std::string_view text, std::span<const uint8_t> symbols) {
    if (count_ * 2 >= slots_.size()) grow();
    const uint32_t hash = hashOf(text);
    const size_t mask = slots_.size() - 1;
    size_t slot = hash & mask;
    while (slots_[slot].offset != MOFA_NONE && !(slots_[slot].hash == hash && isAt(slots_[slot].offset, text, symbols)))
        slot = (slot + 1) & mask;
    if (slots_[slot].offset == MOFA_NONE) {
        slots_[slot].hash = hash;
        ++count_;
    }
    return slots_[slot].offset;
}

void SymbolIndex::grow() {
    const std::vector<Slot> old = std::exchange(slots_, std::vector<Slot>(slots_.size() * 2));
    const size_t mask = slots_.size() - 1;
    for (const Slot& each : old) {
        if (each.offset == MOFA_NONE) continue;
        size_t slot = each.hash & mask;
        while (slots_[slot].offset != MOFA_NONE)
            slot = (slot + 1) & mask;
        slots_[slot] = each;
    }
}

}
