#include "common/orx/ref/buffer.h"

#include <algorithm>
#include <bit>

namespace orx::ref {

size_t GetCapacity(size_t count, size_t elementSize, size_t outgrown) {
    constexpr size_t large = 4 << 20, largest = maxAllocation - sizeof(BufHdr) - 3;
    if (count > largest / elementSize) return maxAllocation; // which, with its header, is refused
    size_t size = count * elementSize;
    if (size < large) return std::bit_ceil(size);
    if (size > outgrown) size = std::max(size, std::min(outgrown + outgrown / 2, largest));
    return (size + 3) & ~size_t(3);
}

}
