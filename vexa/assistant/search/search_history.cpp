#include "vexa/assistant/search/search_history.h"

#include <algorithm>

namespace vexa {

constexpr size_t capacity = 5;

void SearchHistory::AddToHistory(const std::string& text) {
    if (text.empty() || std::ranges::count(texts_, text)) return;
    if (++cursor_ < texts_.size())
        texts_[cursor_] = text;
    else if (texts_.size() == capacity)
        texts_[cursor_ = 0] = text;
    else
        texts_.push_back(text);
}

std::optional<std::string> SearchHistory::StepHistory(Direction direction) {
    if (texts_.empty()) return std::nullopt;
    if (direction == back)
        cursor_ = (cursor_ ? cursor_ : texts_.size()) - 1;
    else
        cursor_ = cursor_ + 1 < texts_.size() ? cursor_ + 1 : 0;
    return texts_[cursor_];
}

}
