#include "vexa/assistant/chat/chat_history.h"

#include "system/text.h"
#include "vexa/core/settings_helper.h"

namespace vexa {

constexpr size_t maxLines = 20;

static settings::Key historyKey() { return settingsKey("Chat History"); }
static std::string entryName(size_t index) { return text::format("entry_%d", index); }

void ChatHistory::Add(const std::string& line) {
    std::erase(lines_, line);
    lines_.insert(lines_.begin(), line);
    if (lines_.size() > maxLines) lines_.pop_back();
    cursor_ = -1;
}

std::optional<std::string> ChatHistory::Older() {
    if (cursor_ + 1 == std::ssize(lines_)) return std::nullopt;
    return lines_[size_t(++cursor_)];
}

std::optional<std::string> ChatHistory::Newer() {
    if (cursor_ < 0 || --cursor_ < 0) return std::nullopt;
    return lines_[size_t(cursor_)];
}

void ChatHistory::Load() {
    *this = {};
    while (const std::optional<std::string> line = historyKey().text(entryName(lines_.size())))
        lines_.push_back(*line);
}

void ChatHistory::Save() const {
    storeSettings([this] {
        historyKey().remove();
        for (size_t index = 0; index < lines_.size(); ++index)
            historyKey().set(entryName(index), lines_[index]);
    });
}

}
