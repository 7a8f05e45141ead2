#pragma once
// How the command-line programs look for files.

#include <functional>
#include <string>
#include <string_view>
#include <vector>

// The name itself when it exists, else the name in the directory (when that is not empty), as a full path; else empty.
std::string FindFile(std::string_view name, std::string_view directory = {});
// The same with the first directory, then with each of the list.
std::string FindFileInDirs(std::string_view name, std::string_view first, const std::vector<std::string>& directories);

// Whether a build may write its image there, and the IDE remove it, for the project that names the path may be a
// stranger's. Anywhere in the project's folder; but in hidden folders, or hidden itself, only a .kpc, a new .bin or an
// existing image. Outside, wherever links lead, only a new .kpc or .bin, or an existing image.
bool isImagePlace(std::string_view path, std::string_view projectFolder);

// What lies in a folder and below it, as far as it is wanted: "main.kbs", "pages/", "pages/index.html". A stranger's
// links can make a folder endless: none is followed to a folder that is being listed, and where more turns up than any
// project has, a runtime_error is thrown.
std::vector<std::string> ListTree(std::string_view folder,
                                  const std::function<bool(const std::string& name)>& isWanted = {});

// False when the file can't be opened; a CTFileException when reading it fails.
bool ReadWholeFile(std::string_view path, std::string& content);
