#include "vexa/project/platforms/definitions.h"

#include "system/files.h"
#include "testing/files/temporary_folder.h"
#include "vexa/project/platforms/library_sets.h"

#include <gtest/gtest.h>

namespace vexa {
namespace {

TEST(ProjectDefinitions, AreCompletedWithoutDamage) {
    CPlatformDesc platform;
    platform.definitions = {{"B", "", "5", {}}, {"A", "", "0", {}}};
    platform.readOnlyDefinitions = {{"R", "", "1", {}}};
    const std::pair<const char*, const char*> cases[] = {
        {"", "/dA=0 /dB=5"},
        {"/dMY=1", "/dA=0 /dB=5 /dMY=1"},
        {"-dB=6 /Da=1 /dB=7", "/dA=0 /dB=7 /da=1"},
        {R"(/dDEBUG /dNAME=\"x\" -x /dX= /d /d=1)", R"(/dA=0 /dB=5 /dDEBUG /dNAME=\"x\" /dX)"},
        {R"(/dNAME="a b" "/dT=\"a b\"")", R"(/dA=0 /dB=5 /dNAME="a b" /dT="\"a b\"")"},
        {R"(-ox -iinc /dMY -p "my board.kbh")", R"(/dA=0 /dB=5 /dMY -iinc "-pmy board.kbh")"},
        {R"(-d P="my files"\)", R"(/dA=0 /dB=5 /dP="my files"\)"},
    };
    for (const auto& [text, merged] : cases) {
        EXPECT_EQ(MergeProjectDefinitions(text, platform), merged);
        EXPECT_EQ(MergeProjectDefinitions(merged, platform), merged);
    }
    EXPECT_EQ(MergeProjectDefinitions("", {}), "");
}

TEST(VersionTexts, HaveUpToThreeNumbersAndASuffix) {
    const std::pair<const char*, const char*> cases[] = {
        {"1.20.7", "1.20.7"},    {"v2.1 beta", "2.1.0 beta"}, {"3 - 4", "3.4.0"},      {"3..4", "3.0.0 ..4"},
        {"1 2_3.4", "1.2.3 .4"}, {"257.258.259", "1.2.3"},    {"tools", "no version"},
    };
    for (const auto& [text, shown] : cases) {
        const auto version = ParseVersionDigits(text);
        EXPECT_EQ(version ? FormatVersion(*version) : "no version", shown);
    }
}

TEST(LibrarySets, AreFoldersInTheOrderOfTheirVersions) {
    const TemporaryFolder folder;
    for (const char* name : {"1.2.3", "1.10.0 beta", "tools", "2.0"})
        files::makeFolders(folder / name);
    files::replace(folder / "3.txt", "");
    std::string names;
    for (const CSrcLibVersion& set : ListSrcLibVersions(folder / ""))
        names += set.folderName + "|";
    EXPECT_EQ(names, "1.2.3|1.10.0 beta|2.0|");
}

}
}
