#include "forj/own_files.h"

#include "forj/build_record.h"
#include "interfaces/mofa.h"
#include "system/bytes.h"
#include "system/files.h"
#include "system/path.h"

#include <algorithm>
#include <filesystem>

namespace {

// The file itself: a link in its place would be replaced, and is no build's.
bool isMadeByBuild(const std::string& path) {
    std::error_code ignored;
    if (!std::filesystem::is_regular_file(std::filesystem::symlink_status(path, ignored))) return false;
    std::string start(4096, '\0');
    start.resize(files::Input(path).read(0, {reinterpret_cast<uint8_t*>(start.data()), start.size()}));
    const DWORD signature = ByteReader(bytesOf(start)).read<DWORD>();
    return signature == MOFA_SIGNATURE_OBJ || signature == MOFA_SIGNATURE_PDB || BuildRecord::isRecord(start);
}

std::string folderAt(const std::string& path) { return path::join(files::target(path), ""); }

// Whether nobody but its owner may read it.
bool isPrivate(const std::string& path) {
    constexpr auto others = std::filesystem::perms::group_all | std::filesystem::perms::others_all;
    std::error_code ignored;
    return (std::filesystem::status(path, ignored).permissions() & others) == std::filesystem::perms::none;
}

// What package managers and git-annex keep in hidden folders, and link into projects.
bool isForProjects(std::string_view place) {
    return place.find("/node_modules/") != place.npos || place.find("/annex/objects/") != place.npos;
}

}

bool isUsersSecret(const Project& project, const std::string& platformsFolder, const std::string& file) {
    if (!isPrivate(files::find(file))) return false;
    const std::string place = files::target(file);
    const std::string folder = folderAt(project.folder), home = folderAt(files::knownFolder(files::KnownFolder::home));
    const size_t same = size_t(std::ranges::mismatch(place, folder).in1 - place.begin());
    const bool isInProject = same == folder.size();
    if (isInProject && folder != home) return false;
    // The system may be installed in a hidden folder too. A project's own platforms may be a link to anywhere.
    const std::string platforms = path::full(platformsFolder);
    if (place.starts_with(folderAt(platforms)) && !platforms.starts_with(project.folder + "/")) return false;

    // Hidden behind the last folder that both share: a project may itself lie in a hidden one.
    const size_t hidden = place.find("/.", place.rfind('/', same - 1));
    if (hidden == place.npos || isForProjects(place)) return false;
    const std::string holder = place.substr(0, hidden + 1);
    const bool isEverythingPrivate = isPrivate(holder) && isPrivate(folder); // as the user's umask may have it
    return holder == home || !isEverythingPrivate;
}

std::optional<std::string> findForeignFile(const Project& project, const std::vector<std::string>& temporaryFiles) {
    const std::string folder = folderAt(project.temporaryFolder);
    if (folder.starts_with(folderAt(project.folder))) return {};
    const auto isForeign = [&](const std::string& file) {
        const std::string path = files::resolve(folder + std::string(path::fileNameOf(file)));
        std::error_code ignored;
        return std::filesystem::exists(std::filesystem::symlink_status(path, ignored)) && !isMadeByBuild(path);
    };
    const auto found = std::ranges::find_if(temporaryFiles, isForeign);
    return found == temporaryFiles.end() ? std::nullopt : std::optional(*found);
}
