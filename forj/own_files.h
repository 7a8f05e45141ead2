#pragma once
// What a build may replace or remove in its folder for temporary files. A stranger's project may have a link in that
// folder's place, and outside of the project only what a build has made there is its own.

#include "forj/project.h"

#include <optional>

// Whether an item for the image is a secret of the user's: hidden, outside the project's folder, and nobody else may
// read it. The image of a stranger's project would carry it to whoever reaches the device.
bool isUsersSecret(const Project& project, const std::string& platformsFolder, const std::string& item);

// The first file of those that is somebody else's.
std::optional<std::string> findForeignFile(const Project& project, const std::vector<std::string>& temporaryFiles);
