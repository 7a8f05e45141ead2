#pragma once
// The constants of all objects that are linked: equal ones become one item.

#include "common/container/byte_pool.h"
#include "mofa/model/model.h"

namespace mofa {

class ReadOnlyPool {
public:
    explicit ReadOnlyPool(Model& model);

    // Returns the item's position in readOnlyItems.
    Index add(std::span<const uint8_t> bytes);

private:
    Model& model_;
    container::BytePool bytes_;
    std::unordered_map<uint64_t, Index> itemsByRange_;
};

}
