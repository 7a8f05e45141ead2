#include "vexa/editor/assistance/completion_list.h"

#include "system/text.h"

#include <unordered_set>

namespace vexa {

static bool comesBefore(const CompletionEntry& first, const CompletionEntry& second) {
    if (first.leads != second.leads) return first.leads;
    return !first.keepsOrder && (second.keepsOrder || text::compareNames(first.name, second.name) < 0);
}

CompletionList::CompletionList(std::vector<CompletionEntry> entries) {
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
    if (prefix.empty()) return {};
    for (int row = 0; row < size(); ++row)
        if ((*this)[row].name.starts_with(prefix)) return row;
    return 0;
}

const CompletionEntry* CompletionList::singleMatch(std::string_view prefix) const {
    const std::vector<size_t> found = matches(prefix);
    return !prefix.empty() && found.size() == 1 ? &entries_[found[0]] : nullptr;
}

}
