#pragma once
// What a build may replace or remove in its folder for temporary files. A stranger's project may have a link in that
// folder's place, and outside of the project only what a build has made there is its own.

#include "forj/project.h"

#include <optional>

// The first file of those that is somebody else's.
std::optional<std::string> findForeignFile(const Project& project, const std::vector<std::string>& temporaryFiles);
