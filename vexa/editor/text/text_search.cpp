#include "vexa/editor/text/text_search.h"

#include "system/text.h"
#include "vexa/editor/text/words.h"

#include <QChar>

namespace vexa {

TextSearch::TextSearch(std::string_view wanted, Options options) : options_(options) {
    if (wanted.empty()) return;
    mayBeginWith_[uint8_t(wanted.front())] = true;
    while (!wanted.empty()) {
        const text::Character character = text::firstCharacter(wanted);
        wanted_ += folded(character.code);
        wanted.remove_prefix(character.length);
    }
    constexpr char32_t firstLeadByte = 0xC2;
    for (char32_t byte = 0; byte < mayBeginWith_.size(); ++byte)
        mayBeginWith_[byte] |= byte < 0x80 ? folded(byte) == wanted_.front() : byte >= firstLeadByte;
}

char32_t TextSearch::folded(char32_t character) const {
    if (options_.matchCase) return character;
    return character < 0x80 ? char32_t(text::lowerLetter(char(character))) : QChar::toCaseFolded(character);
}

std::optional<TextRange> TextSearch::hitAt(std::string_view text, int start, int limit) const {
    int end = start;
    for (const char32_t wanted : wanted_) {
        if (end >= limit) return {};
        const text::Character character = text::firstCharacter(text.substr(size_t(end), size_t(limit - end)));
        if (folded(character.code) != wanted) return {};
        end += int(character.length);
    }
    if (options_.wholeWord && (wordCharacterBefore(text, start) || wordCharacterAt(text, end))) return {};
    return TextRange{start, end};
}

std::optional<TextRange> TextSearch::first(std::string_view text, TextRange range) const {
    for (int start = range.start; start < range.end; ++start)
        if (mayBeginWith_[uint8_t(text[size_t(start)])])
            if (const auto hit = hitAt(text, start, range.end)) return hit;
    return {};
}

std::optional<TextRange> TextSearch::last(std::string_view text, TextRange range) const {
    for (int start = range.end; start-- > range.start;)
        if (mayBeginWith_[uint8_t(text[size_t(start)])])
            if (const auto hit = hitAt(text, start, range.end)) return hit;
    return {};
}

std::vector<TextRange> TextSearch::all(std::string_view text, TextRange range) const {
    std::vector<TextRange> hits;
    while (const auto hit = first(text, range)) {
        hits.push_back(*hit);
        range.start = hit->end;
    }
    return hits;
}

}
