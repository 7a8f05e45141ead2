#include "colra/word_list.h"

#include "colra/characters.h"

#include <algorithm>
#include <bit>

namespace colra {

namespace {

std::vector<std::string> sortedWords(std::string_view text) {
    std::vector<std::string> words;
    const auto separates = [](char c) { return whiteSpace(c); };
    for (auto end = text.begin();;) {
        const auto start = std::find_if_not(end, text.end(), separates);
        if (start == text.end()) break;
        end = std::find_if(start, text.end(), separates);
        words.emplace_back(start, end);
    }
    std::ranges::sort(words);
    words.erase(std::unique(words.begin(), words.end()), words.end());
    return words;
}

std::string_view unmarked(std::string_view word) { return word.substr(word.starts_with('!')); }

}

bool WordList::Set(std::string_view text) {
    std::vector<std::string> words = sortedWords(text);
    if (words == words_) return false;

    std::vector<Slot> slots(std::bit_ceil(words.size() * 4));
    const size_t mask = slots.size() - 1;
    for (size_t index = 0; index < words.size(); ++index) {
        const uint32_t hash = Word(unmarked(words[index])).hash;
        size_t at = hash & mask;
        while (slots[at].word >= 0)
            at = (at + 1) & mask;
        slots[at] = {hash, int(index)};
    }
    words_ = std::move(words);
    slots_ = std::move(slots);
    return true;
}

bool WordList::find(const Word& word, bool mayBeMarked) const {
    const size_t mask = slots_.size() - 1;
    for (size_t at = word.hash & mask; slots_[at].word >= 0; at = (at + 1) & mask) {
        if (slots_[at].hash != word.hash) continue;
        const std::string_view entry = words_[size_t(slots_[at].word)];
        if ((mayBeMarked ? unmarked(entry) : entry) == word.text) return true;
    }
    return false;
}

}
