#pragma once

#include "common/orx/sl/array.h"

namespace orx::sl {

// Finds a pattern of bytes. The window moves on by as much as its last byte allows.
class HorspoolFind {
public:
    HorspoolFind() = default;
    HorspoolFind(const void* pattern, size_t length, bool caseSensitive = true) {
        SetPattern(pattern, length, caseSensitive);
    }

    // Only A to Z have a case. Without memory the pattern is empty.
    bool SetPattern(const void* pattern, size_t length, bool caseSensitive = true);
    // The offset of the first match, or -1. An empty pattern is found nowhere.
    ptrdiff_t Find(const void* buffer, size_t size) const;

private:
    void BuildTables();
    bool Matches(const char* window) const;

    Array<char> pattern_;
    uint32_t shifts_[256] = {};
    bool caseSensitive_ = true;
};

}
