#pragma once
// Reads the replies of the search service.

#include "vexa/assistant/answers/text_scanner.h"

#include <map>
#include <vector>

namespace vexa {

// Every node can hold every kind; what was not read stays empty.
struct JsonValue {
    // What is missing is an empty node, so that lookups can be chained.
    const JsonValue& Member(std::string_view key) const;
    const JsonValue& Element(size_t index) const;
    const JsonValue* Find(std::string_view key) const;
    size_t Count() const { return elements.size(); }

    std::vector<JsonValue> elements;
    std::map<std::string, JsonValue, std::less<>> members;
    std::string text; // UTF-8, without escapes
    double number = 0;
    bool isTrue = false, isNull = false;
};

class JsonReader {
public:
    static constexpr int maxDepth = 200;

    explicit JsonReader(std::string text) : scanner_(std::move(text), true) {}
    bool Parse(); // one object or array
    const JsonValue& root() const { return root_; }

private:
    bool readContainer(JsonValue& value, int depth);
    bool readMembers(JsonValue& object, int depth);
    bool readElements(JsonValue& array, int depth);
    bool readValue(JsonValue& value, int depth);

    TextScanner scanner_;
    JsonValue root_;
};

}
