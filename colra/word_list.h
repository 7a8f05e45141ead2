#pragma once
// Keyword lists.

#include <cstdint>
#include <string>
#include <vector>

namespace colra {

// A word is hashed once, in however many lists it is looked up.
struct Word {
    Word(std::string_view text) : text(text) {
        for (unsigned char c : text)
            hash = (hash ^ c) * 16777619;
    }

    std::string_view text;
    uint32_t hash = 2166136261;
};

class WordList {
public:
    // Takes the words of a text in which white space separates them. False if these are the words that it had.
    bool Set(std::string_view text);

    bool empty() const { return words_.empty(); }
    bool InList(const Word& word) const { return !empty() && find(word, false); }
    // Also finds "name" when the list holds "!name".
    bool InListMarkedOrNot(const Word& word) const { return !empty() && find(word, true); }

private:
    struct Slot {
        uint32_t hash = 0; // of the word without its "!"
        int word = -1;
    };

    bool find(const Word& word, bool mayBeMarked) const;

    std::vector<std::string> words_;
    std::vector<Slot> slots_; // a power of two, mostly empty
};

}
