#include "cevo/test/in_process.h"

#include "cevo/driver.h"
#include "system/files.h"
#include "testing/machine/program_machine.h"

#include <gtest/gtest.h>

process::Result runCompilerInProcess(const std::vector<std::string>& command, const std::string& folder) {
    std::vector<const char*> arguments;
    for (const std::string& argument : command)
        arguments.push_back(argument.c_str());
    const std::string before = files::currentFolder();
    files::changeFolder(folder);
    testing::internal::CaptureStdout();
    const int exitCode = cevo::RunCompiler(int(arguments.size()), arguments.data());
    files::changeFolder(before);
    return {.exitCode = exitCode, .output = testing::internal::GetCapturedStdout()};
}

static const bool machinesUseIt = (ProgramMachine::runCCompiler = runCompilerInProcess);
