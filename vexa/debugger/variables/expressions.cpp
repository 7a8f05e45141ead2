#include "vexa/debugger/variables/expressions.h"

#include "system/text.h"

#include <algorithm>

namespace vexa {

// The place of the quote that ends the literal, or that of its first one when there is none.
static size_t endOfLiteral(std::string_view text, size_t start) {
    for (size_t place = start + 1; place < text.size(); place += text[place] == '\\' ? 2 : 1)
        if (text[place] == text[start]) return place;
    return start;
}

static std::vector<size_t> separatorsIn(std::string_view text) {
    constexpr std::string_view quotes = "\"'`", opening = "([{", closing = ")]}";
    std::vector<size_t> separators, brackets; // those that are open
    for (size_t place = 0; place < text.size(); ++place) {
        const char character = text[place];
        if (character == ',' || character == ';') {
            separators.push_back(place);
        } else if (quotes.find(character) != quotes.npos) {
            place = endOfLiteral(text, place);
        } else if (opening.find(character) != opening.npos) {
            brackets.push_back(place);
        } else if (const size_t kind = closing.find(character); kind != closing.npos) {
            const auto match = std::find_if(brackets.rbegin(), brackets.rend(),
                                            [&](size_t open) { return text[open] == opening[kind]; });
            if (match == brackets.rend()) continue;
            separators.erase(std::ranges::upper_bound(separators, *match), separators.end());
            brackets.erase(match.base() - 1, brackets.end());
        }
    }
    return separators;
}

std::vector<std::string> splitExpressions(std::string_view text) {
    std::vector<size_t> ends = separatorsIn(text);
    ends.push_back(text.size());
    std::vector<std::string> expressions;
    for (size_t start = 0; const size_t end : ends) {
        if (const auto expression = text::trim(text.substr(start, end - start)); !expression.empty())
            expressions.emplace_back(expression);
        start = end + 1;
    }
    return expressions;
}

}
