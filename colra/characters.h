#pragma once
// Sets of bytes, and the ones that several languages share.

#include <array>
#include <string_view>

namespace colra {

class CharSet {
public:
    constexpr explicit CharSet(std::string_view members) {
        for (unsigned char c : members)
            has_[c] = true;
    }
    static constexpr CharSet range(int first, int last) {
        CharSet set("");
        for (int c = first; c <= last; ++c)
            set.has_[c] = true;
        return set;
    }

    constexpr bool operator()(char c) const { return has_[static_cast<unsigned char>(c)]; }

    constexpr CharSet operator|(CharSet other) const {
        for (size_t c = 0; c < has_.size(); ++c)
            other.has_[c] = other.has_[c] || has_[c];
        return other;
    }
    constexpr CharSet operator|(std::string_view more) const { return *this | CharSet(more); }
    constexpr CharSet operator~() const {
        CharSet rest = *this;
        for (bool& has : rest.has_)
            has = !has;
        return rest;
    }

private:
    std::array<bool, 256> has_{};
};

inline constexpr CharSet digits = CharSet::range('0', '9');
inline constexpr CharSet hexDigits = digits | "abcdefABCDEF";
inline constexpr CharSet letters = CharSet::range('a', 'z') | CharSet::range('A', 'Z');
inline constexpr CharSet wordChars = letters | digits | "_";
inline constexpr CharSet dottedWordChars = wordChars | ".";
inline constexpr CharSet beyondAscii = CharSet::range(128, 255);
inline constexpr CharSet blanks{" \t"};
inline constexpr CharSet lineEnds{"\r\n"};
inline constexpr CharSet whiteSpace = blanks | lineEnds | "\v\f";
inline constexpr CharSet escapeLetters{"0abtnvfreABTNVFRE"};

}
