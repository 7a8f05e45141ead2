// The program itself, as a desktop starts it.

#include "system/process.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"
#include "testing/windows/widgets.h"

#include <csignal>
#include <gmock/gmock.h>

TEST(Program, OpensTheProjectThatItIsGivenAndEndsAsItsUserWould) {
    const TemporaryFolder home;
    std::filesystem::copy(sourcePath("samples/counter"), home / "counter");
    const std::string project = home / "counter/counter.kpr", settings = home / ".config/kavor/settings.ini";
    process::Child program({"/usr/bin/env", "-u", "XDG_CONFIG_HOME", "-u", "XDG_DOCUMENTS_DIR", "HOME=" + home / "",
                            "QT_QPA_PLATFORM=offscreen", programPath("vexa"), project});
    const auto isRemembered = [&] {
        return files::exists(settings) && files::readText(settings).find(project) != std::string::npos;
    };
    EXPECT_TRUE(eventually(isRemembered));
    EXPECT_TRUE(files::exists(home / "counter/vexa.")); // the lock of an open project
    kill(program.id(), SIGTERM);
    EXPECT_EQ(program.wait(), 0);
    EXPECT_FALSE(files::exists(home / "counter/vexa."));
}
