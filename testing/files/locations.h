#pragma once
// Where a test finds the programs and the repository. They are asked at run time, so that no object file depends on the
// folder that it was built in.

#include "system/files.h"

#include <filesystem>
#include <string>

inline std::string binFolder() { return std::filesystem::canonical(files::programFolder()); }

// programPath("bevo")
inline std::string programPath(std::string_view name) { return binFolder() + "/" + std::string(name); }

// For a shell, where a blank in the folder's name would end the path.
inline std::string quotedProgram(std::string_view name) { return '"' + programPath(name) + '"'; }

// sourcePath("samples/lamps")
inline std::string sourcePath(std::string_view name) {
    return std::filesystem::canonical(files::programFolder() + "../platforms").parent_path() / name;
}
