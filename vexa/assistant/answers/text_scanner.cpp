#include "vexa/assistant/answers/text_scanner.h"

#include <algorithm>

namespace vexa {

size_t endOfRun(std::string_view text, size_t from, std::string_view characters) {
    return std::min(text.find_first_not_of(characters, from), text.size());
}

bool TextScanner::Test(std::string_view literal) {
    const std::string_view rest = ahead();
    if (!rest.starts_with(literal)) return false;
    consume(rest.substr(0, literal.size()));
    return true;
}

bool TextScanner::Test(Pattern pattern) {
    const std::string_view rest = ahead();
    const std::optional<Match> match = pattern(rest);
    if (!match) return false;
    group_ = match->group;
    consume(rest.substr(0, match->length));
    return true;
}

std::string_view TextScanner::ahead() const {
    return std::string_view(text_).substr(skipsBlanks_ ? endOfRun(text_, position_, " \t\n\v\f\r") : position_);
}

// With the blanks before it.
void TextScanner::consume(std::string_view token) {
    lastToken_ = token;
    for (const size_t end = size_t(token.data() - text_.data()) + token.size(); position_ < end; ++position_) {
        const bool endsLine = text_[position_] == '\n';
        line_ += endsLine;
        column_ = endsLine ? 0 : column_ + 1;
    }
}

}
