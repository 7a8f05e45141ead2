#include "bevo/object/read_only_data.h"
#include "system/bytes.h"

#include <gtest/gtest.h>

static std::string describe(const ReadOnlyData& data) {
    std::string text(data.pool().begin(), data.pool().end());
    for (const ReadOnlyItem& item : data.items())
        text += " " + std::to_string(item.offset) + "+" + std::to_string(item.size);
    return text;
}

TEST(ReadOnlyDataTest, ItemsShareBytes) {
    ReadOnlyData data;
    const auto add = [&](std::string_view text) -> ReadOnlyItem& { return data.add(bytesOf(text)); };
    ReadOnlyItem& first = add("hello");
    EXPECT_EQ(&add("hello"), &first);
    add("lower");     // begins with the end
    add("ell");       // lies inside
    add("ower");      // lies inside and ends with the pool
    add("erroneous"); // "er"
    add("x");
    EXPECT_EQ(describe(data), "hellowerroneousx 0+5 3+5 1+3 4+4 6+9 15+1");
}

TEST(ReadOnlyDataTest, TheFirstOfEqualPlacesIsTaken) {
    ReadOnlyData data;
    for (std::string_view text : {"text 1;", "text 2;", "text 3;", "1;text", "2;te", ";te"})
        data.add(bytesOf(text));
    EXPECT_EQ(describe(data), "text 1;text 2;text 3; 0+7 7+7 14+7 5+6 12+4 6+3");
}
