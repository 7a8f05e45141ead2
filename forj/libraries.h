#pragma once
// The libraries that sources ask for: Library "dates.tdl"

#include <string>
#include <string_view>
#include <vector>

struct LookAtObjects {
    std::string libraries;       // their names, separated by tabs
    std::vector<size_t> damaged; // objects that can't be read
    std::vector<int> pageSizes;  // of each object: what a browser is to get, in bytes; 0 for other sources
};
LookAtObjects lookAt(const std::vector<std::string>& objects);

// Where the linker finds them.
std::vector<std::string> findLibraries(std::string_view libraries, const std::vector<std::string>& folders);
