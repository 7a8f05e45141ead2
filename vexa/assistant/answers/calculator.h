#pragma once
// Sums, "2*(3+4)", and conversions, "0x123 to bin".

#include "vexa/assistant/answers/text_scanner.h"

namespace vexa {

class ChatCalculator {
public:
    static std::string Evaluate(std::string_view line); // empty when the line is no calculation

private:
    using Value = std::optional<double>;

    explicit ChatCalculator(std::string_view line) : scanner_(std::string(line), true) {}
    std::string convert();
    Value sum(int depth);
    Value product(int depth);
    Value factor(int depth);
    Value ParseNumberLiteral();
    std::optional<int> ParseBaseWord();
    std::string FormatResult(Value value) const;

    TextScanner scanner_;
    int decimals_ = -1; // to show; with -1 the result is cut to a whole number
};

}
