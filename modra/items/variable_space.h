#pragma once

#include <cstdint>
#include <optional>
#include <vector>

namespace modra {

// The addresses of a function's variables: the lowest free place that is large enough is taken, without alignment.
class CKvVariableSpace {
public:
    std::optional<uint32_t> Allocate(uint32_t size);
    // What Allocate has given, once.
    void Free(uint32_t offset, uint32_t size);
    void Reset();
    uint32_t highWater() const { return highWater_; }

private:
    struct Hole {
        uint32_t start;
        uint32_t end;
    };
    std::vector<Hole> holes_; // ascending, below top_; none touches another or the top
    uint32_t top_ = 0;        // all from here on is free
    uint32_t highWater_ = 0;
};

}
