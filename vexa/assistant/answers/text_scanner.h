#pragma once
// Walks a text with tests that consume what they find. One that fails consumes nothing, not even blanks.

#include <optional>
#include <string>

namespace vexa {

class TextScanner {
public:
    struct Match {
        size_t length;
        std::string_view group = {}; // the part that matters: "1F" of "0x1F"
    };
    // Says what stands at the beginning of a text.
    using Pattern = std::optional<Match> (*)(std::string_view);

    TextScanner(std::string text, bool skipsBlanks) : text_(std::move(text)), skipsBlanks_(skipsBlanks) {}
    TextScanner(const TextScanner&) = delete;
    TextScanner& operator=(const TextScanner&) = delete;

    bool Test(char character) { return Test(std::string_view(&character, 1)); }
    bool Test(std::string_view literal);
    bool Test(Pattern pattern);

    std::string_view lastToken() const { return lastToken_; }
    std::string_view group() const { return group_; } // of the last pattern that matched
    bool isAtEnd() const { return position_ == text_.size(); }
    int line() const { return line_; } // these two count from 0
    int column() const { return column_; }

private:
    std::string_view ahead() const;
    void consume(std::string_view token);

    const std::string text_;
    const bool skipsBlanks_;
    size_t position_ = 0;
    std::string_view lastToken_, group_;
    int line_ = 0, column_ = 0;
};

constexpr std::string_view decimalDigits = "0123456789", hexDigits = "0123456789abcdefABCDEF";

// Where the run of these characters that begins at `from` ends.
size_t endOfRun(std::string_view text, size_t from, std::string_view characters);

}
