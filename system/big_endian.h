#pragma once
// Numbers with their high byte first, as members of records that come from or go to the outside.

#include <array>
#include <concepts>
#include <cstddef>
#include <cstdint>

template <std::unsigned_integral T> class Big {
public:
    Big() = default;
    Big(T value) { *this = value; }
    Big& operator=(T value) {
        for (size_t i = sizeof(T); i--; value = T(value >> 8))
            bytes_[i] = uint8_t(value);
        return *this;
    }
    operator T() const {
        T value = 0;
        for (uint8_t byte : bytes_)
            value = T(value << 8 | byte);
        return value;
    }

private:
    std::array<uint8_t, sizeof(T)> bytes_{};
};
using Big16 = Big<uint16_t>;
using Big32 = Big<uint32_t>;
