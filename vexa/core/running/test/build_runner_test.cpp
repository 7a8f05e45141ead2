#include "vexa/core/running/build_runner.h"

#include "system/errors.h"

#include <gmock/gmock.h>

using namespace vexa;
using testing::ElementsAre;

namespace {

struct Build {
    explicit Build(const std::vector<std::string>& command) {
        const auto line = [this](std::string_view text) {
            lines.emplace_back(text);
            if (text == "hanging\n") runner.stop();
        };
        const auto end = [this](int code) {
            status = code;
            loop::MessageLoop::current().quit();
        };
        runner.start(command, {line, end});
        loop::MessageLoop::current().run();
    }

    BuildRunner runner;
    std::vector<std::string> lines;
    int status = 0;
};

}

TEST(BuildRunner, HandsOverWholeLinesAndTheLastOneToo) {
    const Build build({"/bin/sh", "-c", "printf 'one\\r\\ntw'; sleep 0.05; printf 'o\\nthree'; exit 255"});
    EXPECT_THAT(build.lines, ElementsAre("one\n", "two\n", "three\n"));
    EXPECT_EQ(build.status, -1);
}

// The end comes only when nobody holds the pipe any more.
TEST(BuildRunner, StopsASilentBuildWithAllThatItHasStarted) {
    EXPECT_EQ(Build({"/bin/sh", "-c", "sleep 1000 & echo hanging; wait"}).status, errors::cancelled);
}

TEST(BuildRunner, TellsWhyItCannotStart) {
    const Build build({"/nowhere/forj"});
    EXPECT_THAT(build.lines, ElementsAre(testing::StartsWith("unable to start '/nowhere/forj': The system cannot")));
    EXPECT_NE(build.status, 0);
}
