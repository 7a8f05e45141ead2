// The compiler is the judge: what it takes gets no mark, and has the numbers and sizes of its object file. The machine
// in which the compiler's own tests run asks the same of each of their programs.

#include "celko/test/parsing.h"
#include "system/process.h"
#include "testing/locations.h"
#include "testing/parsing/agreement.h"
#include "testing/temporary_folder.h"

namespace {

std::string disagreementOnFile(const std::string& source) {
    const TemporaryFolder folder;
    const std::string libraries = sourcePath("platforms/src/1.0"), object = folder / "o.obj";
    const process::Result result =
        process::run({programPath("cevo"), source, "-o" + object, "-a32", "-c24", "-i" + libraries,
                      "-p" + sourcePath("platforms/simulator/simulator.kph")});
    if (result.exitCode != 0) return result.output;
    return disagreementOn(
        {.path = source, .objectPath = object, .platform = platformModule(), .includeFolder = libraries});
}

TEST(TheCompilerAgrees, OnEveryConstruct) {
    const TemporaryFolder folder;
    files::replace(folder / "every.kc", everyConstruct);
    EXPECT_EQ(disagreementOnFile(folder / "every.kc"), "");
}

TEST(TheCompilerAgrees, OnEverySourceOfTheRepository) {
    int count = 0;
    for (const char* folder : {"samples", "platforms", "tests"})
        for (const auto& entry : std::filesystem::recursive_directory_iterator(sourcePath(folder))) {
            if (entry.path().extension() != ".kc") continue;
            EXPECT_EQ(disagreementOnFile(entry.path()), "") << entry.path();
            ++count;
        }
    if (count == 0) GTEST_SKIP() << "there is no C source";
}

}
