#pragma once

#include "common/model/lists.h"
#include "modra/parts/part.h"

#include <algorithm>

namespace modra {

// The lines at which a parser can start in the middle of a file, ascending. They change while others read the module,
// so they keep away from its arena.
class ReparsePoints final : public Part<IKvIntegerListImpl> {
public:
    explicit ReparsePoints(Owner& owner) : Part(owner) {}

    // 0 when there is none.
    LONG lastUpTo(LONG line) const {
        const size_t count = countUpTo(line);
        return count ? items[count - 1] : 0;
    }
    void keepUpTo(LONG line) { items.resize(countUpTo(line)); }

private:
    size_t countUpTo(LONG line) const { return line ? std::ranges::upper_bound(items, line) - items.begin() : 0; }
};

}
