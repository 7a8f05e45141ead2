#pragma once
// Where a file stands in the pane "Files", and what it is called there.

#include "interfaces/plix.h"

#include <array>

namespace vexa {

struct FileGroup {
    const char* caption;
    std::vector<std::string_view> types; // the first is what "Add New File" proposes; none: all other types
};
constexpr size_t fileGroupCount = 4, headerGroup = 0;
extern const std::array<FileGroup, fileGroupCount> fileGroups;
size_t groupOfType(std::string_view type);

// "index.html (BASIC) - #if, lib, lock"
std::string fileLabel(IPlixItem& item);

bool isPicture(std::string_view fileName);

// Files from outside, as the dialog that adds them wants them. The first one decides on the location.
struct DroppedFiles {
    std::string location; // "project" or "commonlib"
    std::string names;    // "a.kbs; ../b.txt"
};
DroppedFiles placeDroppedFiles(const std::vector<std::string>& paths, std::string_view projectFolder,
                               std::string_view libraryFolder);

}
