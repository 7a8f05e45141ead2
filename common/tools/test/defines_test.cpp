#include "common/tools/defines.h"

#include <gmock/gmock.h>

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
