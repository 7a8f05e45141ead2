// The compiler is the judge: what it takes gets no mark, and has the numbers and sizes of its object file. The machine
// in which the compiler's own tests run asks the same of each of their programs.

#include "celko/test/parsing.h"
#include "system/process.h"
#include "testing/files/locations.h"
#include "testing/files/temporary_folder.h"
#include "testing/parsing/agreement.h"

namespace {

std::string disagreementOnFile(const std::string& source) {
    const TemporaryFolder folder;
    const CompiledSource compiled{.path = source,
                                  .objectPath = folder / "o.obj",
                                  .platform = platformModule(),
                                  .isPage = source.ends_with(".html"),
                                  .includeFolder = sourcePath("platforms/src/1.0")};
    Words command{programPath("cevo"),
                  source,
                  "-o" + compiled.objectPath,
                  "-a32",
                  "-c24",
                  "-i" + compiled.includeFolder,
                  "-p" + sourcePath("platforms/simulator/simulator.kph")};
    if (compiled.isPage) command.push_back("-h");
    const process::Result result = process::run(command);
    return result.exitCode == 0 ? disagreementOn(compiled) : result.output;
}

// The pages of a project in C have C in them.
bool isInC(const std::filesystem::path& file) {
    return file.extension() == ".kc" || (file.extension() == ".html" && exists(file.parent_path() / "main.kc"));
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
            if (!isInC(entry.path())) continue;
            EXPECT_EQ(disagreementOnFile(entry.path()), "") << entry.path();
            ++count;
        }
    EXPECT_GT(count, 0);
}

}
