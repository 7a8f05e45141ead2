#include "system/text.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <clocale>
#include <cstdio>
#include <cstring>
#include <limits>

namespace text {

namespace {

constexpr char16_t escapedByte = 0xDC00; // plus the byte, 0x80 to 0xFF
constexpr char16_t replacementCharacter = 0xFFFD;

// Copies ASCII, eight characters at a time, until less than eight follow; gives the number copied.
size_t copyAscii(const char* from, size_t size, char16_t* to) {
    size_t count = 0;
    for (; count + 8 <= size; count += 8) {
        uint8_t bytes[8];
        uint64_t together;
        std::memcpy(bytes, from + count, 8);
        std::memcpy(&together, bytes, 8);
        if (together & 0x8080808080808080) break;
        for (int i = 0; i < 8; ++i)
            to[count + i] = bytes[i];
    }
    return count;
}

size_t copyAscii(const char16_t* from, size_t size, char* to) {
    size_t count = 0;
    for (; count + 8 <= size; count += 8) {
        char16_t units[8];
        uint64_t halves[2];
        std::memcpy(units, from + count, 16);
        std::memcpy(halves, units, 16);
        if ((halves[0] | halves[1]) & 0xFF80FF80FF80FF80) break;
        for (int i = 0; i < 8; ++i)
            to[count + i] = char(units[i]);
    }
    return count;
}

int sequenceLength(uint8_t lead) {
    if (lead < 0x80) return 1;
    if (lead < 0xC2 || lead > 0xF4) return 0;
    return lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
}

// The length of the valid UTF-8 sequence that starts here, and its character; 0 when there is none.
int decode(const char* at, const char* end, char32_t& character) {
    int length = sequenceLength(uint8_t(*at));
    if (!length || end - at < length) return 0;
    character = uint8_t(*at) & (length == 1 ? 0x7F : 0x7F >> length);
    for (int i = 1; i < length; ++i) {
        if ((at[i] & 0xC0) != 0x80) return 0;
        character = character << 6 | (at[i] & 0x3F);
    }
    constexpr char32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    bool isSurrogate = character >= 0xD800 && character < 0xE000;
    return character < smallest[length] || isSurrogate || character > 0x10FFFF ? 0 : length;
}

char* encodeValid(char32_t character, char* to) {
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
bool isEscapedByte(char32_t code) { return code >= escapedByte + 0x80 && code <= escapedByte + 0xFF; }
bool isCharacter(char32_t code) { return code < 0xD800 || (code >= 0xE000 && code <= 0x10FFFF); }

// While it lives, the C library prints this thread's numbers with a point, whatever the user's locale is.
class PlainLocale {
public:
    PlainLocale() : previous_(uselocale(plain())) {}
    ~PlainLocale() { uselocale(previous_); }

private:
    static locale_t plain() {
        static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
        return locale;
    }

    locale_t previous_;
};

}

Character firstCharacter(std::string_view utf8) {
    char32_t code = 0;
    const int length = decode(utf8.data(), utf8.data() + utf8.size(), code);
    return length ? Character{code, size_t(length)} : Character{char32_t(escapedByte | uint8_t(utf8[0])), 1};
}

Character firstCharacter(std::u16string_view utf16) {
    if (!isHighSurrogate(utf16[0]) || utf16.size() < 2 || !isLowSurrogate(utf16[1])) return {utf16[0], 1};
    return {0x10000 + (char32_t(utf16[0] & 0x3FF) << 10) + (utf16[1] & 0x3FF), 2};
}

size_t cutOffLength(std::string_view utf8) {
    const size_t length = size_t(sequenceLength(uint8_t(utf8[0])));
    const auto continues = [](char c) { return (c & 0xC0) == 0x80; };
    return length > utf8.size() && std::all_of(utf8.begin() + 1, utf8.end(), continues) ? length : 0;
}

size_t cutOffLength(std::u16string_view utf16) { return utf16.size() == 1 && isHighSurrogate(utf16[0]) ? 2 : 0; }

char* encode(char32_t code, char* to) {
    if (!isEscapedByte(code)) return encodeValid(isCharacter(code) ? code : replacementCharacter, to);
    *to++ = char(code);
    return to;
}

char16_t* encode(char32_t code, char16_t* to) {
    if (!isCharacter(code) && !isEscapedByte(code)) code = replacementCharacter;
    if (code >= 0x10000) {
        *to++ = char16_t(0xD7C0 + (code >> 10));
        code = 0xDC00 | (code & 0x3FF);
    }
    *to++ = char16_t(code);
    return to;
}

size_t widenTo(char16_t* to, std::string_view utf8) {
    char16_t* const start = to;
    const char* at = utf8.data();
    const char* const end = at + utf8.size();
    while (at != end) {
        size_t ascii = copyAscii(at, size_t(end - at), to);
        at += ascii, to += ascii;
        for (int i = 0; i < 8 && at != end; ++i) {
            const Character character = firstCharacter({at, size_t(end - at)});
            at += character.length;
            to = encode(character.code, to);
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
    std::string utf8(utf16.size(), 0);
    size_t ascii = copyAscii(utf16.data(), utf16.size(), utf8.data());
    for (; ascii < utf16.size() && utf16[ascii] < 0x80; ++ascii)
        utf8[ascii] = char(utf16[ascii]);
    if (ascii == utf16.size()) return utf8;

    utf8.resize(ascii + (utf16.size() - ascii) * 3);
    char* to = utf8.data() + ascii;
    for (utf16.remove_prefix(ascii); !utf16.empty();) {
        const Character character = firstCharacter(utf16);
        utf16.remove_prefix(character.length);
        to = encode(character.code, to);
    }
    utf8.resize(size_t(to - utf8.data()));
    return utf8;
}

// Writes one format with its arguments.
class Formatter {
public:
    Formatter(const Argument* arguments, size_t count) : next_(arguments), end_(arguments + count) {}

    std::string run(std::string_view format) {
        size_t size = format.size() + 16;
        for (const Argument* argument = next_; argument != end_; ++argument)
            if (argument->kind_ == Argument::Kind::narrow) size += argument->narrow_.size();
        output_.reserve(size);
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

        bool takeFlag(char c) {
            switch (c) {
            case '-': return left = true;
            case '0': return zeros = true;
            case '+': return plus = true;
            case ' ': return blank = true;
            case '#': return prefix = true;
            default: return false;
            }
        }
    };

    static bool isOneOf(std::string_view set, char c) { return set.find(c) != set.npos; }

    // "%-8.3lld": writes its argument and gives the length of the placeholder.
    size_t placeholder(std::string_view format) {
        Placeholder field;
        size_t at = 1;
        auto peek = [&] { return at < format.size() ? format[at] : '\0'; };
        auto number = [&] {
            if (peek() == '*') return ++at, takeInteger();
            int value = 0;
            for (; isDigit(peek()); ++at)
                value = std::min(value * 10 + (peek() - '0'), INT_MAX / 10 - 1);
            return value;
        };
        while (field.takeFlag(peek()))
            ++at;
        int width = number();
        field.left |= width < 0;
        field.width = size_t(std::abs(int64_t(width)));
        if (peek() == '.') ++at, field.precision = std::max(number(), -1);
        for (; isOneOf("hlLwzjtI", peek()); ++at) {
            field.shortened += peek() == 'h';
            if (format.substr(at, 3) == "I64" || format.substr(at, 3) == "I32") at += 2;
        }
        field.conversion = peek();
        at = std::min(at + 1, format.size());

        if (field.conversion == '%')
            output_ += '%';
        else if (!isOneOf("sSdxXucifFeEgGaAop", field.conversion))
            output_ += format.substr(0, at);
        else if (next_ != end_)
            write(field, *next_++);
        return at;
    }

    void write(const Placeholder& field, const Argument& argument) {
        switch (argument.kind_) {
        case Argument::Kind::narrow: return text(field, argument.narrow_);
        case Argument::Kind::wide: return text(field, narrow(argument.wide_));
        case Argument::Kind::real: return real(field, argument.real_);
        case Argument::Kind::integer: break;
        }
        if (field.conversion == 'c')
            character(field, argument);
        else if (isOneOf("fFeEgGaA", field.conversion))
            real(field, double(int64_t(argument.integer_)));
        else
            integer(field, argument);
    }

    int takeInteger() {
        if (next_ == end_) return 0;
        const Argument& argument = *next_++;
        return argument.kind_ == Argument::Kind::integer ? int(argument.integer_) : 0;
    }

    // Widths and precisions count characters, not bytes.
    void text(const Placeholder& field, std::string_view text) {
        if (!field.width && field.precision < 0) return void(output_ += text);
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
        bool isSigned = isOneOf("disS", field.conversion);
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
        size_t wanted = size_t(std::max(field.precision, 0));
        if (field.conversion == 'p') wanted = sizeof(void*) * 2;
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
        format += isOneOf("fFeEgGaA", field.conversion) ? field.conversion : 'g';
        const PlainLocale locale;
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

std::string join(const std::vector<std::string>& pieces, std::string_view separator) {
    std::string text;
    for (size_t i = 0; i < pieces.size(); ++i)
        text.append(i ? separator : "").append(pieces[i]);
    return text;
}

std::string replaceAll(std::string_view text, std::string_view old, std::string_view replacement) {
    std::string result;
    for (size_t at; !old.empty() && (at = text.find(old)) != text.npos; text.remove_prefix(at + old.size()))
        result.append(text.substr(0, at)).append(replacement);
    return result.append(text);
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
