#include "mofa/model/rdata_pool.h"

#include "mofa/model/failure.h"
#include "system/bytes.h"

#include <algorithm>

namespace mofa {

namespace {

constexpr size_t largestPool = 0xFFFF;

uint64_t rangeKey(DWORD offset, size_t size) { return uint64_t(offset) << 32 | DWORD(size); }

}

ReadOnlyPool::ReadOnlyPool(Model& model) : model_(model), pool_(model.file->bytes(MOFA_SECTION_RDATA)) {
    for (Index i = 0; i < model.readOnlyItems.size(); ++i)
        itemsByRange_.try_emplace(rangeKey(model.readOnlyItems[i].offset, model.readOnlyItems[i].size), i);
}

Index ReadOnlyPool::add(std::span<const uint8_t> bytes) {
    std::string content(bytes.begin(), bytes.end());
    if (auto known = itemsByContent_.find(content); known != itemsByContent_.end()) return known->second;

    indexPairs();
    DWORD offset = place(bytes);
    if (offset + bytes.size() > pool_.size()) appendBytes(pool_, bytes.subspan(pool_.size() - offset));
    if (pool_.size() > largestPool)
        fail(errors::notEnoughMemory, "RData section is too big (%d bytes limit for RData)", largestPool);

    auto [item, isNew] = itemsByRange_.try_emplace(rangeKey(offset, bytes.size()), Index(model_.readOnlyItems.size()));
    if (isNew) model_.readOnlyItems.push_back({offset, DWORD(bytes.size()), {}});
    itemsByContent_.emplace(std::move(content), item->second);
    return item->second;
}

DWORD ReadOnlyPool::place(std::span<const uint8_t> bytes) const {
    if (bytes.empty()) return 0;
    if (bytes.size() == 1) return DWORD(std::find(pool_.begin(), pool_.end(), bytes[0]) - pool_.begin());
    for (DWORD offset = first_[chainOf(bytes.data())]; offset != none; offset = next_[offset])
        if (matches(offset, bytes)) return offset;
    bool continuesLastByte = !pool_.empty() && pool_.back() == bytes[0];
    return DWORD(pool_.size() - continuesLastByte);
}

bool ReadOnlyPool::matches(DWORD offset, std::span<const uint8_t> bytes) const {
    if (offset >= pool_.size()) return false; // a client has cut the section
    size_t length = std::min(bytes.size(), pool_.size() - offset);
    return std::equal(bytes.begin(), bytes.begin() + ptrdiff_t(length), pool_.begin() + offset);
}

void ReadOnlyPool::indexPairs() {
    for (size_t at = next_.size(); at + 1 < pool_.size(); ++at) {
        size_t chain = chainOf(&pool_[at]);
        (last_[chain] == none ? first_[chain] : next_[last_[chain]]) = DWORD(at);
        last_[chain] = DWORD(at);
        next_.push_back(none);
    }
}

}
