#pragma once

#include "system/files.h"

// Where new projects go until the user chooses another folder in the IDE's preferences.
inline std::string defaultProjectsFolder() {
    return files::knownFolder(files::KnownFolder::documents) + "VEXA/MyProjects/";
}
