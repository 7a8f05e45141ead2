#include "bevo/parser/constants.h"

#include "bevo/source/token.h"
#include "system/text.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <limits>

int64_t truncate(double value) {
    constexpr double limit = 9223372036854774784.0; // the largest that fits
    return int64_t(std::clamp(value, -limit, limit));
}

int64_t ConstantAsInteger(const Operand& constant) {
    switch (constant.type->code) {
    case MOFA_TYPE_REAL: return truncate(std::bit_cast<float>(constant.value));
    case MOFA_TYPE_STRING: return TextToInteger(constant.text);
    default: return isSigned(storedAs(*constant.type)) ? int64_t(int32_t(constant.value)) : int64_t(constant.value);
    }
}

double ConstantAsReal(const Operand& constant) {
    switch (constant.type->code) {
    case MOFA_TYPE_REAL: return std::bit_cast<float>(constant.value);
    case MOFA_TYPE_STRING: return TextToReal(constant.text);
    default: return double(ConstantAsInteger(constant));
    }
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

int32_t TextToInteger(std::string_view text) {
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
    if (text.empty() || !(text[0] == '.' || (text[0] >= '0' && text[0] <= '9'))) return 0;
    double value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error == std::errc::result_out_of_range)
        value = strtod(std::string(text.data(), end).c_str(), nullptr); // infinite or 0
    return negative ? -value : value;
}

double TextToReal(std::string_view text) {
    text = skipBlanks(text);
    return text.starts_with('&') ? TextToInteger(text) : readReal(text);
}

int32_t ConstantAsInt32(const Operand& constant) {
    switch (constant.type->code) {
    case MOFA_TYPE_REAL: return int32_t(truncate(std::bit_cast<float>(constant.value)));
    case MOFA_TYPE_STRING: return readInteger(skipBlanks(constant.text), 10);
    default: return int32_t(constant.value);
    }
}

double ConstantAsDouble(const Operand& constant) {
    return isString(constant.type) ? readReal(skipBlanks(constant.text)) : ConstantAsReal(constant);
}

std::string ConstantAsText(const Operand& constant) {
    switch (constant.type->code) {
    case MOFA_TYPE_REAL: return text::format("%g", ConstantAsReal(constant));
    case MOFA_TYPE_STRING: return constant.text;
    default: return std::to_string(ConstantAsInteger(constant));
    }
}

static int64_t shiftLeft(int64_t value, uint8_t count) { return count < 64 ? int64_t(uint64_t(value) << count) : 0; }
static int64_t shiftRight(int64_t value, uint8_t count) { return value >> std::min<uint8_t>(count, 63); }

std::optional<int64_t> foldIntegers(int operation, int64_t left, int64_t right) {
    switch (operation) {
    case '+': return int64_t(uint64_t(left) + uint64_t(right));
    case '-': return int64_t(uint64_t(left) - uint64_t(right));
    case '*': return int64_t(uint64_t(left) * uint64_t(right));
    case '/':
        if (!right) return {};
        return left / right;
    case keywordMod:
        if (!right) return {};
        return left % right;
    case keywordAnd: return left & right;
    case keywordOr: return left | right;
    case keywordXor: return left ^ right;
    case keywordShl: return shiftLeft(left, uint8_t(right));
    default: return shiftRight(left, uint8_t(right));
    }
}

std::optional<double> foldReals(int operation, double left, double right) {
    switch (operation) {
    case '+': return left + right;
    case '-': return left - right;
    case '*': return left * right;
    default:
        if (right == 0) return {};
        return left / right;
    }
}

template <class Value> static bool compare(int operation, const Value& left, const Value& right) {
    switch (operation) {
    case '=': return left == right;
    case tokenNotEqual: return left != right;
    case '<': return left < right;
    case '>': return left > right;
    case tokenLessEqual: return left <= right;
    default: return left >= right;
    }
}

bool foldComparison(int operation, const Operand& left, const Operand& right) {
    if (isString(left.type) && isString(right.type)) return compare(operation, left.text, right.text);
    if (left.type->code == MOFA_TYPE_REAL || right.type->code == MOFA_TYPE_REAL)
        return compare(operation, ConstantAsReal(left), ConstantAsReal(right));
    return compare(operation, ConstantAsInteger(left), ConstantAsInteger(right));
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
