#include "vexa/project/platforms/installed.h"

#include "system/files.h"
#include "system/path.h"

namespace vexa {

std::optional<CPlatformDesc> loadPlatform(std::string_view platformsFolder, std::string_view name) {
    try {
        auto platform = CPlatformDesc::Load(path::withoutEndSeparators(platformsFolder), name);
        if (platform && !platform->transports.empty()) return platform;
    } catch (const errors::SystemError&) {
        // One that can't be read is as good as none.
    }
    return std::nullopt;
}

std::vector<CPlatformDesc> listPlatforms(std::string_view platformsFolder) {
    std::vector<CPlatformDesc> platforms;
    for (const std::string& entry : files::list(platformsFolder))
        if (auto platform = loadPlatform(platformsFolder, path::withoutEndSeparators(entry)))
            platforms.push_back(std::move(*platform));
    return platforms;
}

}
