#pragma once
// Text in UTF-8 and UTF-16, printf-like formats, names without regard to case, and the system's error texts.

#include <concepts>
#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace text {

// Bytes that are not valid UTF-8 become lone surrogates U+DC80 to U+DCFF and come back as the same bytes.
std::u16string widen(std::string_view utf8);
std::string narrow(std::u16string_view utf16);
// Widens into a buffer with at least as many units as the text has bytes; gives the number of units written.
size_t widenTo(char16_t* to, std::string_view utf8);

// The same, one character at a time.
struct Character {
    char32_t code;
    size_t length; // in units of the text, which is not empty
};
Character firstCharacter(std::string_view utf8);
Character firstCharacter(std::u16string_view utf16);
// The full length of a first character that the end of the text cuts off, or 0.
size_t cutOffLength(std::string_view utf8);
size_t cutOffLength(std::u16string_view utf16);
// Write up to four bytes, or two units, and give the end. A number that is no character is written as U+FFFD.
char* encode(char32_t code, char* to);
char16_t* encode(char32_t code, char16_t* to);

template <class T>
concept Enumeration = std::is_enum_v<T>;

// Argument of a format. "%s" and "%S" print a text of either width, so that a message's format can stand as it was
// written; integers remember their size, so that "%x" of a negative 32-bit value has eight digits.
class Argument {
public:
    template <std::integral T>
    Argument(T value) : kind_(Kind::integer), size_(sizeof(T)), integer_(uint64_t(int64_t(value))) {}
    template <Enumeration T> Argument(T value) : Argument(std::underlying_type_t<T>(value)) {}
    Argument(double value) : kind_(Kind::real), real_(value) {}
    Argument(std::string_view value) : kind_(Kind::narrow), narrow_(value) {}
    Argument(const std::string& value) : Argument(std::string_view(value)) {}
    Argument(const char* value) : Argument(std::string_view(value ? value : "(null)")) {}
    Argument(std::u16string_view value) : kind_(Kind::wide), wide_(value) {}
    Argument(const std::u16string& value) : Argument(std::u16string_view(value)) {}
    Argument(const char16_t* value) : Argument(std::u16string_view(value ? value : u"(null)")) {}
    Argument(const void* value) : kind_(Kind::integer), size_(sizeof value), integer_(uint64_t(value)) {}

private:
    friend class Formatter;
    enum class Kind : uint8_t { integer, real, narrow, wide };
    Kind kind_;
    uint8_t size_ = 0;
    union {
        uint64_t integer_;
        double real_;
        std::string_view narrow_;
        std::u16string_view wide_;
    };
};

// printf's flags, width, precision (also "*") and length letters, with %d %i %u %x %X %o %c %s %S %f %e %g %p %%. A
// missing argument prints nothing. There is no limit on the length, and the locale has no say.
std::string formatList(std::string_view format, const Argument* arguments, size_t count);
template <class... Values> std::string format(std::string_view format, const Values&... values) {
    const Argument arguments[] = {Argument(values)..., Argument(0)};
    return formatList(format, arguments, sizeof...(Values));
}
template <class... Values> std::u16string formatWide(std::string_view format, const Values&... values) {
    return widen(text::format(format, values...));
}
// Prints on standard output.
template <class... Values> void print(std::string_view format, const Values&... values) {
    const std::string text = text::format(format, values...);
    std::fwrite(text.data(), 1, text.size(), stdout);
}

// Names compare without regard to the case of A to Z.
constexpr char lowerLetter(char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; }
constexpr char16_t lowerLetter(char16_t c) { return c >= u'A' && c <= u'Z' ? char16_t(c + 32) : c; }
std::string lower(std::string_view text);
int compareNames(std::string_view a, std::string_view b);
int compareNames(std::u16string_view a, std::u16string_view b);
inline bool sameName(std::string_view a, std::string_view b) { return a.size() == b.size() && !compareNames(a, b); }
inline bool sameName(std::u16string_view a, std::u16string_view b) {
    return a.size() == b.size() && !compareNames(a, b);
}
// For maps keyed by such names: std::map<std::string, Value, text::NameOrder>.
struct NameOrder {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const { return compareNames(a, b) < 0; }
    bool operator()(std::u16string_view a, std::u16string_view b) const { return compareNames(a, b) < 0; }
};

// Some editors mark UTF-8 with it.
constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
constexpr std::string_view withoutByteOrderMark(std::string_view text) {
    return text.substr(text.starts_with(byteOrderMark) ? byteOrderMark.size() : 0);
}

std::string_view trim(std::string_view text); // blanks and tabs at both ends
std::vector<std::string> split(std::string_view text, char separator);
std::string join(const std::vector<std::string>& pieces, std::string_view separator);
// From left to right; what has been put in is not looked at again.
std::string replaceAll(std::string_view text, std::string_view old, std::string_view replacement);

constexpr bool isDigit(char c) { return c >= '0' && c <= '9'; }
// C's atoi, but bounded: blanks, a sign, digits; 0 without digits.
int64_t leadingNumber(std::string_view text);

}
