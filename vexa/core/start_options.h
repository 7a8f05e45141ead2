#pragma once
// vexa [-advanced] [-pdir FOLDER] [PROJECT]

#include <span>
#include <string>

namespace vexa {

struct StartOptions {
    bool isAdvanced = false;
    std::string platformsFolder; // a full path; empty when none was given
    std::string project;         // likewise
};

// Without the program's own name.
StartOptions parseStartOptions(std::span<const std::string> arguments);

}
