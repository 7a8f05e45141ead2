#pragma once
// Which files a search reads, and which of their lines it reports.

#include "vexa/editor/text/text_search.h"

#include <functional>

namespace vexa {

// The endings that "*.kbs, *.kh;main.kc" names. ".*" stands for all files.
std::vector<std::string> parseFilePatterns(std::string_view text);
bool MatchesFilePattern(std::string_view path, const std::vector<std::string>& patterns);

// Reports each line with a hit once: its number from 1, and its text without the white space around it. The search goes
// on for as long as the report gives true. Lines end as they do in the editor.
void searchLines(std::string_view text, const TextSearch& search,
                 const std::function<bool(int number, std::string_view line)>& report);

}
