#pragma once

#include <cstdint>

// No operation accepts such a float: an infinity, or all bits set.
constexpr bool FloatBytesInvalid(uint32_t bits) {
    return bits == 0xFFFFFFFF || bits >> 16 == 0x7F80 || bits >> 16 == 0xFF80;
}
