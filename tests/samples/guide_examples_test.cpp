// The guide's examples for the simulated device do what it says of them.

#include "simulator/flash_disk/flash_files.h"
#include "testing/devices/application_of.h"
#include "testing/projects/guide_example.h"

namespace {

TEST(GuideExamples, TimerLightsTheLampEveryFiveSeconds) {
    Application application = applicationOf(guideExample("device", "Timers"));
    std::vector<int> starts;
    for (int tick = 1; tick < 1100; ++tick) {
        const bool wasLit = application.device.panel.greenLamp;
        application.run(1);
        if (!wasLit && application.device.panel.greenLamp) starts.push_back(tick);
    }
    EXPECT_EQ(starts, (std::vector{501, 1001}));
}

// What the next power cycle finds in the file.
std::string logAfterPowerCut(Application& application) {
    TestDevice next;
    next.testHost().files = application.device.testHost().files;
    next.start();
    EXPECT_EQ(next.part<FlashDisk>().FlashDiskMount(), DiskStatus::done);
    next.part<FlashFiles>().FileOpen("log.txt");
    return next.part<FlashFiles>().FileRead(255);
}

TEST(GuideExamples, OnlyWhatWasFlushedOutlastsThePower) {
    Application application = applicationOf(guideExample("device", "Flash disk") + R"(
Sub on_sys_init()
    log_line("one")
    log_line("two")
    fd.write("six")
End Sub
Sub on_sys_timer()
    fd.close()
End Sub)");
    EXPECT_EQ(logAfterPowerCut(application), "one\r\ntwo\r\n\xFF\xFF\xFF");
    application.run(50);
    EXPECT_EQ(logAfterPowerCut(application), "one\r\ntwo\r\nsix");
}

}
