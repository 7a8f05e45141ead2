#include "forj/command.h"
#include "forj/platform_info.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

TEST(Options, AreSplitAtBlanksOutsideQuotes) {
    EXPECT_THAT(splitOptions(R"( /dNAME=\"a\"  "/dTITLE=My Demo" -d"X=1 2"	-dPATH=c:\a "")"),
                ElementsAre(R"(/dNAME="a")", "/dTITLE=My Demo", "-dX=1 2", R"(-dPATH=c:\a)", ""));
}

// A project can't make the compiler write another file or read one as its source.
TEST(Options, OfAProjectCanOnlyDefineNames) {
    EXPECT_THAT(definesOnly({"-dA=1", "-o/etc/passwd", "x.kbs", "/dB", "-d", "C=2", "-d", "-h", "/dev/null", "/x"}),
                ElementsAre("-dA=1", "/dB", "-dC=2", "-dev/null"));
}

TEST(PlatformSizes, MayHaveAUnit) {
    EXPECT_EQ(ParseSize("64K"), 65536u);
    EXPECT_EQ(ParseSize("2 m"), 2097152u);
    EXPECT_EQ(ParseSize("1000"), 1000u);
    EXPECT_EQ(ParseSize("K"), 0u);
    EXPECT_EQ(ParseSize("5x"), 5u);
}
