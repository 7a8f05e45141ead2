#include "platform/text.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cstdio>
#include <cstring>
#include <limits>

namespace text {

namespace {

constexpr char16_t escapedByte = 0xDC00; // plus the byte, 0x80 to 0xFF
constexpr char16_t replacement = 0xFFFD;

// How many bytes at the beginning are ASCII, in steps of eight.
size_t asciiBytes(const char* at, size_t size) {
    size_t count = 0;
    for (uint64_t eight; count + 8 <= size; count += 8) {
        std::memcpy(&eight, at + count, 8);
        if (eight & 0x8080808080808080) break;
    }
    return count;
}

size_t asciiUnits(const char16_t* at, size_t size) {
    size_t count = 0;
    for (uint64_t first, second; count + 8 <= size; count += 8) {
        std::memcpy(&first, at + count, 8);
        std::memcpy(&second, at + count + 4, 8);
        if ((first | second) & 0xFF80FF80FF80FF80) break;
    }
    return count;
}

// The length of the valid UTF-8 sequence that starts here, and its character; 0 when there is none.
int decode(const uint8_t* at, size_t left, char32_t& character) {
    uint8_t lead = at[0];
    int length = lead < 0x80                   ? 1
                 : lead >= 0xC2 && lead < 0xE0 ? 2
                 : (lead & 0xF0) == 0xE0       ? 3
                 : lead >= 0xF0 && lead < 0xF5 ? 4
                                               : 0;
    if (!length || size_t(length) > left) return 0;
    if (length == 1) return character = lead, 1;
    character = lead & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        if ((at[i] & 0xC0) != 0x80) return 0;
        character = character << 6 | (at[i] & 0x3F);
    }
    bool overlong = (length == 3 && character < 0x800) || (length == 4 && character < 0x10000);
    bool surrogate = character >= 0xD800 && character < 0xE000;
    return overlong || surrogate || character > 0x10FFFF ? 0 : length;
}

char* encode(char32_t character, char* to) {
    if (character < 0x80) {
        *to++ = char(character);
    } else if (character < 0x800) {
        *to++ = char(0xC0 | character >> 6);
        *to++ = char(0x80 | (character & 0x3F));
    } else if (character < 0x10000) {
        *to++ = char(0xE0 | character >> 12);
        *to++ = char(0x80 | (character >> 6 & 0x3F));
        *to++ = char(0x80 | (character & 0x3F));
    } else {
        *to++ = char(0xF0 | character >> 18);
        *to++ = char(0x80 | (character >> 12 & 0x3F));
        *to++ = char(0x80 | (character >> 6 & 0x3F));
        *to++ = char(0x80 | (character & 0x3F));
    }
    return to;
}

bool isHighSurrogate(char16_t unit) { return (unit & 0xFC00) == 0xD800; }
bool isLowSurrogate(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }

}

size_t widenTo(char16_t* to, std::string_view utf8) {
    char16_t* const start = to;
    const char* at = utf8.data();
    const char* const end = at + utf8.size();
    while (at != end) {
        size_t ascii = asciiBytes(at, size_t(end - at));
        for (size_t i = 0; i < ascii; ++i)
            to[i] = uint8_t(at[i]);
        at += ascii, to += ascii;
        // Up to the next eight bytes of ASCII, character by character.
        for (int i = 0; i < 8 && at != end; ++i) {
            char32_t character = 0;
            int length = decode(reinterpret_cast<const uint8_t*>(at), size_t(end - at), character);
            if (!length) {
                *to++ = char16_t(escapedByte | uint8_t(*at++));
                continue;
            }
            at += length;
            if (character >= 0x10000) {
                *to++ = char16_t(0xD7C0 + (character >> 10));
                character = 0xDC00 | (character & 0x3FF);
            }
            *to++ = char16_t(character);
        }
    }
    return size_t(to - start);
}

std::u16string widen(std::string_view utf8) {
    std::u16string wide(utf8.size(), 0);
    wide.resize(widenTo(wide.data(), utf8));
    return wide;
}

std::string narrow(std::u16string_view utf16) {
    size_t ascii = asciiUnits(utf16.data(), utf16.size());
    std::string utf8(ascii, 0);
    for (size_t i = 0; i < ascii; ++i)
        utf8[i] = char(utf16[i]);
    if (ascii == utf16.size()) return utf8;

    utf8.resize(ascii + (utf16.size() - ascii) * 3);
    char* to = utf8.data() + ascii;
    for (size_t i = ascii; i < utf16.size(); ++i) {
        char16_t unit = utf16[i];
        if (isHighSurrogate(unit) && i + 1 < utf16.size() && isLowSurrogate(utf16[i + 1]))
            to = encode(0x10000 + (char32_t(unit & 0x3FF) << 10) + (utf16[++i] & 0x3FF), to);
        else if (unit >= escapedByte + 0x80 && unit <= escapedByte + 0xFF)
            *to++ = char(unit);
        else
            to = encode(isHighSurrogate(unit) || isLowSurrogate(unit) ? replacement : unit, to);
    }
    utf8.resize(size_t(to - utf8.data()));
    return utf8;
}

