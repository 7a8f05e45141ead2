#include "mofa/linking/read_only_pool.h"

#include "mofa/model/failure.h"

namespace mofa {

static uint64_t rangeKey(DWORD offset, size_t size) { return uint64_t(offset) << 32 | DWORD(size); }

ReadOnlyPool::ReadOnlyPool(Model& model) : model_(model), bytes_(model.file->bytes(MOFA_SECTION_RDATA)) {
    for (Index i = 0; i < model.readOnlyItems.size(); ++i)
        itemsByRange_.try_emplace(rangeKey(model.readOnlyItems[i].offset, model.readOnlyItems[i].size), i);
}

Index ReadOnlyPool::add(std::span<const uint8_t> bytes) {
    const DWORD offset = bytes_.add(bytes);
    if (model_.file->bytes(MOFA_SECTION_RDATA).size() > bytes_.largest)
        fail(errors::notEnoughMemory, "RData section is too big (%d bytes limit for RData)", bytes_.largest);

    auto [item, isNew] = itemsByRange_.try_emplace(rangeKey(offset, bytes.size()), Index(model_.readOnlyItems.size()));
    if (isNew) model_.readOnlyItems.push_back({offset, DWORD(bytes.size()), {}});
    return item->second;
}

}
