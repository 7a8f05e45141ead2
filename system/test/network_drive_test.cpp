#include "system/files.h"
#include "system/process.h"
#include "system/settings.h"
#include "testing/files/temporary_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cerrno>
#include <fcntl.h>
#include <linux/magic.h>
#include <sys/file.h>
#include <sys/statfs.h>
#include <sys/syscall.h>
#include <unistd.h>

static bool isOnSmb = false;
static int lockFailure = 0;

static bool isOpen(const std::string& path) {
    std::error_code hasClosed;
    for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd"))
        if (std::filesystem::read_symlink(entry, hasClosed) == path) return true;
    return false;
}

// These stand before the system's own, and do as its network drives.
extern "C" int statfs(const char* path, struct statfs* result) noexcept {
    const int descriptor = open(path, O_PATH | O_CLOEXEC), failure = fstatfs(descriptor, result);
    close(descriptor);
    if (isOnSmb) result->f_type = SMB2_SUPER_MAGIC;
    return failure;
}

extern "C" int rename(const char* from, const char* to) noexcept {
    if (!isOnSmb || !isOpen(to)) return renameat(AT_FDCWD, from, AT_FDCWD, to);
    unlink(to);
    errno = EACCES;
    return -1;
}

extern "C" int flock(int descriptor, int operation) noexcept {
    if (!lockFailure) return int(syscall(SYS_flock, descriptor, operation));
    errno = lockFailure;
    return -1;
}

class SmbDrive : public testing::Test {
protected:
    SmbDrive() { isOnSmb = true; }
    ~SmbDrive() override { isOnSmb = false; }
    const TemporaryFolder folder;
};

TEST_F(SmbDrive, AFileIsReplacedWhileSomebodyReadsIt) {
    files::replace(folder / "main.kbs", "old");
    const files::Input reader(folder / "main.kbs");
    files::replace(folder / "main.kbs", "new");
    EXPECT_EQ(files::readText(folder / "main.kbs"), "new");
    EXPECT_EQ(reader.size(), 3u);
    EXPECT_THAT(files::list(folder / ""), testing::ElementsAre("main.kbs"));
}

TEST_F(SmbDrive, SettingsThatWereReadHinderNobody) {
    settings::useFolder(folder / "");
    settings::Key key("Kavor");
    key.set("a", 1);
    EXPECT_EQ(key.number("a"), 1);
    EXPECT_FALSE(isOpen(folder / "settings.ini"));
    settings::useFolder("");
}

struct NetworkDrive : testing::Test {
    ~NetworkDrive() override { lockFailure = 0; }
};

TEST_F(NetworkDrive, OnlyALockThatSomebodyHasIsRefused) {
    const TemporaryFolder folder;
    for (const auto& [failure, isFree] : {std::pair{ENOLCK, true}, {EOPNOTSUPP, true}, {EACCES, false}}) {
        lockFailure = failure;
        EXPECT_EQ(process::NamedLock(folder / "lock").tryAcquire(), isFree) << failure;
    }
}
