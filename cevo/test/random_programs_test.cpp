// A longer run, with other programs: KAVOR_SEEDS=5000-9000 build/tests/cevo_test --gtest_filter='RandomPrograms.*'

#include "system/process.h"
#include "testing/machine/program_machine.h"
#include "testing/random_c/random_program.h"

#include <fstream>
#include <gtest/gtest.h>
#include <sstream>

namespace {

// What each program writes when the host's compiler has translated it.
std::vector<std::string> runOnHost(const std::vector<RandomProgram>& programs) {
    const TemporaryFolder folder;
    // The options keep its floats to the letter; it would make -0 of "0.0 - n".
    std::vector<std::string> command{"/usr/bin/env",    "gcc",   "-w",    "-fwrapv", "-ffp-contract=off",
                                     "-frounding-math", "-oall", "main.c"};
    std::string calls;
    for (size_t at = 0; at < programs.size(); ++at) {
        const std::string name = text::format("start%d", at);
        std::ofstream(folder / (name + ".c")) << "#define start " << name << "\n" << programs[at].standard;
        command.push_back(name + ".c");
        calls += text::format("void %s(); %s(); puts(\"\");\n", name, name);
    }
    std::ofstream(folder / "main.c") << "int puts(const char*);\nint main() {\n" << calls << "}\n";
    const process::Result compiled = process::run(command, folder / "");
    EXPECT_EQ(compiled.exitCode, 0) << compiled.output;

    std::vector<std::string> outputs(programs.size());
    std::istringstream lines(process::run({folder / "all"}).output);
    for (std::string& output : outputs)
        std::getline(lines, output);
    return outputs;
}

void expectSameValues(uint32_t firstSeed, uint32_t lastSeed) {
    std::vector<RandomProgram> programs;
    for (uint32_t seed = firstSeed; seed <= lastSeed; ++seed)
        programs.push_back(makeRandomProgram(seed));
    const std::vector<std::string> expected = runOnHost(programs);

    ProgramMachine small(16, 16, Language::c), large(24, 32, Language::c);
    for (size_t at = 0; at < programs.size(); ++at)
        for (ProgramMachine* machine : {&small, &large})
            EXPECT_EQ(machine->run(programs[at].dialect) + " ", expected[at])
                << "seed " << firstSeed + at << ", " << machine->dataBits << " bits:\n"
                << programs[at].dialect;
}

TEST(RandomPrograms, ComputeWhatTheHostsCompilerMakesOfThem) {
    constexpr uint32_t batch = 20;
    uint32_t first = 1, last = batch;
    if (const char* seeds = getenv("KAVOR_SEEDS")) {
        ASSERT_EQ(sscanf(seeds, "%u-%u", &first, &last), 2);
    }
    for (; first <= last; first += batch)
        expectSameValues(first, std::min(last, first + batch - 1));
}

}
