#pragma once
// What the command line asks for.

#include <cstdint>
#include <string>

struct BuildOptions {
    std::string project; // as it was written
    std::string projectFullPath;
    std::string binFolder;       // of the compilers and the linker; ends with a separator
    std::string platformsFolder; // ends with a separator
    std::string libraryVersion;  // in place of the project's own
    int64_t jobCount = 1;        // compilers at work side by side
    bool rebuildAll = false;
    bool onlyAsks = false; // whether there is work; none is done
    bool memoryReport = false;
    bool verbose = false;
    bool noWarnings = false;
};

enum ExitCode : int {
    exitDone = 0,
    exitWorkToDo = 1, // the answer to `onlyAsks`
    exitInternal = -1,
    exitNoPlatform = -1, // also: a resource is missing
    exitUsage = -2,      // also: the platform's description is incomplete
    exitNoProject = -3,
    exitNotCompiled = -4,
    exitNotLinked = -5,
};
