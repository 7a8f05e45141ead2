#pragma once
// The versions of the source library: folders named like "1.2" or "1.10.0 beta".

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vexa {

struct ParsedVersion {
    uint32_t packed; // major << 24 | minor << 16 | build
    std::string suffix;
};
std::optional<ParsedVersion> ParseVersionDigits(std::string_view text); // none without a digit
std::string FormatVersion(const ParsedVersion& version);                // "2.1.0 beta"

struct CSrcLibVersion {
    uint32_t packed;
    std::string text, folderName;
};
// The oldest first.
std::vector<CSrcLibVersion> ListSrcLibVersions(std::string_view libraryFolder);

}
