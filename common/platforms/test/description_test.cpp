#include "common/platforms/description.h"

#include "system/files.h"
#include "testing/files/temporary_folder.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

namespace {

class PlatformDescription : public testing::Test {
protected:
    std::optional<CPlatformDesc> load(const std::string& description, const std::string& name = "P") {
        files::makeFolders(folder / "all/P");
        files::replace(folder / "all/P/p.kp", description);
        files::replace(folder / "all/P/p.kph", "");
        return CPlatformDesc::Load(folder / "all", name);
    }
    TemporaryFolder folder;
};

TEST(PlatformSizes, MayHaveAUnit) {
    EXPECT_EQ(ParseSize("64K"), 65536u);
    EXPECT_EQ(ParseSize("2 m"), 2097152u);
    EXPECT_EQ(ParseSize("1000"), 1000u);
    EXPECT_EQ(ParseSize("K"), 0u);
    EXPECT_EQ(ParseSize("5x"), 5u);
}

TEST_F(PlatformDescription, HasDefaultsAndValuesOfAnyLength) {
    const std::string defines(1000, 'x');
    const auto platform =
        load("[platform]\nram=K\nsector=1k\ncodebits=0\ndatabits=32\nmaxcodebreakpoints=many\ndefines=" + defines);
    ASSERT_TRUE(platform);
    EXPECT_EQ(platform->ram, 0u);
    EXPECT_FALSE(platform->rom);
    EXPECT_EQ(platform->sector, 1024u);
    EXPECT_EQ(platform->codeBits, 16);
    EXPECT_EQ(platform->dataBits, 32);
    EXPECT_EQ(platform->maxCodeBreakpoints, 16);
    EXPECT_EQ(platform->defines, defines);
    EXPECT_EQ(platform->FindTransport(""), nullptr);
}

TEST_F(PlatformDescription, ReadsImportsFirstAndListsUpToTheirFirstGap) {
    files::replace(folder / "shared.ini", "[define1]\ndefine=A\nvalue=imported\n[define2]\ndefine=R\nreadonly=1\n");
    const auto platform =
        load("[defineimports]\nimport1=missing.ini\nimport2=..\\..\\shared.ini\n"
             "[define1]\ndefine=A\nvalue=own\n[define1.option1]\nvalue=1\ndescription=On\n"
             "[define2]\ndefine=B\nreadonly=2\n[define4]\ndefine=C\n"
             "[transport1]\nname=one\n[transport2]\nname=Two\nparams=9600\n[transport4]\nname=four\n");
    std::string listed;
    for (const CPlatformDefine& definition : platform->definitions)
        listed += definition.name + "=" + definition.value + " ";
    EXPECT_EQ(listed, "A=imported A=own B= ");
    EXPECT_EQ(platform->findDefinition("A")->findOption("1")->description, "On");
    EXPECT_EQ(platform->findDefinition("R"), nullptr);
    EXPECT_EQ(platform->readOnlyDefinitions.at(0).name, "R");
    EXPECT_EQ(platform->FindTransport("")->name, "one");
    EXPECT_EQ(platform->FindTransport("TWO")->parameters, "9600");
    EXPECT_EQ(platform->FindTransport("four"), nullptr);
}

TEST_F(PlatformDescription, NeedsAHeaderAndANameInsideTheFolder) {
    EXPECT_TRUE(load("", "p"));
    EXPECT_FALSE(load("", "../all/P"));
    for (const char* name : {"", "."}) // a description that lies in the platforms folder itself
        EXPECT_FALSE(CPlatformDesc::Load(folder / "all/P", name));
    EXPECT_FALSE(load("", folder / "all/P"));
    files::remove(folder / "all/P/p.kph");
    EXPECT_FALSE(CPlatformDesc::Load(folder / "all", "P"));
}

TEST_F(PlatformDescription, HasNoTextThatAWindowCouldNotShow) {
    const std::string endless(1 << 20, 'x');
    EXPECT_FALSE(load("[transport1]\nname=" + endless));
    files::replace(folder / "shared.ini", "[define1]\ndefine=A\ndescription=" + endless);
    EXPECT_TRUE(load("[defineimports]\nimport1=..\\..\\shared.ini\n")->definitions.empty());
}

TEST_F(PlatformDescription, HasNoPipeForAnIcon) {
    load("");
    ASSERT_EQ(mkfifo((folder / "all/P/a.ico").c_str(), 0600), 0);
    EXPECT_EQ(load("")->icon, "");
    files::replace(folder / "all/P/b.ico", "");
    EXPECT_EQ(load("")->icon, folder / "all/P/b.ico");
}

}
