#include "common/tools/files.h"
#include "common/tools/tool_error.h"

#include "testing/files/temporary_folder.h"

#include <gtest/gtest.h>

TEST(ToolFiles, EachPlaceIsSearchedInBothCasesBeforeTheNext) {
    const TemporaryFolder folder;
    files::makeFolders(folder / "first");
    files::makeFolders(folder / "second");
    files::replace(folder / "first/A.KBH", "");
    files::replace(folder / "second/a.kbh", "");

    EXPECT_EQ(FindFileInDirs("a.kbh", folder / "first", {folder / "second"}), folder / "first/A.KBH");
    EXPECT_EQ(FindFileInDirs("a.kbh", "", {folder / "none", folder / "second"}), folder / "second/a.kbh");
    EXPECT_EQ(FindFile("..\\first\\a.kbh", folder / "second"), folder / "first/A.KBH");
    EXPECT_EQ(FindFile("none.kbh", folder / ""), "");

    std::string content = "x";
    EXPECT_TRUE(ReadWholeFile(folder / "first/a.kbh", content));
    EXPECT_TRUE(content.empty());
    EXPECT_FALSE(ReadWholeFile(folder / "", content));
}

TEST(ToolErrors, SayWhereAndWhat) {
    EXPECT_EQ(CTException('C', 7, "bad").Format(), "error C0007: bad");
    const CTFileException missing("x.kbs", 2);
    EXPECT_EQ(missing.Format(), "x.kbs: error F0002: The system cannot find the file specified.");
    EXPECT_EQ(static_cast<const CTException&>(missing).Format(), missing.Format());
}
