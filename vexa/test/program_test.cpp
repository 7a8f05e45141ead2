// The program itself, as a desktop starts it.

#include "system/files.h"
#include "system/ini.h"
#include "system/process.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"
#include "testing/windows/widgets.h"

#include <csignal>
#include <gmock/gmock.h>

// Opens a sample, and ends the program from outside as soon as that is done.
static int openAndEnd(const char* transport, int signal) {
    const TemporaryFolder home;
    std::filesystem::copy(sourcePath("samples/counter"), home / "counter");
    const std::string project = home / "counter/counter.kpr", settings = home / ".config/kavor/settings.ini";
    ini::File file = ini::File::load(project);
    file.set("project", "transport", transport);
    files::replace(project, file.content());
    process::Child program({"/usr/bin/env", "-u", "XDG_CONFIG_HOME", "-u", "XDG_DOCUMENTS_DIR", "HOME=" + home / "",
                            "QT_QPA_PLATFORM=offscreen", "LD_LIBRARY_PATH=" + programPath("../tests"),
                            "LD_PRELOAD=liblogout.so", programPath("vexa"), project}); // whose path may have a blank
    const auto isRemembered = [&] {
        return files::exists(settings) && files::readText(settings).find(project) != std::string::npos;
    };
    EXPECT_TRUE(eventually(isRemembered));
    EXPECT_TRUE(files::exists(home / "counter/vexa.")); // the lock of an open project
    kill(program.id(), signal);
    const int result = program.wait();
    EXPECT_FALSE(files::exists(home / "counter/vexa."));
    return result;
}

TEST(Program, OpensTheProjectThatItIsGivenAndEndsAsItsUserWould) {
    constexpr int logout = SIGUSR1;
    for (const int signal : {SIGTERM, logout}) {
        EXPECT_EQ(openAndEnd("UDP", signal), 0) << signal;
        EXPECT_EQ(openAndEnd("unknown", signal), 0) << signal; // under the message that tells of it
    }
}
