#pragma once
// Finds entries by name, without regard to case.

#include "mofa/model/model.h"
#include "system/text.h"

namespace mofa {

struct NameHash {
    size_t operator()(Name name) const {
        uint64_t hash = 14695981039346656037u; // FNV-1a
        for (char c : name)
            hash = (hash ^ uint8_t(text::lowerLetter(c))) * 1099511628211u;
        return hash;
    }
};
struct SameName {
    bool operator()(Name a, Name b) const { return text::sameName(a, b); }
};
using NameIndex = std::unordered_map<Name, Index, NameHash, SameName>;

// The last of a few entries with a name, as in an index of them.
template <class Entries> Index findLast(const Entries& entries, Name name) {
    for (size_t i = entries.size(); i-- > 0;)
        if (text::sameName(entries[i].name, name)) return Index(i);
    return none;
}

inline Index find(const NameIndex& index, Name name) {
    auto found = index.find(name);
    return found == index.end() ? none : found->second;
}

}