// Writes one format with its arguments.
class Formatter {
public:
    Formatter(const Argument* arguments, size_t count) : next_(arguments), end_(arguments + count) {}

    std::string run(std::string_view format) {
        output_.reserve(format.size() + 32);
        while (!format.empty()) {
            size_t percent = std::min(format.find('%'), format.size());
            output_.append(format.substr(0, percent));
            format.remove_prefix(percent);
            if (!format.empty()) format.remove_prefix(placeholder(format));
        }
        return std::move(output_);
    }

private:
    struct Placeholder {
        bool left = false, zeros = false, plus = false, blank = false, prefix = false;
        size_t width = 0;
        int precision = -1;
        int shortened = 0; // "h" letters
        char conversion = 0;
    };

    // "%-8.3lld": writes its argument and gives the length of the placeholder.
    size_t placeholder(std::string_view format) {
        Placeholder field;
        size_t at = 1;
        auto peek = [&] { return at < format.size() ? format[at] : '\0'; };
        for (;; ++at) {
            if (peek() == '-')
                field.left = true;
            else if (peek() == '0')
                field.zeros = true;
            else if (peek() == '+')
                field.plus = true;
            else if (peek() == ' ')
                field.blank = true;
            else if (peek() == '#')
                field.prefix = true;
            else
                break;
        }
        auto number = [&]() -> int {
            if (peek() == '*') return ++at, int(takeInteger());
            int value = 0;
            for (; peek() >= '0' && peek() <= '9'; ++at)
                value = std::min(value * 10 + (peek() - '0'), INT_MAX / 10 - 1);
            return value;
        };
        int width = number();
        if (width < 0) field.left = true;
        field.width = size_t(std::abs(int64_t(width)));
        if (peek() == '.') ++at, field.precision = std::max(number(), -1);
        for (; std::strchr("hlLwzjtI", peek()) && peek(); ++at) {
            field.shortened += peek() == 'h';
            if (format.substr(at, 3) == "I64" || format.substr(at, 3) == "I32") at += 2;
        }
        field.conversion = peek();
        if (at < format.size()) ++at;
        write(field, format.substr(0, at));
        return at;
    }

    void write(const Placeholder& field, std::string_view asWritten) {
        if (field.conversion == '%') return output_.push_back('%');
        if (!field.conversion || !std::strchr("diuxXocsSfFeEgGaAp", field.conversion)) {
            output_.append(asWritten);
            return;
        }
        if (next_ == end_) return;
        const Argument& argument = *next_++;
        switch (argument.kind_) {
        case Argument::Kind::narrow: return text(field, argument.narrow_);
        case Argument::Kind::wide: return text(field, narrow(argument.wide_));
        case Argument::Kind::real: return real(field, argument.real_);
        case Argument::Kind::integer: break;
        }
        if (field.conversion == 'c') return character(field, argument);
        if (std::strchr("fFeEgGaA", field.conversion)) return real(field, double(int64_t(argument.integer_)));
        integer(field, argument);
    }

    int64_t takeInteger() {
        if (next_ == end_) return 0;
        const Argument& argument = *next_++;
        return argument.kind_ == Argument::Kind::integer ? int32_t(argument.integer_) : 0;
    }

    // Widths and precisions count characters, not bytes.
    void text(const Placeholder& field, std::string_view text) {
        size_t length = 0, bytes = 0;
        for (; bytes < text.size(); ++bytes) {
            bool continues = (text[bytes] & 0xC0) == 0x80;
            if (!continues && field.precision >= 0 && length == size_t(field.precision)) break;
            length += !continues;
        }
        pad(field, length, text.substr(0, bytes));
    }

    void character(const Placeholder& field, const Argument& argument) {
        char byte = char(argument.integer_);
        char16_t unit = char16_t(argument.integer_);
        std::string written = argument.size_ == 1 || unit < 0x80 ? std::string(1, byte) : narrow({&unit, 1});
        pad(field, 1, written);
    }

