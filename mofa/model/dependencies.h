#pragma once
// Orders entries that depend on each other, for work that must do one before the other.

#include "mofa/model/model.h"

namespace mofa {

// Fills `order` so that each of `count` entries stands behind those it depends on; successor(entry, n) is the n-th of
// these, `none` when that is no entry, nullopt behind the last. Returns an entry that depends on itself, or `none`.
template <class Successor> Index orderByDependency(size_t count, std::vector<Index>& order, Successor&& successor) {
    enum : uint8_t { untouched, open, done };
    struct Step {
        Index entry;
        size_t next = 0;
    };
    std::vector<uint8_t> states(count, untouched);
    std::vector<Step> path;
    order.clear();
    order.reserve(count);
    for (Index start = 0; start < count; ++start) {
        if (states[start] != untouched) continue;
        states[start] = open;
        path.push_back({start});
        while (!path.empty()) {
            Step& step = path.back();
            std::optional<Index> next = successor(step.entry, step.next++);
            if (!next) {
                states[step.entry] = done;
                order.push_back(step.entry);
                path.pop_back();
            } else if (*next != none) {
                if (states[*next] == open) return *next;
                if (states[*next] == untouched) {
                    states[*next] = open;
                    path.push_back({*next});
                }
            }
        }
    }
    return none;
}

// The same for types, each behind those that it holds.
inline Index orderByContent(const std::vector<TypeDescription>& types, std::vector<Index>& order) {
    return orderByDependency(types.size(), order, [&](Index entry, size_t n) -> std::optional<Index> {
        const MOFA_DATA_TYPE* part = types[entry].part(n);
        if (!part) return std::nullopt;
        return hasDescription(part->m_Type) ? Index(part->m_TypeDesc) : none;
    });
}

// The same for addresses, each behind its base.
inline Index orderByBase(const std::vector<Address>& addresses, std::vector<Index>& order) {
    return orderByDependency(addresses.size(), order, [&](Index entry, size_t n) {
        return n ? std::nullopt : std::optional(addresses[entry].base);
    });
}

}
