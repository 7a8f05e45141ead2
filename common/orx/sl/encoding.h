#pragma once
// Code points, UTF-8 and UTF-16 in pieces, and backslash escapes. As everywhere, a byte that is not valid UTF-8 is one
// of the code points U+DC80 to U+DCFF, and a number that is no character is written as U+FFFD.

#include "common/orx/sl/string.h"

#include <span>

namespace orx::sl {

char32_t DecodeUtf8(std::string_view text); // the first code point of a text that has one
// Both give the number of units written: up to four, and up to two.
size_t EncodeUtf8(char32_t codePoint, char* to);
size_t EncodeUtf16(char32_t codePoint, char16_t* to);

size_t GetUtf8CodePointLength(char32_t codePoint);
size_t GetUtf16LengthOfUtf8(std::string_view text);
size_t GetUtf8LengthOfUtf16(std::u16string_view text);

// For text that arrives in pieces: whole characters are converted while they fit.
struct Conversion {
    size_t written = 0;
    size_t taken = 0;
    size_t tail = 0; // the full length of a last character that the end of the source cuts off, and that is not taken
};
Conversion ConvertUtf8ToUtf16(std::span<char16_t> target, std::string_view source);
Conversion ConvertUtf16ToUtf8(std::span<char> target, std::u16string_view source);

// Unicode's simple case folding, with the choice that is not the Turkic one.
char32_t FoldCase(char32_t codePoint);

char DecodeEscapeChar(char letter); // 'n' is 10; a letter without a meaning is itself
// Resolves \n, \x41, \u00e9 and \U0001F600; without digits the last three give "?". Gives the new length, or -1.
ptrdiff_t DecodeEscapeString(String& target, std::string_view source);

}