    void integer(const Placeholder& field, const Argument& argument) {
        // As in C, nothing is smaller than an int unless an "h" says so.
        int size = field.shortened ? (field.shortened > 1 ? 1 : 2) : std::max<int>(argument.size_, 4);
        int unused = 64 - std::min(size, 8) * 8;
        uint64_t value = argument.integer_ << unused >> unused;
        bool isSigned = std::strchr("disS", field.conversion);
        std::string_view sign; // or the base
        if (isSigned) {
            int64_t signedValue = int64_t(argument.integer_ << unused) >> unused;
            if (signedValue < 0) value = -uint64_t(signedValue);
            sign = signedValue < 0 ? "-" : field.plus ? "+" : field.blank ? " " : "";
        }
        bool upper = field.conversion == 'X' || field.conversion == 'p';
        int base = upper || field.conversion == 'x' ? 16 : field.conversion == 'o' ? 8 : 10;
        char digits[24];
        char* end = std::to_chars(digits, digits + sizeof digits, value, base).ptr;
        if (upper) std::transform(digits, end, digits, [](char c) { return c >= 'a' ? char(c - 32) : c; });
        if (value == 0 && field.precision == 0) end = digits;
        size_t count = size_t(end - digits);

        if (field.prefix && base == 16 && value) sign = upper ? "0X" : "0x";
        size_t wanted = field.precision >= 0      ? size_t(field.precision)
                        : field.conversion == 'p' ? sizeof(void*) * 2
                                                  : 0;
        if (field.prefix && base == 8) wanted = std::max(wanted, count + (value != 0));
        if (field.zeros && !field.left && field.precision < 0 && field.width > sign.size())
            wanted = std::max(wanted, field.width - sign.size());
        size_t zeros = wanted > count ? wanted - count : 0;

        size_t length = sign.size() + zeros + count;
        size_t blanks = field.width > length ? field.width - length : 0;
        if (!field.left) output_.append(blanks, ' ');
        output_.append(sign).append(zeros, '0').append(digits, count);
        if (field.left) output_.append(blanks, ' ');
    }

    void real(const Placeholder& field, double value) {
        std::string format = "%";
        if (field.left) format += '-';
        if (field.zeros) format += '0';
        if (field.plus) format += '+';
        if (field.blank) format += ' ';
        if (field.prefix) format += '#';
        format += "*.*";
        format += std::strchr("fFeEgGaA", field.conversion) ? field.conversion : 'g';
        int width = int(field.width);
        int length = std::snprintf(nullptr, 0, format.c_str(), width, field.precision, value);
        if (length < 0) return;
        size_t before = output_.size();
        output_.resize(before + size_t(length) + 1);
        std::snprintf(&output_[before], size_t(length) + 1, format.c_str(), width, field.precision, value);
        output_.pop_back();
    }

    void pad(const Placeholder& field, size_t length, std::string_view text) {
        size_t blanks = field.width > length ? field.width - length : 0;
        if (!field.left) output_.append(blanks, ' ');
        output_.append(text);
        if (field.left) output_.append(blanks, ' ');
    }

    const Argument* next_;
    const Argument* end_;
    std::string output_;
};

std::string formatList(std::string_view format, const Argument* arguments, size_t count) {
    return Formatter(arguments, count).run(format);
}

std::string lower(std::string_view text) {
    std::string lowered(text);
    for (char& c : lowered)
        c = lowerLetter(c);
    return lowered;
}

std::u16string lower(std::u16string_view text) {
    std::u16string lowered(text);
    for (char16_t& c : lowered)
        c = lowerLetter(c);
    return lowered;
}

namespace {

template <class Char> int compareLowered(std::basic_string_view<Char> a, std::basic_string_view<Char> b) {
    using Unsigned = std::make_unsigned_t<Char>;
    for (size_t i = 0; i < a.size() && i < b.size(); ++i) {
        if (a[i] == b[i]) continue;
        auto left = Unsigned(lowerLetter(a[i])), right = Unsigned(lowerLetter(b[i]));
        if (left != right) return left < right ? -1 : 1;
    }
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

bool isBlank(char c) { return c == ' ' || c == '\t'; }

}

int compareNames(std::string_view a, std::string_view b) { return compareLowered(a, b); }
int compareNames(std::u16string_view a, std::u16string_view b) { return compareLowered(a, b); }

std::string_view trim(std::string_view text) {
    while (!text.empty() && isBlank(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && isBlank(text.back()))
        text.remove_suffix(1);
    return text;
}

std::vector<std::string> split(std::string_view text, char separator) {
    std::vector<std::string> pieces;
    for (;;) {
        size_t end = text.find(separator);
        pieces.emplace_back(text.substr(0, end));
        if (end == text.npos) return pieces;
        text.remove_prefix(end + 1);
    }
}

int64_t leadingNumber(std::string_view text) {
    while (!text.empty() && (isBlank(text.front()) || (text.front() >= '\n' && text.front() <= '\r')))
        text.remove_prefix(1);
    if (text.starts_with('+')) text.remove_prefix(text.size() > 1 && text[1] == '-' ? text.size() : 1);
    int64_t number = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error == std::errc::result_out_of_range)
        return text.front() == '-' ? std::numeric_limits<int64_t>::min() : std::numeric_limits<int64_t>::max();
    return number;
}

}
