#include "forj/platform_info.h"

#include <gtest/gtest.h>

TEST(PlatformSizes, MayHaveAUnit) {
    EXPECT_EQ(ParseSize("64K"), 65536u);
    EXPECT_EQ(ParseSize("2 m"), 2097152u);
    EXPECT_EQ(ParseSize("1000"), 1000u);
    EXPECT_EQ(ParseSize("K"), 0u);
    EXPECT_EQ(ParseSize("5x"), 5u);
}
