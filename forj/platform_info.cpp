#include "forj/platform_info.h"

#include "system/files.h"
#include "system/ini.h"
#include "system/path.h"
#include "system/text.h"

#include <algorithm>

namespace {

std::string firstFile(const std::string& folder, std::string_view pattern) {
    for (const std::string& name : files::list(folder, pattern))
        if (!name.ends_with('/')) return folder + "/" + name;
    return {};
}

// The name comes from a project and must not lead out of the platforms folder.
bool isFolderName(std::string_view name) {
    return name.find("..") == name.npos && std::none_of(name.begin(), name.end(), path::isSeparator);
}

}

PlatformState ReadPlatformInfo(std::string_view platformsFolder, std::string_view name, PlatformInfo& info) {
    if (!isFolderName(name)) return PlatformState::missing;
    info.folder = path::join(platformsFolder, name);
    std::string description = firstFile(info.folder, "*.kp");
    info.header = firstFile(info.folder, "*.kph");
    if (description.empty() || info.header.empty()) return PlatformState::missing;

    const ini::File file = ini::File::load(description);
    auto text = [&](const char* key) { return file.text("platform", key); };
    auto bits = [&](const char* key) {
        int64_t count = file.number("platform", key);
        return count ? count : 16;
    };
    info.version = text("version");
    info.defines = text("defines");
    info.ram = ParseSize(text("ram"));
    info.rom = ParseSize(text("rom"));
    info.codeBits = bits("codebits");
    info.dataBits = bits("databits");
    bool complete = !info.version.empty() && !text("ram").empty() && !text("rom").empty();
    return complete ? PlatformState::valid : PlatformState::incomplete;
}

uint64_t ParseSize(std::string_view text) {
    uint64_t size = 0;
    text = text::trim(text);
    for (; !text.empty() && text[0] >= '0' && text[0] <= '9'; text.remove_prefix(1))
        size = std::min<uint64_t>(size * 10 + uint64_t(text[0] - '0'), UINT32_MAX);
    text = text::trim(text);
    char unit = text.empty() ? '\0' : text::lowerLetter(text[0]);
    return unit == 'k' ? size * 1024 : unit == 'm' ? size * 1048576 : size;
}
