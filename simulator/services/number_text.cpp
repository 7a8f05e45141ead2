#include "simulator/services/number_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <system_error>

namespace {

void skipBlanks(std::string_view& text) { text.remove_prefix(std::min(text.find_first_not_of(' '), text.size())); }

bool skip(std::string_view& text, std::string_view characters) {
    bool found = !text.empty() && characters.find(text[0]) != characters.npos;
    text.remove_prefix(found);
    return found;
}

std::string takeDigits(std::string_view& text) {
    std::string digits(text.substr(0, text.find_first_not_of("0123456789")));
    text.remove_prefix(digits.size());
    return digits;
}

}

// Integers.

std::string integerText(uint32_t value, int base) {
    char text[32];
    std::string digits(text, std::to_chars(text, std::end(text), value, base).ptr);
    for (char& digit : digits)
        if (digit >= 'a') digit = char(digit - 'a' + 'A');
    return digits;
}

uint32_t parseInteger(std::string_view text) {
    skipBlanks(text);
    bool isNegative = skip(text, "-");
    if (isNegative) skipBlanks(text);
    uint32_t base = 10;
    if (text.starts_with('&')) {
        char prefix = text.size() < 2 ? 0 : char(text[1] | 0x20);
        if (prefix != 'h' && prefix != 'b') return 0;
        base = prefix == 'h' ? 16 : 2;
        text.remove_prefix(2);
    }
    uint32_t value = 0;
    for (char character : text) {
        constexpr std::string_view all = "0123456789abcdef";
        size_t digit = all.find(char(character >= 'A' ? character | 0x20 : character));
        if (digit >= base) break;
        value = value * base + uint32_t(digit);
    }
    return isNegative ? 0 - value : value;
}

// Floats.

namespace {

// 0.015 is "15" and -2: the point stands behind the first digit.
struct Decimal {
    std::string digits;
    int exponent = 0;

    explicit Decimal(float value) {
        constexpr int most = 112; // digits that a float can have
        char text[most + 16];
        char* end = std::to_chars(text, std::end(text), value, std::chars_format::scientific, most - 1).ptr;
        char* mark = std::find(text, end, 'e');
        digits = text[0] + std::string(text + 2, mark);
        exponent = std::atoi(std::string(mark + 1, end).c_str());
    }

    void round(size_t count) {
        bool up = count < digits.size() && digits[count] >= '5';
        digits.resize(std::min(count, digits.size()));
        while (up && digits.ends_with('9'))
            digits.pop_back();
        if (up && digits.empty()) {
            digits = "1";
            ++exponent;
        } else if (up) {
            ++digits.back();
        }
        digits.erase(digits.find_last_not_of('0') + 1);
    }

    std::string plain() const {
        if (exponent < 0) return "0." + std::string(size_t(-exponent - 1), '0') + digits;
        size_t whole = size_t(exponent) + 1;
        if (digits.size() <= whole) return digits + std::string(whole - digits.size(), '0');
        return digits.substr(0, whole) + "." + digits.substr(whole);
    }

    std::string withExponent() const {
        std::string power = std::to_string(std::abs(exponent));
        return digits.substr(0, 1) + (digits.size() > 1 ? "." : "") + digits.substr(1) + (exponent < 0 ? "e-" : "e+") +
               std::string(3 - power.size(), '0') + power;
    }
};

}

std::string floatText(float value, FloatForm form, int digits) {
    if (std::isnan(value)) return "#NaN";
    if (std::isinf(value)) return value < 0 ? "#-INF" : "#INF";
    if (value == 0) return "0";
    Decimal decimal(std::abs(value));
    decimal.round(size_t(digits));
    std::string plain = decimal.plain(), withExponent = decimal.withExponent();
    bool isPlain = form == FloatForm::plain || (form == FloatForm::shorter && plain.size() <= withExponent.size());
    return (value < 0 ? "-" : "") + (isPlain ? plain : withExponent);
}

float parseFloat(std::string_view text) {
    skipBlanks(text);
    bool isNegative = text.starts_with('-');
    skip(text, "+-");
    skipBlanks(text);

    // As ".digits" and the power of ten that belongs to it.
    std::string digits = takeDigits(text);
    digits.erase(0, digits.find_first_not_of('0'));
    int power = int(digits.size());
    if (skip(text, ".")) digits += takeDigits(text);
    size_t zeros = std::min(digits.find_first_not_of('0'), digits.size());
    power -= int(zeros);
    digits.erase(0, zeros);
    if (digits.empty()) return 0;
    if (skip(text, "eE")) {
        constexpr int beyondAll = 10000;
        bool isSmall = text.starts_with('-');
        skip(text, "+-");
        int size = 0;
        for (char digit : takeDigits(text))
            size = std::min(size * 10 + digit - '0', beyondAll);
        power += isSmall ? -size : size;
    }

    std::string number = "0." + digits + "e" + std::to_string(power);
    float value = 0;
    if (std::from_chars(number.data(), number.data() + number.size(), value).ec == std::errc::result_out_of_range)
        value = power > 0 ? std::numeric_limits<float>::infinity() : 0;
    return isNegative ? -value : value;
}
