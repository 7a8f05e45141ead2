#pragma once
// Whether a name matches the query, and how a row shows where.

#include "vexa/core/preferences.h"
#include "vexa/editor/text/text_search.h"

namespace vexa {

class NameMatcher {
public:
    NameMatcher(std::string_view query, const SearchOptions& options)
        : search_(query, {.matchCase = options.matchCase}), mode_(options.mode) {}
    std::optional<TextRange> MatchSearchText(std::string_view name) const;

private:
    TextSearch search_;
    SearchOptions::Mode mode_;
};

// As HTML.
std::string escaped(std::string_view text);
std::string withBoldPart(std::string_view text, TextRange part);

// Makes a part of the name bold where the declaration first shows the whole name: not in a tag, an entity or a longer
// word.
std::string FormatHighlightedItem(std::string declarationHtml, std::string_view name, TextRange part);

std::string plainTextOf(std::string_view html); // of a row

}
