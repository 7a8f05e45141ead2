#pragma once
// Under the sanitizers, starting the compiler takes longer than all that it then does. So only the tests of the command
// line start it.

#include "system/process.h"

// As process::run would.
process::Result runCompilerInProcess(const std::vector<std::string>& command, const std::string& folder);
