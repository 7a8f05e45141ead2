#include "common/basic/constants.h"

#include "system/text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <limits>

namespace basic {

using enum Operator;

// Towards zero.
static int64_t truncate(double value) {
    constexpr double limit = 9223372036854774784.0; // the largest that fits
    return int64_t(std::clamp(value, -limit, limit));
}

static std::string_view skipBlanks(std::string_view text) {
    const size_t start = text.find_first_not_of(" \t\n\v\f\r");
    return start == text.npos ? std::string_view() : text.substr(start);
}

static int32_t readInteger(std::string_view text, int base) {
    if (text.starts_with("+-")) return 0;
    const bool negative = text.starts_with('-');
    if (text.starts_with('+')) text.remove_prefix(1);
    int32_t value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, base);
    if (error != std::errc::result_out_of_range) return value;
    return negative ? std::numeric_limits<int32_t>::min() : std::numeric_limits<int32_t>::max();
}

// "&H10", "&B101", " -12abc"; 0 when the text begins with no number. Clamped to 32 bits.
static int32_t TextToInteger(std::string_view text) {
    text = skipBlanks(text);
    if (!text.starts_with('&')) return readInteger(text, 10);
    const char letter = text.size() > 1 ? text::lowerLetter(text[1]) : '\0';
    text.remove_prefix(std::min<size_t>(text.size(), 2));
    if (text.starts_with('-') || text.starts_with('+')) return 0;
    return letter == 'h' ? readInteger(text, 16) : letter == 'b' ? readInteger(text, 2) : 0;
}

static double readReal(std::string_view text) {
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);
    if (text.empty() || !(text[0] == '.' || text::isDigit(text[0]))) return 0;
    double value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error == std::errc::result_out_of_range)
        value = strtod(std::string(text.data(), end).c_str(), nullptr); // infinite or 0
    return negative ? -value : value;
}

static double TextToReal(std::string_view text) {
    text = skipBlanks(text);
    return text.starts_with('&') ? TextToInteger(text) : readReal(text);
}

int64_t ConstantAsInteger(const Constant& constant) {
    if (const auto* text = std::get_if<std::string>(&constant)) return TextToInteger(*text);
    if (const auto* real = std::get_if<float>(&constant)) return truncate(*real);
    return std::get<int64_t>(constant);
}

double ConstantAsReal(const Constant& constant) {
    if (const auto* text = std::get_if<std::string>(&constant)) return TextToReal(*text);
    if (const auto* real = std::get_if<float>(&constant)) return *real;
    return double(std::get<int64_t>(constant));
}

uint32_t characterValue(std::string_view characters) {
    uint32_t value = 0;
    for (char c : characters)
        value = (value << 8) + uint32_t(int8_t(c));
    return value;
}

static int64_t shiftedLeft(int64_t value, uint8_t count) { return count < 64 ? int64_t(uint64_t(value) << count) : 0; }
static int64_t shiftedRight(int64_t value, uint8_t count) { return value >> std::min<uint8_t>(count, 63); }

std::optional<int64_t> foldIntegers(Operator operation, int64_t left, int64_t right) {
    switch (operation) {
    case plus: return int64_t(uint64_t(left) + uint64_t(right));
    case minus: return int64_t(uint64_t(left) - uint64_t(right));
    case times: return int64_t(uint64_t(left) * uint64_t(right));
    case divide:
        if (!right) return {};
        return left / right;
    case modulo:
        if (!right) return {};
        return left % right;
    case bitAnd: return left & right;
    case bitOr: return left | right;
    case bitXor: return left ^ right;
    case shiftLeft: return shiftedLeft(left, uint8_t(right));
    default: return shiftedRight(left, uint8_t(right));
    }
}

std::optional<double> foldReals(Operator operation, double left, double right) {
    switch (operation) {
    case plus: return left + right;
    case minus: return left - right;
    case times: return left * right;
    case divide:
        if (right == 0) return {};
        return left / right;
    default: return {};
    }
}

