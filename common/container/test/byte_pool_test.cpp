#include "common/container/byte_pool.h"
#include "system/bytes.h"

#include <gtest/gtest.h>

// The section, and the offset of each text.
static std::string pooled(std::initializer_list<std::string_view> texts) {
    std::vector<uint8_t> section;
    container::BytePool pool(section);
    std::string offsets;
    for (std::string_view text : texts)
        offsets += " " + std::to_string(pool.add(bytesOf(text)));
    return std::string(textOf(section)) + offsets;
}

TEST(BytePool, ConstantsShareBytes) {
    EXPECT_EQ(pooled({"hello", "hello", "lower", "ell", "ower", "erroneous", "x", ""}),
              "hellowerroneousx 0 0 3 1 4 6 15 0");
}

TEST(BytePool, TheFirstOfEqualPlacesIsTaken) {
    EXPECT_EQ(pooled({"text 1;", "text 2;", "text 3;", "1;text", "2;te", ";te", "text"}),
              "text 1;text 2;text 3; 0 7 14 5 12 6 0");
}

TEST(BytePool, BytesThatWereCutOffAreStoredAgain) {
    std::vector<uint8_t> section;
    container::BytePool pool(section);
    for (std::string_view text : {"first,", "second,", "third"})
        pool.add(bytesOf(text));
    section.resize(8);
    EXPECT_EQ(pool.add(bytesOf("second,")), 6u);
    EXPECT_EQ(textOf(section), "first,second,");
}
