#pragma once
// The names that are offered at the caret, narrowed down by what has been typed.

#include "vexa/core/text_kinds.h"
#include "vexa/editor/items/images.h"

#include <optional>
#include <vector>

namespace vexa {

struct CompletionEntry {
    std::string name;
    CodeImage image;
    Ref<IKvSrcItem> item = nullptr; // which keeps its module alive
    bool leads = false;             // a value of the wanted type, which stands above all else
    bool keepsOrder = false;        // a member of an enumeration or a structure
};

class CompletionList {
public:
    // Of two entries with the same name the first stays. The other words have no rows, but mean something too.
    explicit CompletionList(std::vector<CompletionEntry> entries = {}, EKvLang language = EKvLang_C,
                            std::vector<std::string> otherWords = {});

    int size() const { return int(visible_.size()); }
    const CompletionEntry& operator[](int row) const { return entries_[visible_[size_t(row)]]; }
    bool endsLeadingGroup(int row) const;

    // Gives the row to select: a word that is typed out is never given up for a longer one. A prefix that no name
    // begins with leaves the rows as they are.
    std::optional<int> filter(std::string_view prefix);
    const CompletionEntry* singleMatch(std::string_view prefix) const;

private:
    std::vector<size_t> matches(std::string_view prefix) const;
    std::optional<int> rowToSelect(std::string_view prefix) const;
    bool isOtherWord(std::string_view word) const;

    EKvLang language_;
    std::vector<std::string> otherWords_;
    std::vector<CompletionEntry> entries_; // in the order in which they are shown
    std::vector<size_t> visible_;
};

}
