#pragma once

namespace vexa {

// Of bytes; the end is not part of it.
struct TextRange {
    int start = 0, end = 0;

    int length() const { return end - start; }
    bool operator==(const TextRange&) const = default;
};

}
