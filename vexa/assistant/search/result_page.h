#pragma once
// Turns what was found into the rows that are shown.

#include "vexa/assistant/search/results.h"

namespace vexa {

enum class UstLayout {
    flat,      // by kind
    twoGroups, // the project's items, then the platform's
    nested,    // the same, and in each by kind
};

struct ResultRow {
    enum Kind { title, subtitle, entry };

    Kind kind;
    std::string html;
    std::string note = {}; // at its right: "main.kbs", "[platform]"
    // An entry has one of these two.
    const SearchHit* hit = nullptr;
    std::optional<SearchAction> action = {};
};

struct PageRequest {
    std::string query;
    UstLayout layout = UstLayout::flat;
    int rowCount = 0;        // about how many hits there is room for
    bool offersLine = false; // the query is a line's number
    bool offersChat = false;
};

// The rows point into the results.
std::vector<ResultRow> BuildPage(const SearchResults& results, const PageRequest& request);
std::vector<ResultRow> ShowAllOfGroup(const SearchResults& results, UstLayout layout, int group);

}
