#pragma once
// 32-bit arithmetic as the machine and its system calls share it.

#include "common/pcode/machine.h"

#include <cstdint>

namespace pcode {

// The flags after a comparison.
inline uint8_t compare(uint32_t a, uint32_t b) {
    return uint8_t((a == b) * flagZ | (a < b) * flagC | (int32_t(a) < int32_t(b)) * flagO);
}

// The lowest number has no positive counterpart: divided by -1 it stays what it is.
inline bool overflows(uint32_t a, uint32_t b) { return a == 0x80000000 && b == 0xFFFFFFFF; }
inline uint32_t divideSigned(uint32_t a, uint32_t b) { return overflows(a, b) ? a : uint32_t(int32_t(a) / int32_t(b)); }
inline uint32_t moduloSigned(uint32_t a, uint32_t b) { return overflows(a, b) ? 0 : uint32_t(int32_t(a) % int32_t(b)); }

// Without the fraction. The upper half of the numbers is there for unsigned results.
inline uint32_t wholePart(float value) {
    if (value >= -0x1p31f && value < 0x1p32f) return uint32_t(int64_t(value));
    return 0x80000000;
}

}
