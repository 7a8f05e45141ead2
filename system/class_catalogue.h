#pragma once
// The classes that component libraries offer, in a text file beside the system library. One line for each class, its
// fields separated by tabs:
//   {C188CB77-9927-4001-AF77-DBD554B093DD}  libmofa.so  Mofa.MofaFile  1  Object file

#include "system/object.h"

#include <string>
#include <string_view>
#include <vector>

namespace com {

struct ClassEntry {
    GUID clsid;
    std::string library; // relative to the programs' folder
    std::string progId;  // without the version
    int version;
    std::string description;
};

// Replaces what the library had entered before. Many processes may do this at the same time.
void enterClasses(std::string_view libraryPath, std::span<const ComponentClass> classes);

std::vector<ClassEntry> readCatalogue();

}
