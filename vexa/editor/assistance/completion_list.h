#pragma once
// The names that are offered at the caret, narrowed down by what has been typed.

#include "interfaces/modra.h"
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
    // Of two with the same name the first stays.
    explicit CompletionList(std::vector<CompletionEntry> entries = {});

    int size() const { return int(visible_.size()); }
    const CompletionEntry& operator[](int row) const { return entries_[visible_[size_t(row)]]; }
    bool endsLeadingGroup(int row) const;

    // Gives the row to select. A prefix that no name begins with leaves the rows as they are.
    std::optional<int> filter(std::string_view prefix);
    const CompletionEntry* singleMatch(std::string_view prefix) const;

private:
    std::vector<size_t> matches(std::string_view prefix) const;

    std::vector<CompletionEntry> entries_; // in the order in which they are shown
    std::vector<size_t> visible_;
};

}
