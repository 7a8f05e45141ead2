#include "vexa/assistant/answers/calculator.h"

#include "system/text.h"

#include <bitset>
#include <charconv>
#include <cmath>

namespace vexa {
namespace {

using Match = TextScanner::Match;

constexpr int maxDepth = 200;

std::optional<Match> digitsBehind(std::string_view prefix, std::string_view digits, std::string_view text) {
    const size_t start = prefix.size(), end = text.starts_with(prefix) ? endOfRun(text, start, digits) : start;
    return end > start ? std::optional(Match{end, text.substr(start, end - start)}) : std::nullopt;
}

// 0x1F   X1F   &h1F
std::optional<Match> hexLiteral(std::string_view text) {
    for (const char* prefix : {"0x", "X", "&h"})
        if (const auto match = digitsBehind(prefix, hexDigits, text)) return match;
    return std::nullopt;
}

std::optional<Match> binaryLiteral(std::string_view text) { return digitsBehind("&b", "01", text); }

std::optional<Match> bareDigits(std::string_view text) { return digitsBehind("", hexDigits, text); }

// 1.25, whose group is 25
std::optional<Match> fraction(std::string_view text) {
    const size_t point = endOfRun(text, 0, decimalDigits);
    const std::optional<Match> rest = digitsBehind(".", decimalDigits, text.substr(point));
    return point && rest ? std::optional(Match{point + rest->length, rest->group}) : std::nullopt;
}

// None beyond 32 bits, or with a digit that the base lacks.
std::optional<double> wholeNumber(std::string_view digits, int base) {
    uint32_t value = 0;
    const auto [end, error] = std::from_chars(digits.begin(), digits.end(), value, base);
    return error == std::errc() && end == digits.end() ? std::optional<double>(value) : std::nullopt;
}

std::optional<double> realNumber(std::string_view literal) {
    double value = 0;
    const bool isRead = std::from_chars(literal.begin(), literal.end(), value).ec == std::errc();
    return isRead && value <= UINT32_MAX ? std::optional(value) : std::nullopt;
}

// Beyond 2 to the 53rd a double no longer holds every whole number.
std::optional<double> ifExact(long double value) {
    return std::abs(value) <= 0x1p53L ? std::optional(double(value)) : std::nullopt;
}

// "0001 0010 0011"
std::string FormatBitsGrouped(uint32_t value) {
    const std::string lowest = std::bitset<4>(value).to_string();
    return value >> 4 ? FormatBitsGrouped(value >> 4) + " " + lowest : lowest;
}

}

std::string ChatCalculator::Evaluate(std::string_view line) {
    const auto has = [line](std::string_view part) { return line.find(part) != line.npos; };
    ChatCalculator calculator(line);
    std::string result;
    if (has(" to ") || has(" in ") || has("="))
        result = calculator.convert();
    else if (line.find_first_of("+-*/") != line.npos)
        result = calculator.FormatResult(calculator.sum(0));
    return calculator.scanner_.isAtEnd() ? result : "";
}

// 255 in hex
std::string ChatCalculator::convert() {
    const Value value = ParseNumberLiteral();
    if (!value || !(scanner_.Test("to") || scanner_.Test("in") || scanner_.Test('='))) return {};
    switch (ParseBaseWord().value_or(0)) {
    case 2: return FormatBitsGrouped(uint32_t(*value));
    case 10: return std::to_string(uint32_t(*value));
    case 16: return text::format("%X", uint32_t(*value));
    default: return {};
    }
}

// 1 + 2 - 3
ChatCalculator::Value ChatCalculator::sum(int depth) {
    Value value = product(depth);
    while (value && (scanner_.Test('+') || scanner_.Test('-'))) {
        const bool adds = scanner_.lastToken() == "+";
        const long double left = *value;
        const Value right = product(depth);
        if (!right) return std::nullopt;
        value = ifExact(adds ? left + *right : left - *right);
    }
    return value;
}

// 2 * 3 / 4
ChatCalculator::Value ChatCalculator::product(int depth) {
    Value value = factor(depth);
    while (value && (scanner_.Test('*') || scanner_.Test('/'))) {
        const bool divides = scanner_.lastToken() == "/";
        const long double left = *value;
        const Value right = factor(depth);
        if (!right || (divides && *right == 0)) return std::nullopt;
        if (divides && decimals_ < 0 && *right > left) decimals_ = 1;
        value = ifExact(divides ? left / *right : left * *right);
    }
    return value;
}

// 12   (1 + 2)
ChatCalculator::Value ChatCalculator::factor(int depth) {
    if (!scanner_.Test('(')) return ParseNumberLiteral();
    const Value value = depth < maxDepth ? sum(depth + 1) : std::nullopt;
    return scanner_.Test(')') ? value : std::nullopt;
}

// 0x1F   &b101   1.25   1F   101 bin
ChatCalculator::Value ChatCalculator::ParseNumberLiteral() {
    Value value;
    if (scanner_.Test(hexLiteral)) {
        value = wholeNumber(scanner_.group(), 16);
    } else if (scanner_.Test(binaryLiteral)) {
        value = wholeNumber(scanner_.group(), 2);
    } else if (scanner_.Test(fraction)) {
        value = realNumber(scanner_.lastToken());
        decimals_ = std::max(decimals_, int(scanner_.group().size()));
    } else if (scanner_.Test(bareDigits)) {
        const std::string_view digits = scanner_.lastToken();
        const bool hasLetters = endOfRun(digits, 0, decimalDigits) < digits.size();
        return wholeNumber(digits, ParseBaseWord().value_or(hasLetters ? 16 : 10));
    }
    ParseBaseWord(); // which these forms don't heed
    return value;
}

std::optional<int> ChatCalculator::ParseBaseWord() {
    if (scanner_.Test("binary") || scanner_.Test("bin")) return 2;
    if (scanner_.Test("decimal") || scanner_.Test("dec")) return 10;
    if (scanner_.Test("hexadecimal") || scanner_.Test("hex")) return 16;
    return std::nullopt;
}

std::string ChatCalculator::FormatResult(Value value) const {
    if (!value) return {};
    if (decimals_ >= 0) return text::format("%.*f", decimals_, *value == 0 ? 0.0 : *value); // never "-0.0"
    // 15/11*11 is a hair below 15.
    const double nearest = std::round(*value);
    return std::to_string(int64_t(std::abs(*value - nearest) <= 0.5e-9 ? nearest : *value));
}

}
