#include "common/orx/sl/encoding.h"

#include <algorithm>
#include <charconv>
#include <clocale>
#include <cwctype>

namespace orx::sl {
namespace {

template <class To, class From> size_t lengthIn(std::basic_string_view<From> source) {
    size_t length = 0;
    while (!source.empty()) {
        const text::Character character = text::firstCharacter(source);
        To units[4];
        length += size_t(text::encode(character.code, units) - units);
        source.remove_prefix(character.length);
    }
    return length;
}

template <class To, class From> Conversion convert(std::span<To> target, std::basic_string_view<From> source) {
    Conversion done;
    while (done.taken < source.size()) {
        const auto rest = source.substr(done.taken);
        done.tail = text::cutOffLength(rest);
        if (done.tail != 0) break;
        const text::Character character = text::firstCharacter(rest);
        To units[4];
        const size_t length = size_t(text::encode(character.code, units) - units);
        if (length > target.size() - done.written) break;
        std::copy_n(units, length, target.data() + done.written);
        done.written += length, done.taken += character.length;
    }
    return done;
}

bool isCherokee(char32_t c) { return (c >= 0x13A0 && c <= 0x13FF) || (c >= 0xAB70 && c <= 0xABBF); }

// Takes "x41" from the source, which begins behind a backslash, and writes up to four bytes.
char* decodeEscape(std::string_view& source, char* to) {
    const char letter = source.front();
    source.remove_prefix(1);
    const std::string_view digits = source.substr(0, letter == 'x' ? 2 : letter == 'u' ? 4 : 8);
    if (letter != 'x' && letter != 'u' && letter != 'U') return *to = DecodeEscapeChar(letter), to + 1;

    uint32_t value = '?'; // stays without digits
    const char* const end = std::from_chars(digits.data(), digits.data() + digits.size(), value, 16).ptr;
    source.remove_prefix(size_t(end - digits.data()));
    if (letter == 'x') return *to = char(value), to + 1;
    return text::encode(value, to);
}

}

char32_t DecodeUtf8(std::string_view text) { return text::firstCharacter(text).code; }
size_t EncodeUtf8(char32_t codePoint, char* to) { return size_t(text::encode(codePoint, to) - to); }
size_t EncodeUtf16(char32_t codePoint, char16_t* to) { return size_t(text::encode(codePoint, to) - to); }

size_t GetUtf8CodePointLength(char32_t codePoint) {
    char bytes[4];
    return EncodeUtf8(codePoint, bytes);
}

size_t GetUtf16LengthOfUtf8(std::string_view text) { return lengthIn<char16_t>(text); }
size_t GetUtf8LengthOfUtf16(std::u16string_view text) { return lengthIn<char>(text); }

Conversion ConvertUtf8ToUtf16(std::span<char16_t> target, std::string_view source) { return convert(target, source); }
Conversion ConvertUtf16ToUtf8(std::span<char> target, std::u16string_view source) { return convert(target, source); }

// The lower case of the upper case is the folding, but for the two Turkic letters i and for Cherokee.
char32_t FoldCase(char32_t codePoint) {
    if (codePoint < 0x80) return char32_t(text::lowerLetter(char(codePoint)));
    static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    if (!unicode || codePoint == 0x130 || codePoint == 0x131) return codePoint;
    const wint_t upper = towupper_l(codePoint, unicode);
    return isCherokee(codePoint) ? upper : towlower_l(upper, unicode);
}

char DecodeEscapeChar(char letter) {
    switch (letter) {
    case '0': return 0;
    case 'a': return '\a';
    case 'b': return '\b';
    case 'e': return 27;
    case 'f': return '\f';
    case 'n': return '\n';
    case 'r': return '\r';
    case 't': return '\t';
    case 'v': return '\v';
    default: return letter;
    }
}

ptrdiff_t DecodeEscapeString(String& target, std::string_view source) {
    // The source may lie in the target. No escape is shorter than what it stands for.
    String decoded;
    char* const start = decoded.CreateBuffer(source.size());
    if (!start) return -1;
    char* to = start;
    while (!source.empty()) {
        const char c = source.front();
        source.remove_prefix(1);
        if (c != '\\')
            *to++ = c;
        else if (!source.empty())
            to = decodeEscape(source, to);
    }
    decoded.CreateBuffer(size_t(to - start), true);
    return target.Move(decoded);
}

}
