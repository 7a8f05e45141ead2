#include "vexa/assistant/answers/json_reader.h"

#include "system/text.h"

#include <QByteArrayView>
#include <charconv>

namespace vexa {
namespace {

using Match = TextScanner::Match;

const JsonValue nothing;

size_t behindSign(std::string_view text, size_t at) {
    return at < text.size() && (text[at] == '+' || text[at] == '-') ? at + 1 : at;
}

// 12   -.5   +1.5e-3
std::optional<Match> number(std::string_view text) {
    size_t digits = behindSign(text, 0), end = endOfRun(text, digits, decimalDigits);
    if (text.substr(end).starts_with('.')) end = endOfRun(text, digits = end + 1, decimalDigits);
    if (end == digits) return std::nullopt;
    if (end < text.size() && text::lowerLetter(text[end]) == 'e') {
        const size_t exponent = behindSign(text, end + 1), exponentEnd = endOfRun(text, exponent, decimalDigits);
        if (exponentEnd > exponent) end = exponentEnd;
    }
    return Match{end};
}

// "a \"b\""
std::optional<Match> quoted(std::string_view text) {
    if (!text.starts_with('"')) return std::nullopt;
    for (size_t at = 1; at < text.size(); at += text[at] == '\\' ? 2 : 1)
        if (text[at] == '"') return Match{at + 1, text.substr(1, at - 1)};
    return std::nullopt;
}

// \u2019
std::optional<char32_t> takeUnit(std::string_view& text) {
    uint16_t unit = 0;
    if (!text.starts_with("\\u") || text.size() < 6 ||
        std::from_chars(&text[2], &text[2] + 4, unit, 16).ptr != &text[2] + 4)
        return std::nullopt;
    text.remove_prefix(6);
    return unit;
}

// \n   \u00e9   \ud83d\ude00
std::optional<char32_t> takeEscape(std::string_view& text) {
    constexpr std::string_view letters = "\"\\/bfnrt", meanings = "\"\\/\b\f\n\r\t";
    if (const size_t index = letters.find(text[1]); index != letters.npos) {
        text.remove_prefix(2);
        return meanings[index];
    }
    const std::optional<char32_t> first = takeUnit(text);
    if (!first || *first < 0xD800 || *first > 0xDFFF) return first;
    const char32_t second = takeUnit(text).value_or(0);
    if (*first >= 0xDC00 || second < 0xDC00 || second > 0xDFFF) return std::nullopt;
    return 0x10000 + ((*first - 0xD800) << 10) + (second - 0xDC00);
}

bool decode(std::string_view text, std::string& decoded) {
    for (size_t escape; (escape = text.find('\\')) != text.npos;) {
        decoded += text.substr(0, escape);
        text.remove_prefix(escape);
        const std::optional<char32_t> code = takeEscape(text);
        if (!code) return false;
        char bytes[4];
        decoded.append(bytes, text::encode(*code, bytes));
    }
    decoded += text;
    return true;
}

}

const JsonValue* JsonValue::Find(std::string_view key) const {
    const auto found = members.find(key);
    return found == members.end() ? nullptr : &found->second;
}

const JsonValue& JsonValue::Member(std::string_view key) const {
    const JsonValue* found = Find(key);
    return found ? *found : nothing;
}

const JsonValue& JsonValue::Element(size_t index) const { return index < Count() ? elements[index] : nothing; }

bool JsonReader::Parse() { return readContainer(root_, 1); }

bool JsonReader::readContainer(JsonValue& value, int depth) {
    if (depth > maxDepth) return false;
    if (scanner_.Test('{')) return readMembers(value, depth);
    return scanner_.Test('[') && readElements(value, depth);
}

// "a": 1, "b": 2 }
bool JsonReader::readMembers(JsonValue& object, int depth) {
    if (scanner_.Test('}')) return true;
    do {
        std::string key;
        if (!scanner_.Test(quoted) || !decode(scanner_.group(), key) || !scanner_.Test(':')) return false;
        if (!readValue(object.members[key] = {}, depth)) return false;
    } while (scanner_.Test(','));
    return scanner_.Test('}');
}

// 1, 2 ]
bool JsonReader::readElements(JsonValue& array, int depth) {
    if (scanner_.Test(']')) return true;
    do {
        if (!readValue(array.elements.emplace_back(), depth)) return false;
    } while (scanner_.Test(','));
    return scanner_.Test(']');
}

bool JsonReader::readValue(JsonValue& value, int depth) {
    if (scanner_.Test(quoted)) return decode(scanner_.group(), value.text);
    if (scanner_.Test(number))
        value.number = QByteArrayView(scanner_.lastToken()).toDouble();
    else if (scanner_.Test("true"))
        value.isTrue = true;
    else if (scanner_.Test("null"))
        value.isNull = true;
    else if (!scanner_.Test("false"))
        return readContainer(value, depth + 1);
    return true;
}

}
