#pragma once
// The programs that a build runs.

#include "forj/command.h"

#include <functional>

// Runs a program, passes its output on, and returns its exit status as process::Child::wait does. When it can't be
// started, says so and returns the system's error code.
int RunProcess(const Command& command);

// For verbose output.
void printCommand(const Command& command, int status);

// Runs the work so that no program of it stays behind when this one is interrupted or killed.
int withoutLeftovers(const std::function<int()>& work);
