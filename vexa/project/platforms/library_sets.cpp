#include "vexa/project/platforms/library_sets.h"

#include "system/files.h"
#include "system/path.h"
#include "system/text.h"

#include <algorithm>

namespace vexa {

namespace {

constexpr std::string_view digits = "0123456789", separators = ",-.:;_";

bool startsWithOneOf(std::string_view text, std::string_view characters) { return text.find_first_of(characters) == 0; }

std::string_view afterBlanks(std::string_view text) {
    return text.substr(std::min(text.find_first_not_of(" \t"), text.size()));
}

uint32_t readNumber(std::string_view& text) {
    uint32_t number = 0;
    for (; startsWithOneOf(text, digits); text.remove_prefix(1))
        number = number * 10 + uint32_t(text[0] - '0');
    return number;
}

// " - 4"; the text stays where it is unless a digit follows.
bool SkipVersionSeparator(std::string_view& text) {
    std::string_view rest = afterBlanks(text);
    if (startsWithOneOf(rest, separators)) rest = afterBlanks(rest.substr(1));
    if (!startsWithOneOf(rest, digits)) return false;
    text = rest;
    return true;
}

}

std::optional<ParsedVersion> ParseVersionDigits(std::string_view text) {
    const size_t start = text.find_first_of(digits);
    if (start == text.npos) return std::nullopt;
    text.remove_prefix(start);
    const uint32_t major = readNumber(text);
    const uint32_t minor = SkipVersionSeparator(text) ? readNumber(text) : 0;
    const uint32_t build = SkipVersionSeparator(text) ? readNumber(text) : 0;
    return ParsedVersion{major << 24 | (minor & 0xFF) << 16 | (build & 0xFFFF), std::string(afterBlanks(text))};
}

std::string FormatVersion(const ParsedVersion& version) {
    return text::format("%d.%d.%d%s%s", version.packed >> 24, version.packed >> 16 & 0xFF, version.packed & 0xFF,
                        version.suffix.empty() ? "" : " ", version.suffix);
}

std::vector<CSrcLibVersion> ListSrcLibVersions(std::string_view libraryFolder) {
    std::vector<CSrcLibVersion> sets;
    for (const std::string& entry : files::list(libraryFolder)) {
        const std::string name(path::withoutEndSeparators(entry));
        const auto version = ParseVersionDigits(name);
        if (version && entry.ends_with('/')) sets.push_back({version->packed, FormatVersion(*version), name});
    }
    std::ranges::stable_sort(sets, {}, &CSrcLibVersion::packed);
    return sets;
}

}
