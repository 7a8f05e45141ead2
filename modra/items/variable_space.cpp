#include "modra/items/variable_space.h"

#include <algorithm>

namespace modra {

std::optional<uint32_t> CKvVariableSpace::Allocate(uint32_t size) {
    const auto hole = std::ranges::find_if(holes_, [&](Hole hole) { return hole.end - hole.start >= size; });
    if (hole != holes_.end()) {
        const uint32_t offset = hole->start;
        hole->start += size;
        if (hole->start == hole->end) holes_.erase(hole);
        return offset;
    }
    if (size > UINT32_MAX - top_ || top_ == UINT32_MAX) return std::nullopt;
    top_ += size;
    highWater_ = std::max(highWater_, top_);
    return top_ - size;
}

void CKvVariableSpace::Free(uint32_t offset, uint32_t size) {
    if (size == 0) return;
    Hole freed{offset, offset + size};
    auto next = std::ranges::upper_bound(holes_, offset, {}, &Hole::start);
    if (next != holes_.end() && next->start == freed.end) {
        freed.end = next->end;
        next = holes_.erase(next);
    }
    if (next != holes_.begin() && next[-1].end == freed.start) {
        freed.start = next[-1].start;
        next = holes_.erase(next - 1);
    }
    if (freed.end == top_)
        top_ = freed.start;
    else
        holes_.insert(next, freed);
}

void CKvVariableSpace::Reset() {
    holes_.clear();
    top_ = highWater_ = 0;
}

}
