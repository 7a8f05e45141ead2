#include "vexa/panes/searching/file_search.h"

#include "system/text.h"

#include <algorithm>
#include <climits>

namespace vexa {

static constexpr std::string_view allFiles = ".*", lineEnds = "\r\n";

std::vector<std::string> parseFilePatterns(std::string_view text) {
    text = text::trim(text);
    if (text.empty()) return {std::string(allFiles)};
    std::vector<std::string> patterns;
    while (!text.empty()) {
        if (text.front() == '*') text.remove_prefix(1);
        const size_t separator = text.find_first_of(",;");
        const std::string_view ending = text::trim(text.substr(0, separator));
        if (!ending.empty() || separator == text.npos) patterns.emplace_back(ending);
        text = separator == text.npos ? "" : text::trim(text.substr(separator + 1));
    }
    return patterns;
}

bool MatchesFilePattern(std::string_view path, const std::vector<std::string>& patterns) {
    return std::ranges::any_of(patterns, [path](std::string_view ending) {
        return ending == allFiles ||
               (ending.size() <= path.size() && text::sameName(path.substr(path.size() - ending.size()), ending));
    });
}

static int countLineEnds(std::string_view text) {
    int count = 0;
    for (size_t at = text.find('\n'); at != text.npos; at = text.find('\n', at + 1))
        ++count;
    for (size_t at = text.find('\r'); at != text.npos; at = text.find('\r', at + 1))
        count += !text.substr(at + 1).starts_with('\n');
    return count;
}

static std::string_view withoutWhiteSpace(std::string_view line) {
    constexpr std::string_view white = " \t\v\f";
    line.remove_prefix(std::min(line.find_first_not_of(white), line.size()));
    return line.substr(0, line.find_last_not_of(white) + 1);
}

void searchLines(std::string_view text, const TextSearch& search,
                 const std::function<bool(int, std::string_view)>& report) {
    text = text.substr(0, INT_MAX);
    int number = 1;
    size_t counted = 0, from = 0;
    while (const auto hit = search.first(text, {int(from), int(text.size())})) {
        const size_t start = text.substr(0, size_t(hit->start)).find_last_of(lineEnds) + 1;
        const size_t end = std::min(text.find_first_of(lineEnds, size_t(hit->start)), text.size());
        number += countLineEnds(text.substr(counted, start - counted));
        counted = start;
        if (!report(number, withoutWhiteSpace(text.substr(start, end - start))) || end == text.size()) return;
        from = end + 1;
    }
}

}
