#pragma once
// Bytes as the digits that are shown, copied and pasted.

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vexa {

std::string hexText(std::span<const uint8_t> bytes);        // "DE AD "
std::vector<uint8_t> bytesOfHexText(std::string_view text); // up to the first character that is neither digit nor space
int hexDigitValue(char32_t character);                      // or -1

}
