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

}

std::optional<std::string> findForeignFile(const Project& project, const std::vector<std::string>& temporaryFiles) {
    const std::string folder = path::join(files::target(project.temporaryFolder), "");
    if (folder.starts_with(path::join(files::target(project.folder), ""))) return {};
    const auto isForeign = [&](const std::string& file) {
        const std::string path = files::resolve(folder + std::string(path::fileNameOf(file)));
        std::error_code ignored;
        return std::filesystem::exists(std::filesystem::symlink_status(path, ignored)) && !isMadeByBuild(path);
    };
    const auto found = std::ranges::find_if(temporaryFiles, isForeign);
    return found == temporaryFiles.end() ? std::nullopt : std::optional(*found);
}
