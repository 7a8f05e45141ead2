#include "bevo/object/read_only_data.h"

#include <algorithm>
#include <cstring>

static constexpr uint32_t notFound = 0xFFFFFFFF;
static constexpr size_t groupSize = 4;
static constexpr size_t searchedSize = 0x10000; // no program can have more constants, whatever they share

static uint32_t groupAt(const uint8_t* bytes) {
    uint32_t group;
    std::memcpy(&group, bytes, groupSize);
    return group;
}

ReadOnlyItem& ReadOnlyData::add(std::span<const uint8_t> bytes) {
    ReadOnlyItem*& known = byContent_[std::string(bytes.begin(), bytes.end())];
    if (!known) known = &items_.emplace_back(place(bytes), uint32_t(bytes.size()));
    return *known;
}

// The first place that has all the bytes, else one that overlaps the end of the pool, else the end itself.
uint32_t ReadOnlyData::place(std::span<const uint8_t> bytes) {
    const uint32_t inside = findInside(bytes);
    if (inside != notFound) return inside;
    const uint32_t overlap = overlapAtEnd(bytes);
    const uint32_t offset = uint32_t(pool_.size()) - overlap;
    append(bytes.subspan(overlap));
    return offset;
}

// Looks only where the rarest group of the bytes occurs, so that texts which begin alike cost no more than others.
uint32_t ReadOnlyData::findInside(std::span<const uint8_t> bytes) const {
    if (bytes.size() < groupSize) {
        const auto found = std::search(pool_.begin(), pool_.end(), bytes.begin(), bytes.end());
        return found == pool_.end() ? notFound : uint32_t(found - pool_.begin());
    }
    const std::vector<uint32_t>* rarest = nullptr;
    size_t rarestAt = 0;
    for (size_t at = 0; at + groupSize <= bytes.size(); ++at) {
        const auto found = places_.find(groupAt(&bytes[at]));
        if (found == places_.end()) return notFound;
        if (rarest && found->second.size() >= rarest->size()) continue;
        rarest = &found->second;
        rarestAt = at;
    }
    for (uint32_t place : *rarest) {
        if (place < rarestAt || place - rarestAt + bytes.size() > pool_.size()) continue;
        if (std::equal(bytes.begin(), bytes.end(), pool_.begin() + (place - rarestAt)))
            return uint32_t(place - rarestAt);
    }
    return notFound;
}

// The longest end of the pool that the bytes begin with.
uint32_t ReadOnlyData::overlapAtEnd(std::span<const uint8_t> bytes) const {
    for (size_t length = std::min(pool_.size(), bytes.size() - 1); length; --length)
        if (std::equal(pool_.end() - ptrdiff_t(length), pool_.end(), bytes.begin())) return uint32_t(length);
    return 0;
}

void ReadOnlyData::append(std::span<const uint8_t> bytes) {
    const size_t firstGroup = pool_.size() < groupSize ? 0 : pool_.size() - groupSize + 1;
    pool_.insert(pool_.end(), bytes.begin(), bytes.end());
    for (size_t at = firstGroup; at + groupSize <= std::min(pool_.size(), searchedSize); ++at)
        places_[groupAt(&pool_[at])].push_back(uint32_t(at));
}
