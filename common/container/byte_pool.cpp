#include "common/container/byte_pool.h"

#include "system/bytes.h"

#include <algorithm>

namespace container {

static constexpr size_t groupSize = sizeof(uint32_t);

uint32_t BytePool::add(std::span<const uint8_t> bytes) {
    if (bytes.empty()) return 0;
    if (const uint32_t found = find(bytes); found != nowhere) return found;
    appendBytes(section_, bytes.subspan(overlapAtEnd(bytes)));
    return uint32_t(section_.size() - bytes.size());
}

// Looks only where the rarest group of the bytes occurs, so that texts which begin alike cost no more than others.
uint32_t BytePool::find(std::span<const uint8_t> bytes) {
    if (bytes.size() < groupSize) {
        const auto found = std::ranges::search(section_, bytes);
        return found ? uint32_t(found.begin() - section_.begin()) : nowhere;
    }
    indexNewPlaces();
    size_t rarest = 0;
    for (size_t at = 1; at + groupSize <= bytes.size(); ++at)
        if (chainOf(&bytes[at]).length < chainOf(&bytes[rarest]).length) rarest = at;
    for (uint32_t place = chainOf(&bytes[rarest]).first; place != nowhere; place = next_[place]) {
        if (place < rarest || !rangeInside(place - rarest, bytes.size(), section_.size())) continue;
        if (std::equal(bytes.begin(), bytes.end(), &section_[place - rarest])) return uint32_t(place - rarest);
    }
    return nowhere;
}

size_t BytePool::overlapAtEnd(std::span<const uint8_t> bytes) const {
    size_t length = std::min(section_.size(), bytes.size() - 1);
    while (!std::equal(section_.end() - ptrdiff_t(length), section_.end(), bytes.begin()))
        --length;
    return length;
}

// What lies beyond the largest size needn't be found again: the linker refuses it anyway.
void BytePool::indexNewPlaces() {
    for (auto place = uint32_t(next_.size()); place + groupSize <= std::min(section_.size(), largest); ++place) {
        Chain& chain = chainOf(&section_[place]);
        (chain.length++ ? next_[chain.last] : chain.first) = place;
        chain.last = place;
        next_.push_back(nowhere);
    }
}

BytePool::Chain& BytePool::chainOf(const uint8_t* group) {
    constexpr uint32_t spread = 2654435761; // a prime near 2^32 / 1.618
    uint32_t value;
    std::memcpy(&value, group, groupSize);
    return chains_[value * spread >> (32 - chainBits)];
}

}
