#include "system/bytes.h"
#include "system/files.h"
#include "system/path.h"
#include "testing/temporary_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <csignal>
#include <fstream>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

using testing::ElementsAre;

TEST(Files, AreFoundInAnyCase) {
    const TemporaryFolder folder;
    for (const char* made : {"Inc", "Inc/sub", "inc"})
        std::filesystem::create_directory(folder / made);
    for (const char* made : {"Inc/Both.KBH", "Inc/BOTH.kbh", "inc/exact.kbh"})
        std::ofstream(folder / made).flush();

    struct Case {
        const char *path, *found;
    };
    for (const Case& each : {
             Case{"Inc\\Both.KBH", "Inc/Both.KBH"},
             Case{"Inc/both.kbh", "Inc/BOTH.kbh"}, // the first in sorted order
             Case{"inc/exact.kbh", "inc/exact.kbh"},
             Case{"INC/SUB/", "Inc/sub/"},
             Case{"INC/exact.kbh", ""}, // one folder after the other: INC is Inc
             Case{"inc/exact.kbh/", ""},
             Case{"none/Both.KBH", ""},
         })
        EXPECT_EQ(files::find(folder / each.path), *each.found ? folder / each.found : "") << each.path;

    files::replace(folder / "INC/BOTH.KBH", "written");
    EXPECT_EQ(files::readText(folder / "Inc/BOTH.kbh"), "written");
    EXPECT_THAT(files::list(folder / "INC", "*.*"), ElementsAre("BOTH.kbh", "Both.KBH", "sub/"));
}

TEST(Files, ReplacingKeepsLinksAndPermissions) {
    const TemporaryFolder folder;
    files::replace(folder / "target", "old");
    chmod((folder / "target").c_str(), 0640);
    ASSERT_EQ(symlink("target", (folder / "link").c_str()), 0);
    ASSERT_EQ(symlink("later", (folder / "dangling").c_str()), 0);
    files::replace(folder / "link", "new");
    files::replace(folder / "dangling", "made");

    EXPECT_EQ(files::readText(folder / "target"), "new");
    EXPECT_EQ(files::readText(folder / "later"), "made");
    struct stat information;
    ASSERT_EQ(lstat((folder / "link").c_str(), &information), 0);
    EXPECT_TRUE(S_ISLNK(information.st_mode));
    ASSERT_EQ(stat((folder / "target").c_str(), &information), 0);
    EXPECT_EQ(information.st_mode & 0777, 0640u);

    files::replace("/dev/null", "a device stays one");
    ASSERT_EQ(stat("/dev/null", &information), 0);
    EXPECT_TRUE(S_ISCHR(information.st_mode));
}

TEST(Files, FailuresNameTheReasonAndLeaveNothingBehind) {
    const TemporaryFolder folder;
    files::makeFolders(folder / "sub");
    const auto codeOf = [](auto action) -> int {
        try {
            action();
        } catch (const errors::SystemError& error) {
            return error.code();
        }
        return 0;
    };
    EXPECT_EQ(codeOf([&] { files::read(folder / "missing"); }), errors::fileNotFound);
    EXPECT_EQ(codeOf([&] { files::read(folder / "missing/a"); }), errors::pathNotFound);
    EXPECT_EQ(codeOf([&] { files::replace(folder / "missing/a", "x"); }), errors::pathNotFound);
    EXPECT_NE(codeOf([&] { files::replace(folder / "sub", "x"); }), 0);
    EXPECT_NE(codeOf([&] { files::makeFolders("/dev/null/a"); }), 0);
    {
        files::Replacement(folder / "abandoned").write(bytesOf("half"));
    }
    EXPECT_THAT(files::list(folder / ""), ElementsAre("sub/"));
}

// The writer is killed after ever more time, so that every step of a replacement is hit.
TEST(Files, AKilledWriterLeavesTheOldOrTheNewFile) {
    const TemporaryFolder folder;
    const std::string path = folder / "file", contents[] = {std::string(300'000, 'a'), std::string(200'000, 'b')};
    files::replace(path, contents[0]);
    for (int delay = 0; delay < 100; ++delay) {
        const pid_t writer = fork();
        if (writer == 0) {
            for (int turn = 1;; ++turn)
                files::replace(path, contents[turn % 2]);
        }
        usleep(unsigned(delay * 37));
        kill(writer, SIGKILL);
        waitpid(writer, nullptr, 0);
        const std::string found = files::readText(path);
        ASSERT_TRUE(found == contents[0] || found == contents[1]) << "cut after " << found.size() << " bytes";
    }
}
