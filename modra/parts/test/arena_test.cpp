#include "modra/parts/arena.h"

#include <gtest/gtest.h>

#ifdef __SANITIZE_ADDRESS__

TEST(Arena, OverrunsOfAPartAreSeen) {
    for (size_t reserved : {0, 8 << 20}) {
        modra::Arena arena;
        arena.reserve(reserved);
        for (size_t size : {4, 16, 100'000}) {
            char* part = static_cast<char*>(arena.allocate(size));
            arena.allocate(size);
            EXPECT_EQ(__asan_region_is_poisoned(part, size + 1), part + size) << size;
        }
    }
}

#endif
