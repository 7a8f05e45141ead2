#pragma once
// What a merge can do to a project file: one section [file2] with two paths, two sections [file2], or a missing number.

#include "interfaces/plix.h"

#include <string>
#include <vector>

// The paths that the project's file names and that aren't items of the project. Saving the project removes them.
std::vector<std::string> filesLeftOut(IPlixFile& project);
