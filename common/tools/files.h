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

// Whether a build may write its image there, and the IDE remove it. The project that names the path may be a
// stranger's: outside its folder, wherever links lead, and among version control's hooks and other hidden files, only
// what is called an image or is one can be meant.
bool isImagePlace(std::string_view path, std::string_view projectFolder);

// What lies in a folder and below it, as far as it is wanted: "main.kbs", "pages/", "pages/index.html". A stranger's
// links can make a folder endless: none is followed to a folder that is being listed, and where more turns up than any
// project has, a runtime_error is thrown.
std::vector<std::string> ListTree(std::string_view folder,
                                  const std::function<bool(const std::string& name)>& isWanted = {});

// False when the file can't be opened; a CTFileException when reading it fails.
bool ReadWholeFile(std::string_view path, std::string& content);
