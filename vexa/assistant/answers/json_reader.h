#pragma once
// Reads the replies of the search service.

#include "vexa/assistant/answers/text_scanner.h"

#include <cstdint>
#include <vector>

namespace vexa {

// A value lives in its reader's list, and what it contains lies right behind it: {"a": [1], "b": 2} is the object, "a",
// the array, 1, "b", 2. Asked for what it isn't or lacks, it answers with something empty, so lookups can be chained.
class JsonValue {
public:
    JsonValue() = default;
    JsonValue(JsonValue&&) = default; // by the list alone: a copy would have nothing behind it

    const JsonValue* Find(std::string_view key) const; // the last member of that name
    const JsonValue& Member(std::string_view key) const;
    std::vector<const JsonValue*> elements() const;
    const JsonValue& Element(size_t index) const;
    size_t Count() const { return elements().size(); }

    std::string_view text() const; // UTF-8, without escapes
    double number() const { return kind_ == Kind::number ? number_ : 0; }
    bool isTrue() const { return kind_ == Kind::yes; }
    bool isNull() const { return kind_ == Kind::null; }

private:
    friend class JsonReader;
    enum class Kind { no, yes, null, number, text, array, object };

    const JsonValue* next() const; // behind all that it contains

    Kind kind_ = Kind::no;
    uint32_t size_ = 0; // of a text in bytes, of an array or an object in values at any depth
    union {
        double number_ = 0;
        const char* text_;
    };
};

class JsonReader {
public:
    explicit JsonReader(const std::string& text);
    bool Parse();                                             // one object or array
    const JsonValue& root() const { return values_.front(); } // after a parse that succeeded

private:
    JsonValue& add(JsonValue::Kind kind);
    bool readContainer(int depth);
    bool readMembers(int depth);
    bool readElements(int depth);
    bool readValue(int depth);
    bool addText(std::string_view escaped);

    std::string texts_; // of all strings and keys; it never has to grow, and so never moves
    TextScanner scanner_;
    std::vector<JsonValue> values_;
};

}
