#pragma once
// The one search for a text, in editors and in files. Case is ignored in every alphabet: "école" finds "ÉCOLE".

#include "vexa/editor/text/text_range.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

namespace vexa {

class TextSearch {
public:
    struct Options {
        bool matchCase = false;
        bool wholeWord = false; // no letter, digit or underscore may touch the hit
    };
    TextSearch(std::string_view wanted, Options options); // an empty text is found nowhere

    // Hits lie inside the range; whether they are whole words is seen from the whole text.
    std::optional<TextRange> first(std::string_view text, TextRange range) const;
    std::optional<TextRange> last(std::string_view text, TextRange range) const;
    std::vector<TextRange> all(std::string_view text, TextRange range) const; // which don't overlap

private:
    std::optional<TextRange> hitAt(std::string_view text, int start, int limit) const;
    char32_t folded(char32_t character) const;

    Options options_;
    std::u32string wanted_;
    std::array<bool, 256> mayBeginWith_{};
};

}
