#pragma once
// Definitions as a project stores them: /dA=0 /dFLAG /dTITLE="My Demo"

#include "common/platforms/description.h"

#include <map>

namespace vexa {

using Definitions = std::map<std::string, std::string>;

// What the make utility passes on of a text.
Definitions definitionsIn(std::string_view text);

struct ParsedDefinitions {
    Definitions platform; // those that it lets the user edit
    Definitions custom;
    std::vector<std::string> headers; // "-pboard.kbh", "-iboards": further headers and their folders

    void addDefaults(const CPlatformDesc& of);
};
ParsedDefinitions ParseDefinitions(std::string_view text, const CPlatformDesc& platform);

std::string BuildDefinitions(const Definitions& definitions, const std::vector<std::string>& headers = {});

// All of the platform's editable definitions, with the text's values or their own, then the text's others.
std::string MergeProjectDefinitions(std::string_view text, const CPlatformDesc& platform);

}
