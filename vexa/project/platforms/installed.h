#pragma once
// The platforms that the IDE can work with: those that name a transport.

#include "common/platforms/description.h"

namespace vexa {

std::optional<CPlatformDesc> loadPlatform(std::string_view platformsFolder, std::string_view name);
std::vector<CPlatformDesc> listPlatforms(std::string_view platformsFolder);

}
