#pragma once
// What a build needs to know of its project.

#include "forj/options.h"

#include "system/types.h"

#include <string>
#include <vector>

struct ProjectItem {
    std::string fileName, fullPath, type, condition;
    std::string object; // where a source's code goes; empty for other items

    bool isHeader() const;
    bool isSource() const { return !object.empty(); }
    bool isPage() const;
    bool isC() const;
};

struct Project {
    std::string folder, name, platform, defines;
    std::string output, database; // relative to the project's folder
    std::string temporaryFolder;
    std::string libraryFolder;
    LONG libraryVersion = 0;
    bool debug = false;
    std::vector<ProjectItem> items;
};

// Throws a ComError when the project can't be loaded.
Project readProject(const BuildOptions& options);
