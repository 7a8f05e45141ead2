#include "system/bytes.h"
#include "system/files.h"
#include "system/path.h"
#include "testing/files/temporary_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <csignal>
#include <fstream>
#include <grp.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <sys/xattr.h>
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

// A colleague's file, that two are allowed to write: the members of its group, and one by the file's access list.
TEST(Files, ReplacingLeavesAFileToItsGroup) {
    if (geteuid() != 0) GTEST_SKIP() << "only root can be two users";
    constexpr gid_t team = 4711;
    constexpr uid_t colleague = 4712, writer = 4713;
    const TemporaryFolder folder;
    const std::string path = folder / "shared";
    files::replace(path, "old");
    ASSERT_EQ(chmod(path.c_str(), 0664), 0);
    // Version 2, then kind, rights and number of each entry: owner, user 5, group, mask, others.
    constexpr uint32_t none = ~0u;
    const struct {
        uint32_t version;
        struct {
            uint16_t kind, rights;
            uint32_t id;
        } entries[5];
    } list{2, {{1, 6, none}, {2, 6, 5}, {4, 6, none}, {16, 6, none}, {32, 4, none}}};
    const bool hasLists = setxattr(path.c_str(), "system.posix_acl_access", &list, sizeof list, 0) == 0;
    if (chown(path.c_str(), colleague, team) != 0) GTEST_SKIP() << "only the computer's own root can be two users";
    ASSERT_EQ(chmod((folder / "").c_str(), 0777), 0);
    if (const pid_t child = fork(); child == 0) {
        if (setgroups(1, &team) != 0 || setgid(writer) != 0 || setuid(writer) != 0) _exit(1);
        files::replace(path, "new");
        _exit(0);
    } else {
        int status = -1;
        waitpid(child, &status, 0);
        ASSERT_EQ(status, 0);
    }
    struct stat information;
    ASSERT_EQ(stat(path.c_str(), &information), 0);
    EXPECT_EQ(files::readText(path), "new");
    EXPECT_EQ(information.st_gid, team);
    EXPECT_EQ(information.st_mode & 0777, 0664u);
    char found[sizeof list + 1];
    if (hasLists) {
        EXPECT_EQ(getxattr(path.c_str(), "system.posix_acl_access", found, sizeof found), ssize_t(sizeof list));
    }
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
    // A process has nothing at its lowest addresses, which is as if a disk were damaged.
    EXPECT_EQ(codeOf([] { files::read("/proc/self/mem"); }), errors::generalFailure);
    EXPECT_EQ(codeOf([] { files::append("/proc/self/mem", "x"); }), errors::writeFault);
    {
        files::Replacement(folder / "abandoned").write(bytesOf("half"));
    }
    EXPECT_THAT(files::list(folder / ""), ElementsAre("sub/"));
}

TEST(Files, ATargetIsWhereAPathWillLead) {
    const TemporaryFolder folder;
    files::makeFolders(folder / "a/b");
    files::replace(folder / "note", "");
    for (const auto& [link, target] :
         {std::pair{"up", ".."}, {"later", "made/../.."}, {"file", "later/note"}, {"round", "round"}, {"root", "/"}})
        ASSERT_EQ(symlink(target, (folder / "a/" + link).c_str()), 0);
    for (const auto& [path, target] : {std::pair{"a/b", "a/b"},
                                       {"a/up/note", "note"},
                                       {"a/later/note", "note"}, // as soon as a/made is there
                                       {"a/none/../up/x", "x"},
                                       {"a/file", "note"},
                                       {"A\\UP\\NOTE", "note"}})
        EXPECT_EQ(files::target(folder / path), folder / target) << path;
    EXPECT_EQ(files::target(folder / "a/root/x"), "/x");
    EXPECT_THROW(files::target(folder / "a/round"), errors::SystemError);

    const std::string before = files::currentFolder();
    files::changeFolder(folder / "a/b");
    std::filesystem::remove(folder / "a/b"); // as git does when a branch lacks the folder
    EXPECT_EQ(files::target(folder / "note"), folder / "note");
    files::changeFolder(before);
}

// The system takes only what stands before it.
TEST(Files, APathWithAZeroNamesNoFile) {
    const TemporaryFolder folder;
    files::replace(folder / "note", "mine");
    const std::string path = folder / std::string("note\0.kpc", 9);
    EXPECT_FALSE(files::exists(path) || files::lastWriteTime(path) || !files::find(path).empty());
    EXPECT_THROW(files::readText(path), errors::SystemError);
    EXPECT_THROW(files::replace(path, "theirs"), errors::SystemError);
    EXPECT_THROW(files::remove(path), errors::SystemError);
    EXPECT_EQ(files::readText(folder / "note"), "mine");
}

TEST(Files, NoneIsReadThatNoMemoryHolds) {
    const TemporaryFolder folder;
    files::replace(folder / "large", "");
    std::filesystem::resize_file(folder / "large", 60'000'000'000);
    EXPECT_THROW(files::read(folder / "large"), errors::SystemError);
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
