#include "forj/build_lock.h"
#include "testing/projects/workshop.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <csignal>
#include <functional>
#include <thread>

using testing::HasSubstr;

namespace {

const std::string waiting = "Waiting for another build of this project...\n";

void await(const std::function<bool()>& condition) {
    for (int tries = 0; tries < 2000 && !condition(); ++tries)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
}

// Compiles for as long as it is told to.
class SlowWorkshop : public Workshop {
public:
    SlowWorkshop() {
        tool("bevo", text::format("echo $$ >%s; echo $PPID >%s; while [ ! -e %s ]; do sleep 0.01; done; exec %s \"$@\"",
                                  path("compiler"), path("worker"), path("go"), quotedProgram("bevo")));
        tool("bindo", text::format("exec %s \"$@\"", quotedProgram("bindo")));
        write("demo/a.kbs", "Sub Main()\nEnd Sub\n");
        project("", {"path=a.kbs\ntype=basic\n"});
    }
    void awaitCompiler() const {
        await([&] { return files::exists(path("worker")) && files::size(path("worker")) > 0; });
    }
    int process(const char* name) const { return int(text::leadingNumber(files::readText(path(name)))); }
    void goOn() const { write("go", ""); }
};

// A build behind the test's back.
class Build {
public:
    explicit Build(const std::vector<std::string>& command) : child_(command) {}
    std::string readLine() {
        while (output_.find('\n') == output_.npos) {
            const std::string piece = child_.readOutput();
            if (piece.empty()) break;
            output_ += piece;
        }
        return output_;
    }
    std::string end() {
        for (std::string piece; !(piece = child_.readOutput()).empty();)
            output_ += piece;
        return std::to_string(child_.wait()) + "\n" + output_;
    }
    int id() const { return child_.id(); }

private:
    process::Child child_;
    std::string output_;
};

}

TEST(Waiting, ASecondBuildFindsWhatTheFirstHasBuilt) {
    SlowWorkshop workshop;
    Build first(workshop.command());
    workshop.awaitCompiler();
    EXPECT_EQ(workshop.build({"-q"}), "1\n"); // nobody waits for an answer
    Build second(workshop.command());
    EXPECT_EQ(second.readLine(), waiting);
    // Also when it knows the folder by another name.
    std::filesystem::create_directory_symlink(workshop.path("demo"), workshop.path("link"));
    std::vector<std::string> throughLink = workshop.command();
    throughLink[1] = workshop.path("link/demo.kpr");
    Build third(throughLink);
    EXPECT_EQ(third.readLine(), waiting);
    // What is saved meanwhile is built.
    workshop.write("demo/b.kbs", "Sub Other()\nEnd Sub\n");
    workshop.project("", {"path=a.kbs\ntype=basic\n", "path=b.kbs\ntype=basic\n"});
    workshop.goOn();
    EXPECT_EQ(first.end(), "0\nCompiling a.kbs...\nLinking...\n");
    EXPECT_THAT(second.end(), HasSubstr("\nCompiling b.kbs...\nLinking...\n"));
    EXPECT_THAT(third.end(), HasSubstr("\nCompiling b.kbs...\nLinking...\n"));
    workshop.build();
    EXPECT_TRUE(workshop.build().ends_with("No relevant changes found.\n"));
}

TEST(Waiting, EndsWithABuildThatIsKilled) {
    for (int signal : {SIGINT, SIGTERM, SIGKILL}) {
        SCOPED_TRACE(signal);
        SlowWorkshop workshop;
        Build first(workshop.command());
        workshop.awaitCompiler();
        Build second(workshop.command());
        EXPECT_EQ(second.readLine(), waiting);
        const std::string compiler = std::to_string(workshop.process("compiler"));
        kill(first.id(), signal);
        await([&] { return !isRunning(compiler); });
        workshop.goOn();
        EXPECT_EQ(second.end(), "0\n" + waiting + "Compiling a.kbs...\nLinking...\n");
    }
}

// They would write their objects between those of the next build.
TEST(Waiting, LastsAsLongAsCompilersThatNobodyCouldStop) {
    SlowWorkshop workshop;
    Build build(workshop.command());
    workshop.awaitCompiler();
    for (const int process : {build.id(), workshop.process("worker")})
        kill(process, SIGSTOP);
    for (const int process : {build.id(), workshop.process("worker")})
        kill(process, SIGKILL);
    await([&] { return !isRunning(std::to_string(workshop.process("worker"))); });
    const std::string folder = workshop.path("demo/tmp");
    EXPECT_TRUE(BuildLock::isHeld(folder));
    workshop.goOn();
    await([&] { return !BuildLock::isHeld(folder); });
    EXPECT_FALSE(BuildLock::isHeld(folder));
}

TEST(Waiting, SurvivesThatTheFolderIsRemoved) {
    SlowWorkshop workshop;
    Build first(workshop.command());
    workshop.awaitCompiler();
    Build second(workshop.command());
    EXPECT_EQ(second.readLine(), waiting);
    std::filesystem::remove_all(workshop.path("demo/tmp"));
    workshop.goOn();
    first.end();
    EXPECT_EQ(second.end(), "0\n" + waiting + "Compiling a.kbs...\nLinking...\n");
}
