#include "common/tools/defines.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(Options, AreSplitAtBlanksOutsideQuotes) {
    EXPECT_THAT(splitOptions(R"( /dNAME=\"a\"  "/dTITLE=My Demo" -d"X=1 2"	-dPATH=c:\a "")"),
                ElementsAre(R"(/dNAME="a")", "/dTITLE=My Demo", "-dX=1 2", R"(-dPATH=c:\a)", ""));
}

// A project can't make the compiler write another file or read one as its source.
TEST(Options, OfAProjectOnlyDefineNamesAndReadHeaders) {
    const std::pair<const char*, std::vector<std::string>> cases[] = {
        {"-dA=1 /dB -d C=2", {"-dA=1", "/dB", "-dC=2"}},
        {"-iinc /i inc -p h.kbh /fh.kh -f /etc/hosts", {"-iinc", "/iinc", "-ph.kbh", "/fh.kh", "-f/etc/hosts"}},
        {"-o/etc/passwd /oa.obj -o a.obj -\"o\" a.obj -o /dev/null \"-o\"a", {}},
        {"-io a.obj -d-oa.obj -ho a.obj --output=a.obj", {"-io", "-d-oa.obj"}},
        {"x.kbs -b/bin -t. -x1 -h -z -w -c24 -", {}},
        {"/dev/null /x", {"-dev/null"}},
        {"-d -h -i -p /dA -d \"\" -f", {"/dA"}},
    };
    for (const auto& [text, harmless] : cases)
        EXPECT_EQ(harmlessOptions(splitOptions(text)), harmless) << text;
    EXPECT_THAT(harmlessOptions(splitOptions("-i /dev -p /dev/null /dA=1"), "d"), ElementsAre("/dA=1"));
}
