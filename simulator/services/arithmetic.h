#pragma once

#include <cstdint>

constexpr uint32_t floatNoNumber = 0xFFFFFFFF; // what 0 / 0 gives, as every operation stores it

// An operation on such a float is a fault: an infinity, or no number.
constexpr bool FloatBytesInvalid(uint32_t bits) {
    return bits == floatNoNumber || bits >> 16 == 0x7F80 || bits >> 16 == 0xFF80;
}
