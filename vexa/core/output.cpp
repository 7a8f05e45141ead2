#include "vexa/core/output.h"

#include "system/text.h"

namespace vexa {

static std::optional<OutputLocation> locationBefore(std::string_view line, size_t colon) {
    const std::string_view place = line.substr(0, line.substr(0, colon).find_last_not_of(" \t") + 1);
    if (!place.ends_with(')')) return std::nullopt;
    const size_t open = place.substr(0, place.size() - 1).find_last_not_of("0123456789");
    if (open == place.npos || place[open] != '(') return std::nullopt;
    return OutputLocation{place.substr(0, open), int(text::leadingNumber(place.substr(open + 1))),
                          line.substr(colon + 1)};
}

std::optional<OutputLocation> ParseOutputLocation(std::string_view line) {
    size_t start = line.find_first_not_of(" \t");
    if (start == line.npos) return std::nullopt;
    const bool isFullPath = line[start] == '/'; // whose folders may have colons in their names
    const char first = text::lowerLetter(line[start]);
    if (first >= 'a' && first <= 'z' && line.substr(start + 1).starts_with(':')) start += 2; // a drive
    for (size_t colon = line.find(':', start); colon != line.npos; colon = line.find(':', colon + 1))
        if (auto location = locationBefore(line, colon); location || !isFullPath) return location;
    return std::nullopt;
}

OutputCategory categoryOf(std::string_view line) {
    const auto location = ParseOutputLocation(line);
    const std::string_view message = location ? text::trim(location->text) : "";
    const auto begins = [&](std::string_view word) { return text::sameName(message.substr(0, word.size()), word); };
    if (begins("error")) return OutputCategory::error;
    if (begins("warning")) return OutputCategory::warning;
    return begins("message") ? OutputCategory::message : OutputCategory::plain;
}

}