template <class Value> static bool compare(Operator operation, const Value& left, const Value& right) {
    switch (operation) {
    case equal: return left == right;
    case notEqual: return left != right;
    case less: return left < right;
    case greater: return left > right;
    case lessEqual: return left <= right;
    default: return left >= right;
    }
}

bool foldComparison(Operator operation, const Constant& left, const Constant& right) {
    if (std::holds_alternative<std::string>(left) && std::holds_alternative<std::string>(right))
        return compare(operation, std::get<std::string>(left), std::get<std::string>(right));
    if (std::holds_alternative<float>(left) || std::holds_alternative<float>(right))
        return compare(operation, ConstantAsReal(left), ConstantAsReal(right));
    return compare(operation, ConstantAsInteger(left), ConstantAsInteger(right));
}

int64_t foldPrefix(Operator operation, int64_t value) {
    return operation == minus ? -value : operation == bitNot ? ~value : value;
}

// Unlike operators, most calls take no "&H" in a text.
static int32_t ConstantAsInt32(const Constant& constant) {
    const auto* text = std::get_if<std::string>(&constant);
    return text ? readInteger(skipBlanks(*text), 10) : int32_t(ConstantAsInteger(constant));
}

static double ConstantAsDouble(const Constant& constant) {
    const auto* text = std::get_if<std::string>(&constant);
    return text ? readReal(skipBlanks(*text)) : ConstantAsReal(constant);
}

static std::string ConstantAsText(const Constant& constant) {
    if (const auto* text = std::get_if<std::string>(&constant)) return *text;
    if (const auto* real = std::get_if<float>(&constant)) return text::format("%g", double(*real));
    return std::to_string(std::get<int64_t>(constant));
}

std::optional<Constant> foldCall(std::string_view procedure, const Constant& argument) {
    const auto isCalled = [&](std::string_view name) { return text::sameName(procedure, name); };
    if (isCalled("chr")) return EscapeString(std::string(1, char(ConstantAsInt32(argument))));
    if (isCalled("str")) return std::to_string(uint32_t(ConstantAsInt32(argument)));
    if (isCalled("stri")) return std::to_string(ConstantAsInt32(argument));
    if (isCalled("val")) return int64_t(TextToInteger(ConstantAsText(argument)));
    if (isCalled("!ltof")) return float(ConstantAsInt32(argument));
    if (isCalled("!ultof")) return float(uint32_t(ConstantAsInt32(argument)));
    if (isCalled("!round") || isCalled("!lround")) return truncate(ConstantAsDouble(argument));
    return {};
}

static constexpr std::string_view escapeLetters = "0nrabtvfe\\\"";
static constexpr std::string_view escapedBytes("\0\n\r\a\b\t\v\f\x1b\\\"", 11);

bool UnescapeString(std::string_view text, std::string& bytes) {
    for (size_t at = 0; at < text.size(); ++at) {
        if (text[at] != '\\') {
            bytes += text[at];
            continue;
        }
        if (++at == text.size()) return false;
        if (const size_t letter = escapeLetters.find(text[at]); letter != escapeLetters.npos) {
            bytes += escapedBytes[letter];
            continue;
        }
        uint8_t byte = 0;
        const char* digits = text.data() + at + 1;
        if (text[at] != 'x' || text.size() - at < 3) return false;
        if (std::from_chars(digits, digits + 2, byte, 16).ptr != digits + 2) return false;
        bytes += char(byte);
        at += 2;
    }
    return true;
}

std::string EscapeString(std::string_view bytes) {
    std::string text;
    for (char byte : bytes) {
        const size_t escape = escapedBytes.find(byte);
        if (escape != escapedBytes.npos)
            (text += '\\') += escapeLetters[escape];
        else if (byte >= ' ' && byte <= '~')
            text += byte;
        else
            text += text::format("\\x%02x", uint8_t(byte));
    }
    return text;
}

}
