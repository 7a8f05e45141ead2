#include "vexa/assistant/search/matching.h"

namespace vexa {
namespace {

constexpr std::pair<char, std::string_view> entities[] = {
    {'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}, {'"', "&quot;"}, {' ', "&nbsp;"}};

// Gives each byte that the HTML shows, with its offset there.
void forEachShown(std::string_view html, const auto& visit) {
    for (size_t at = 0; at < html.size(); ++at) {
        if (html[at] == '<') {
            at = std::min(html.find('>', at), html.size());
        } else if (html[at] != '&') {
            visit(html[at], at);
        } else {
            const auto entity = std::ranges::find_if(
                entities, [&](const auto& known) { return html.substr(at).starts_with(known.second); });
            const bool isKnown = entity != std::end(entities);
            visit(isKnown ? entity->first : '&', at);
            if (isKnown) at += entity->second.size() - 1;
        }
    }
}

bool isOfName(char c) { return std::isalnum(uint8_t(c)) || c == '_'; }

size_t findWhole(std::string_view text, std::string_view name) {
    for (size_t at = text.find(name); at != text.npos; at = text.find(name, at + 1)) {
        const size_t end = at + name.size();
        if ((at == 0 || !isOfName(text[at - 1])) && (end == text.size() || !isOfName(text[end]))) return at;
    }
    return text.npos;
}

}

std::optional<TextRange> NameMatcher::MatchSearchText(std::string_view name) const {
    const std::optional<TextRange> hit = search_.first(name, {0, int(name.size())});
    if (!hit) return std::nullopt;
    const bool isMatch = mode_ == SearchOptions::substring || (mode_ == SearchOptions::beginning && hit->start == 0) ||
                         (mode_ == SearchOptions::wholeWord && hit->start == 0 && hit->end == int(name.size()));
    return isMatch ? hit : std::nullopt;
}

std::string escaped(std::string_view text) {
    std::string html;
    for (const char& c : text) {
        const auto entity = std::ranges::find(entities, c, &std::pair<char, std::string_view>::first);
        html += entity == std::end(entities) ? std::string_view(&c, 1) : entity->second;
    }
    return html;
}

std::string withBoldPart(std::string_view text, TextRange part) {
    const size_t start = size_t(part.start), end = size_t(part.end);
    return escaped(text.substr(0, start)) + "<b>" + escaped(text.substr(start, end - start)) + "</b>" +
           escaped(text.substr(end));
}

std::string FormatHighlightedItem(std::string html, std::string_view name, TextRange part) {
    std::string shown;
    std::vector<size_t> offsets;
    offsets.reserve(html.size());
    forEachShown(html, [&](char c, size_t offset) {
        shown += c;
        offsets.push_back(offset);
    });
    const size_t at = findWhole(shown, name);
    if (at == shown.npos) return html;

    // From the end, so that the offsets stay true. A tag inside the part, as between an object and its member, divides
    // it.
    const size_t first = at + size_t(part.start), end = at + size_t(part.end);
    for (size_t index = end; index-- > first;) {
        if (index + 1 == end || offsets[index + 1] != offsets[index] + 1) html.insert(offsets[index] + 1, "</b>");
        if (index == first || offsets[index - 1] + 1 != offsets[index]) html.insert(offsets[index], "<b>");
    }
    return html;
}

std::string plainTextOf(std::string_view html) {
    std::string text;
    forEachShown(html, [&](char c, size_t) { text += c; });
    return text;
}

}
