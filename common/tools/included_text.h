#pragma once

#include <cstdint>

// What a compiler or parser has included so far. Headers that include each other twice would never end, and fill the
// memory.
class IncludedText {
public:
    static constexpr char complaint[] = "files are included without end";

    void add(uint64_t bytes) { sum_ += bytes + perFile; }
    bool isEndless() const { return sum_ > most; } // more than the source of any image

private:
    static constexpr uint64_t most = 64 << 20, perFile = 4 << 10; // empty files count too
    uint64_t sum_ = 0;
};
