#include "common/tools/files.h"

#include "common/tools/tool_error.h"
#include "interfaces/mofa.h"
#include "system/bytes.h"
#include "system/files.h"
#include "system/path.h"
#include "system/text.h"

#include <array>
#include <optional>

std::string FindFile(std::string_view name, std::string_view directory) {
    std::string found = files::find(name);
    if (found.empty() && !directory.empty()) found = files::find(path::join(directory, name));
    return path::full(found);
}

std::string FindFileInDirs(std::string_view name, std::string_view first, const std::vector<std::string>& directories) {
    std::string found = FindFile(name, first);
    for (auto directory = directories.begin(); found.empty() && directory != directories.end(); ++directory)
        found = FindFile(name, *directory);
    return found;
}

bool isImagePlace(std::string_view path, std::string_view projectFolder) {
    try {
        const std::string place = files::target(path);
        if (place.starts_with(path::join(files::target(projectFolder), ""))) return true;
        if (text::sameName(path::extensionOf(place), ".kpc")) return true;
        std::array<uint8_t, sizeof MOFA_SIGNATURE_BIN> start{};
        files::Input(place).read(0, start);
        return ByteReader(start).read<DWORD>() == MOFA_SIGNATURE_BIN;
    } catch (const errors::SystemError&) {
        return false;
    }
}

bool ReadWholeFile(std::string_view path, std::string& content) {
    content.clear();
    if (!files::isFile(path)) return false;
    std::optional<files::Input> file;
    try {
        file.emplace(path);
    } catch (const errors::SystemError&) {
        return false;
    }
    try {
        content.resize(file->size());
        content.resize(file->read(0, {reinterpret_cast<uint8_t*>(content.data()), content.size()}));
    } catch (const errors::SystemError& error) {
        throw CTFileException(std::string(path), error.code());
    }
    return true;
}
