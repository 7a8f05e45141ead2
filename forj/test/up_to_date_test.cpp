#include "forj/up_to_date.h"
#include "system/host.h"
#include "testing/projects/workshop.h"

#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/stat.h>

static bool isOnMemoryStick = false;

// Stands before the system's own. A memory stick has one time for all that is written within two seconds.
extern "C" int stat(const char* path, struct stat* result) noexcept {
    const int failure = fstatat(AT_FDCWD, path, result, 0);
    if (!failure && isOnMemoryStick) result->st_mtim = result->st_ctim = {1000, 0};
    return failure;
}

class MemoryStick : public testing::Test, Host {
protected:
    MemoryStick() { isOnMemoryStick = true; }
    ~MemoryStick() override { isOnMemoryStick = false; }

private:
    int64_t time() override { return ++now_; } // however busy the computer is

    int64_t now_ = 1'001'000'000'000;
    const HostOverride clock_{*this};
};

TEST_F(MemoryStick, AFileThatIsSavedTwiceInASecondHasChanged) {
    Workshop workshop;
    workshop.useRealTools();
    workshop.write("demo/h.kbh", "Const k = 3\n");
    workshop.write("demo/a.kbs", "Include \"h.kbh\"\nSub Main()\nEnd Sub\n");
    workshop.project("", {"path=a.kbs\ntype=basic\n"});
    ASSERT_TRUE(workshop.build().starts_with("0"));

    BuildOptions options;
    options.project = options.projectFullPath = workshop.path("demo/demo.kpr");
    options.platformsFolder = workshop.path("plat/");
    Project project = readProject(options);
    ProjectItem& source = project.items[0];
    source.object = workshop.path("demo/" + source.object);
    const auto platform = CPlatformDesc::Load(options.platformsFolder, project.platform);
    BuildRecord record(workshop.path("record"));
    for (const char* saved : {"demo/h.kbh", "demo/a.kbs"}) {
        SCOPED_TRACE(saved);
        const auto save = [&] { files::append(workshop.path(saved), "\n"); };
        save();
        UpToDate build(project, *platform, {}, {}, record);
        const auto inputs = build.inputs(source);
        EXPECT_TRUE(inputs);
        save();
        EXPECT_NE(UpToDate(project, *platform, {}, {}, record).inputs(source), inputs);

        UpToDate first(project, *platform, {}, {}, record);
        first.compilersHaveRun(); // and may have read what the file said before
        EXPECT_FALSE(first.inputs(source));
    }
}
