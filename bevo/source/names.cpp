#include "bevo/source/names.h"

#include "bevo/source/keywords.h"
#include "system/text.h"

#include <cstring>

// Letters that differ only in case give the same value; so do a few other characters, which only costs a comparison.
static uint32_t hashOf(std::string_view text) {
    constexpr uint64_t caseBits = 0x2020202020202020, factor = 0x9E3779B97F4A7C15;
    const auto load = [](const char* from, size_t size) {
        uint64_t bytes = 0;
        memcpy(&bytes, from, size);
        return bytes;
    };
    const char* at = text.data();
    size_t left = text.size();
    uint64_t hash = left;
    for (; left > 8; at += 8, left -= 8)
        hash = ((hash ^ (load(at, 8) | caseBits)) * factor) >> 7;
    uint64_t tail = 0;
    if (left == 8)
        tail = load(at, 8);
    else if (left >= 4)
        tail = load(at, 4) << 32 | load(at + left - 4, 4);
    else
        for (; left; --left)
            tail = tail << 8 | uint8_t(*at++);
    return uint32_t(((hash ^ (tail | caseBits)) * factor) >> 32);
}

NameTable::NameTable() : slots_(1024) {
    for (const Keyword& keyword : CKavorBasicTokenInfo::keywords())
        find(keyword.text).keyword = keyword.kind;
}

Name& NameTable::find(std::string_view text) {
    const uint32_t hash = hashOf(text);
    const size_t slot = slotOf(text, hash);
    if (slots_[slot]) return *slots_[slot];
    Name& name = names_.emplace_back();
    name.text = text;
    name.hash = hash;
    slots_[slot] = &name;
    if (names_.size() * 2 > slots_.size()) grow();
    return name;
}

Name* NameTable::findExisting(std::string_view text) const { return slots_[slotOf(text, hashOf(text))]; }

// The slot that holds the name, or the free one where it belongs.
size_t NameTable::slotOf(std::string_view text, uint32_t hash) const {
    const size_t mask = slots_.size() - 1;
    size_t slot = hash & mask;
    while (const Name* name = slots_[slot]) {
        if (name->hash == hash && (name->text == text || text::sameName(name->text, text))) break;
        slot = (slot + 1) & mask;
    }
    return slot;
}

void NameTable::grow() {
    slots_.assign(slots_.size() * 2, nullptr);
    for (Name& name : names_)
        slots_[slotOf(name.text, name.hash)] = &name;
}
