// What the samples and templates show, and what the test project reports.

#include "simulator/display/display.h"
#include "simulator/flash_disk/flash_files.h"
#include "testing/devices/application.h"
#include "testing/files/locations.h"

namespace {

TEST(Samples, LampsFollowTheirPattern) {
    Application application(ProjectCopy("samples/lamps"));
    TestDevice& device = application.device;
    std::string seen;
    for (int step = 0; step < 4; ++step) {
        application.run(20);
        seen += device.panel.greenLamp ? 'G' : device.panel.redLamp ? 'R' : '-';
    }
    EXPECT_EQ(seen, "G-G-");

    application.run(1100); // the last pattern, which flashes every 0.8 seconds
    int flashes = 0;
    for (int step = 0; step < 60; ++step) {
        application.run(5);
        flashes += device.panel.greenLamp && device.panel.redLamp;
    }
    EXPECT_EQ(flashes, 4);
}

TEST(Samples, CounterCountsAndObeysItsKeys) {
    Application application(ProjectCopy("samples/counter"));
    TestDevice& device = application.device;
    application.run(100);
    EXPECT_EQ(application.value<int16_t>("number"), 3);
    application.press(2);
    int16_t stopped = application.value<int16_t>("number");
    application.press(4);
    EXPECT_EQ(application.value<int16_t>("number"), stopped);
    EXPECT_EQ(device.part<Display>().foreground, 0x001F); // red
    application.press(1);
    application.run(100);
    EXPECT_LT(application.value<int16_t>("number"), stopped);
}

TEST(Samples, DiaryKeepsALineForEachStart) {
    ProjectCopy project("samples/diary");
    Application application(project);
    auto& files = application.device.part<FlashFiles>();
    EXPECT_EQ(files.size(), 24u);
    files.FileSetPointer(1);
    EXPECT_EQ(files.FileRead(24).substr(16), " start  ");
}

TEST(Samples, StopwatchCountsOnlyWhileItRuns) {
    enum Key : uint8_t { start, stop, lap, reset };
    struct [[gnu::packed]] Watch {
        bool running;
        uint32_t elapsed, lastLook;
        uint16_t lapCount;
        uint32_t newestLap, lapBefore;
    };
    Application application(ProjectCopy("samples/stopwatch"));
    application.run(50);
    for (const Key key : {start, lap, lap, stop, lap}) // 200 milliseconds apart
        application.press(key);
    const Watch watch = application.value<Watch>("watch");
    EXPECT_EQ((std::array<uint32_t, 4>{watch.elapsed, watch.lapCount, watch.newestLap, watch.lapBefore}),
              (std::array<uint32_t, 4>{600, 2, 400, 200}));
    application.press(reset);
    EXPECT_EQ(uint32_t(application.value<Watch>("watch").elapsed), 0u);
}

TEST(Samples, SignFollowsItsSettings) {
    const auto inkedPixels = [](const ProjectCopy& project) {
        Application application(project);
        application.run(20);
        EXPECT_TRUE(application.device.panel.greenLamp);
        int count = 0;
        for (int y = 20; y < 220; ++y)
            for (int x = 20; x < 300; ++x)
                count += application.device.part<Display>().GetPixel(x, y) == 0x07E0;
        return count;
    };
    ProjectCopy project("samples/sign");
    const int once = inkedPixels(project);
    EXPECT_GT(once, 0);
    project.change("settings.xtxt", "Open", "Open Open");
    EXPECT_EQ(inkedPixels(project), 2 * once);
}

TEST(Samples, LanguageProjectComesToTheRightResults) {
    Application application(ProjectCopy("tests/language"));
    application.run(60);
    EXPECT_EQ(application.text("report"),
              "Hello; circle=157 25; sum=16; 6420 5; none few few many many; a=40 b=5; 10.0.0.42:80 yes udp; ticks");
}

TEST(Samples, ProjectOfManyFilesComesToTheRightResults) {
    Application application(ProjectCopy("tests/many_files"));
    EXPECT_EQ(application.text("report"), "one: 25, 3 from 9: 110 201 0 0 0 0 0 0 ");
}

TEST(Samples, TemplatesBuild) {
    const std::string templates = "platforms/simulator/templates/";
    for (const std::string& name : files::list(sourcePath(templates))) {
        ProjectCopy project(templates + name + "src");
        EXPECT_EQ(make(project.file()).exitCode, 0) << name;
    }
}

}
