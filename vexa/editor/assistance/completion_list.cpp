#include "vexa/editor/assistance/completion_list.h"

#include "system/text.h"
#include "vexa/core/languages.h"

#include <unordered_set>

namespace vexa {

static bool comesBefore(const CompletionEntry& first, const CompletionEntry& second) {
    if (first.leads != second.leads) return first.leads;
    return !first.keepsOrder && (second.keepsOrder || text::compareNames(first.name, second.name) < 0);
}

CompletionList::CompletionList(std::vector<CompletionEntry> entries, EKvLang language,
                               std::vector<std::string> otherWords)
    : language_(language), otherWords_(std::move(otherWords)) {
    std::unordered_set<std::string> names;
    for (CompletionEntry& entry : entries)
        if (names.insert(entry.name).second) entries_.push_back(std::move(entry));
    std::ranges::stable_sort(entries_, comesBefore);
    visible_ = matches("");
}

bool CompletionList::endsLeadingGroup(int row) const {
    return (*this)[row].leads && row + 1 < size() && !(*this)[row + 1].leads;
}

std::vector<size_t> CompletionList::matches(std::string_view prefix) const {
    std::vector<size_t> found;
    for (size_t index = 0; index < entries_.size(); ++index)
        if (text::sameName(std::string_view(entries_[index].name).substr(0, prefix.size()), prefix))
            found.push_back(index);
    return found;
}

std::optional<int> CompletionList::filter(std::string_view prefix) {
    std::vector<size_t> found = matches(prefix);
    if (found.empty()) return {};
    visible_ = std::move(found);
    return prefix.empty() ? std::nullopt : rowToSelect(prefix);
}

std::optional<int> CompletionList::rowToSelect(std::string_view prefix) const {
    const auto firstRow = [this](auto suits) -> std::optional<int> {
        const auto found = std::ranges::find_if(visible_, [&](size_t index) { return suits(entries_[index].name); });
        return found == visible_.end() ? std::nullopt : std::optional(int(found - visible_.begin()));
    };
    if (const auto same = firstRow([&](std::string_view name) { return name == prefix; })) return same;
    if (const auto same = firstRow([&](std::string_view name) { return isSameWord(language_, name, prefix); }))
        return same;
    if (isOtherWord(prefix)) return {};
    const int row = firstRow([&](std::string_view name) { return name.starts_with(prefix); }).value_or(0);
    const bool isKeyword = codeLanguageOf(language_) == EKvLang_Basic && !(*this)[row].item;
    return isKeyword && (*this)[0].leads ? 0 : row; // "mo" is the beginning of MODE_OFF rather than of "mod"
}

bool CompletionList::isOtherWord(std::string_view word) const {
    return std::ranges::any_of(otherWords_, [&](std::string_view other) { return isSameWord(language_, other, word); });
}

const CompletionEntry* CompletionList::singleMatch(std::string_view prefix) const {
    const std::vector<size_t> found = matches(prefix);
    return !prefix.empty() && found.size() == 1 && !isOtherWord(prefix) ? &entries_[found[0]] : nullptr;
}

}
