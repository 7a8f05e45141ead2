#include "vexa/editor/text/words.h"

#include "system/text.h"

#include <QChar>

namespace vexa {

static bool belongsToWord(char32_t character) {
    return character == '_' || QChar::isLetterOrNumber(character) || QChar::isMark(character);
}

int wordCharacterAt(std::string_view text, int position) {
    if (size_t(position) >= text.size()) return 0;
    const text::Character character = text::firstCharacter(text.substr(size_t(position)));
    return belongsToWord(character.code) ? int(character.length) : 0;
}

int wordCharacterBefore(std::string_view text, int position) {
    constexpr int longestCharacter = 4;
    for (int length = 1; length <= std::min(position, longestCharacter); ++length)
        if (wordCharacterAt(text, position - length) == length) return length;
    return 0;
}

TextRange wordAround(std::string_view text, int position) {
    TextRange word{position, position};
    while (const int length = wordCharacterBefore(text, word.start))
        word.start -= length;
    while (const int length = wordCharacterAt(text, word.end))
        word.end += length;
    return word;
}

std::string DottedWordAt(std::string_view line, int column) {
    constexpr std::string_view parts = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_$~.";
    const size_t last = size_t(column - 1);
    if (last >= line.size() || parts.find(line[last]) == parts.npos) return {};
    const size_t start = line.find_last_not_of(parts, last) + 1;
    return std::string(line.substr(start, line.find_first_not_of(parts, last) - start));
}

}
