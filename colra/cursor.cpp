#include "colra/cursor.h"

#include "system/text.h"

#include <algorithm>

namespace colra {

Cursor::Cursor(IDocument& document, int start, int length)
    : document_(document), start_(std::clamp(start, 0, document.Length())),
      line_(document.LineFromPosition(start_) - 1) {
    length = std::clamp(length, 0, document.Length() - start_);
    text_.resize(size_t(length) + lookAhead);
    styles_.resize(size_t(length));
    document.GetCharRange(text_.data(), start_, length);
    at_ = painted_ = lineStart_ = lineEnd_ = text_.data();
    end_ = at_ + length;
}

bool Cursor::nextLine() {
    if (lineEnd_ == end_) return false;
    ++line_;
    at_ = lineStart_ = lineEnd_;
    const char* last = std::find_if(at_, end_ - 1, [](char c) { return lineEnds(c); });
    lineEnd_ = last + (last[0] == '\r' && last[1] == '\n' ? 2 : 1);
    return true;
}

bool Cursor::seesInAnyCase(std::string_view text) const { return text::sameName({at_, text.size()}, text); }

bool Cursor::skipPast(std::string_view text) {
    const size_t offset = std::string_view(at_, lineEnd_).find(text);
    const bool found = offset != std::string_view::npos;
    at_ = found ? at_ + offset + text.size() : lineEnd_;
    return found;
}

std::string_view Cursor::loweredToken(size_t limit) {
    const std::string_view word = token().substr(0, limit);
    if (lowered_.size() < word.size()) lowered_.resize(word.size());
    std::ranges::transform(word, lowered_.begin(), [](char c) { return text::lowerLetter(c); });
    return {lowered_.data(), word.size()};
}

void Cursor::finish() {
    document_.StartStyling(start_);
    document_.SetStyles(int(styles_.size()), styles_.data());
}

}
