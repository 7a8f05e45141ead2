#include "vexa/panes/files/file_groups.h"

#include "system/path.h"
#include "system/properties.h"
#include "system/text.h"
#include "vexa/core/open_project.h"

#include <algorithm>

namespace vexa {

const std::array<FileGroup, fileGroupCount> fileGroups{{
    {"Header Files", {"header", "cheader"}},
    {"Source Files", {"basic", "c"}},
    {"HTML Files", {"html", "htmlc"}},
    {"Resource Files", {}},
}};

size_t groupOfType(std::string_view type) {
    const std::string lower = text::lower(type);
    size_t group = 0;
    while (!fileGroups[group].types.empty() && !std::ranges::count(fileGroups[group].types, lower))
        ++group;
    return group;
}

std::string fileLabel(IPlixItem& item) {
    std::string label = fileNameOf(item);
    if (text::sameName(typeOf(item), "html")) label += " (BASIC)";
    if (text::sameName(typeOf(item), "htmlc")) label += " (C)";
    const char* separator = " - ";
    const auto addIf = [&](bool isSo, const char* attribute) {
        if (isSo) label.append(std::exchange(separator, ", ")).append(attribute);
    };
    addIf(!com::get(item, &IPlixItem::get_Condition).empty(), "#if");
    addIf(isLibraryItem(item), "lib");
    addIf(isLocked(item), "lock");
    return label;
}

bool isPicture(std::string_view fileName) {
    constexpr std::string_view extensions[] = {".png", ".jpg", ".gif", ".pcx", ".bmp", ".ico"};
    return std::ranges::count(extensions, text::lower(path::extensionOf(fileName)));
}

DroppedFiles placeDroppedFiles(const std::vector<std::string>& paths, std::string_view projectFolder,
                               std::string_view libraryFolder) {
    const bool isInLibrary = !libraryFolder.empty() && path::relative(paths.at(0), libraryFolder).size() <
                                                           path::relative(paths.at(0), projectFolder).size();
    DroppedFiles dropped{isInLibrary ? "commonlib" : "project", {}};
    for (const std::string& file : paths)
        dropped.names +=
            (dropped.names.empty() ? "" : "; ") + path::relative(file, isInLibrary ? libraryFolder : projectFolder);
    return dropped;
}

}
