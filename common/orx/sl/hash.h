#pragma once
// How the keys of hash tables are hashed and compared.

#include "common/orx/sl/string.h"
#include "system/com.h"

namespace orx::sl {

// Begins with 5381 and takes 33 times the hash plus each byte, of wide units the low byte first.
template <bool ignoreCase, class C> uint32_t HashUnits(std::basic_string_view<C> text) {
    uint32_t hash = 5381;
    for (C unit : text) {
        if constexpr (ignoreCase) unit = text::lowerLetter(unit);
        hash = hash * 33 + uint8_t(unit);
        if constexpr (sizeof(C) == 2) hash = hash * 33 + uint8_t(unit >> 8);
    }
    return hash;
}

inline uint32_t HashString(std::string_view text) { return HashUnits<false>(text); }
inline uint32_t HashString(std::u16string_view text) { return HashUnits<false>(text); }
inline uint32_t HashStringIgnoreCase(std::string_view text) { return HashUnits<true>(text); }
inline uint32_t HashStringIgnoreCase(std::u16string_view text) { return HashUnits<true>(text); }

// -1, 0 or 1, without regard to the case of A to Z. Bytes count as signed, wide units as unsigned.
int CompareStringIgnoreCase(std::string_view a, std::string_view b);
inline int CompareStringIgnoreCase(std::u16string_view a, std::u16string_view b) { return text::compareNames(a, b); }

// Integers, enumerations and pointers. A `Lookup` is what a search needs of a key.
template <class Key> struct HashTraits {
    using Lookup = Key;
    static uint32_t Hash(Key key) { return uint32_t(uint64_t(key) ^ uint64_t(key) >> 32); }
    static bool Equal(Key a, Key b) { return a == b; }
};

template <> struct HashTraits<GUID> {
    using Lookup = GUID;
    static uint32_t Hash(const GUID& key) { return HashString({reinterpret_cast<const char*>(&key), sizeof key}); }
    static bool Equal(const GUID& a, const GUID& b) { return a == b; }
};

template <class Key>
    requires requires { typename Key::View; }
struct HashTraits<Key> {
    using Lookup = typename Key::View;
    static uint32_t Hash(Lookup key) { return HashString(key); }
    static bool Equal(Lookup a, Lookup b) { return a == b; }
};

template <class Key> struct IgnoreCase {
    using Lookup = typename Key::View;
    static uint32_t Hash(Lookup key) { return HashStringIgnoreCase(key); }
    static bool Equal(Lookup a, Lookup b) { return text::sameName(a, b); }
};

}
