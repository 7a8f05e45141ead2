#include "vexa/assistant/answers/json_reader.h"

#include "system/text.h"

#include <QByteArrayView>
#include <algorithm>
#include <charconv>

namespace vexa {
namespace {

using Match = TextScanner::Match;

constexpr int maxNesting = 200;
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

// Never makes a text longer.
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

const JsonValue* JsonValue::next() const { return this + 1 + (kind_ == Kind::text ? 0 : size_); }

const JsonValue* JsonValue::Find(std::string_view key) const {
    if (kind_ != Kind::object) return nullptr;
    const JsonValue* found = nullptr;
    for (const JsonValue* name = this + 1; name != next(); name = name->next()->next())
        if (name->text() == key) found = name->next();
    return found;
}

const JsonValue& JsonValue::Member(std::string_view key) const {
    const JsonValue* found = Find(key);
    return found ? *found : nothing;
}

std::vector<const JsonValue*> JsonValue::elements() const {
    std::vector<const JsonValue*> all;
    if (kind_ != Kind::array) return all;
    for (const JsonValue* element = this + 1; element != next(); element = element->next())
        all.push_back(element);
    return all;
}

const JsonValue& JsonValue::Element(size_t index) const { return index < Count() ? *elements()[index] : nothing; }

std::string_view JsonValue::text() const { return kind_ == Kind::text ? std::string_view(text_, size_) : ""; }

// Every value but the first stands behind one of these signs. A list that grew would be copied again and again.
JsonReader::JsonReader(const std::string& text) : scanner_(text, true) {
    const auto signs = std::ranges::count_if(text, [](char c) { return c == '[' || c == '{' || c == ',' || c == ':'; });
    values_.reserve(size_t(signs) + 1);
    texts_.reserve(text.size());
}

bool JsonReader::Parse() { return readContainer(1); }

JsonValue& JsonReader::add(JsonValue::Kind kind) {
    values_.emplace_back().kind_ = kind;
    return values_.back();
}

bool JsonReader::readContainer(int depth) {
    if (depth > maxNesting || !(scanner_.Test('{') || scanner_.Test('['))) return false;
    const bool isObject = scanner_.lastToken() == "{";
    const size_t index = values_.size();
    add(isObject ? JsonValue::Kind::object : JsonValue::Kind::array);
    if (!(isObject ? readMembers(depth) : readElements(depth))) return false;
    values_[index].size_ = uint32_t(values_.size() - index - 1);
    return true;
}

// "a": 1, "b": 2 }
bool JsonReader::readMembers(int depth) {
    if (scanner_.Test('}')) return true;
    do {
        if (!scanner_.Test(quoted) || !addText(scanner_.group()) || !scanner_.Test(':') || !readValue(depth))
            return false;
    } while (scanner_.Test(','));
    return scanner_.Test('}');
}

// 1, 2 ]
bool JsonReader::readElements(int depth) {
    if (scanner_.Test(']')) return true;
    do {
        if (!readValue(depth)) return false;
    } while (scanner_.Test(','));
    return scanner_.Test(']');
}

bool JsonReader::readValue(int depth) {
    if (scanner_.Test(quoted)) return addText(scanner_.group());
    if (scanner_.Test(number))
        add(JsonValue::Kind::number).number_ = QByteArrayView(scanner_.lastToken()).toDouble();
    else if (scanner_.Test("true"))
        add(JsonValue::Kind::yes);
    else if (scanner_.Test("false"))
        add(JsonValue::Kind::no);
    else if (scanner_.Test("null"))
        add(JsonValue::Kind::null);
    else
        return readContainer(depth + 1);
    return true;
}

bool JsonReader::addText(std::string_view escaped) {
    const size_t start = texts_.size();
    if (!decode(escaped, texts_)) return false;
    JsonValue& value = add(JsonValue::Kind::text);
    value.text_ = texts_.data() + start;
    value.size_ = uint32_t(texts_.size() - start);
    return true;
}

}
