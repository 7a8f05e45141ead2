#include "system/host.h"

#include <gtest/gtest.h>

#include <cstdlib>

TEST(Host, MakesIdentifiersFromRandomBytesThatATestCanFix) {
    struct : Host {
        void randomBytes(std::span<uint8_t> bytes) override { std::fill(bytes.begin(), bytes.end(), uint8_t(0xFF)); }
    } fixed;
    EXPECT_NE(Host::current().newGuid(), Host::current().newGuid());
    {
        HostOverride override(fixed);
        EXPECT_EQ(com::guidText(Host::current().newGuid()), "{FFFFFFFF-FFFF-4FFF-BFFF-FFFFFFFFFFFF}");
    }
    EXPECT_NE(Host::current().newGuid(), Host::current().newGuid());
}

TEST(Host, ReadsIdentifiersAsTheyAreWritten) {
    constexpr GUID guid{"{C188CB77-9927-4001-AF77-DBD554B093DD}"};
    GUID read;
    EXPECT_TRUE(com::parseGuid(com::guidText(guid), read));
    EXPECT_EQ(read, guid);
    EXPECT_TRUE(com::parseGuid("c188cb77-9927-4001-af77-dbd554b093dd", read));
    EXPECT_EQ(read, guid);
    for (const char* text : {"", "{}", "{C188CB77-9927-4001-AF77-DBD554B093D}", "C188CB77-9927-4001-AF77-DBD554B093DG",
                             "C188CB77+9927-4001-AF77-DBD554B093DD"})
        EXPECT_FALSE(com::parseGuid(text, read)) << text;
}

TEST(Host, FollowsTheComputerIntoAnotherTimeZone) {
    const char* const zone = std::getenv("TZ");
    const std::string old = zone ? zone : "";
    for (const auto& [name, hour] : {std::pair("JST-9", 9), std::pair("EST5", 19)}) {
        setenv("TZ", name, 1);
        EXPECT_EQ(Host::current().localTime(0).tm_hour, hour) << name;
    }
    zone ? setenv("TZ", old.c_str(), 1) : unsetenv("TZ");
}
