#pragma once
// Numbers as texts, the way applications read and write them.

#include <cstdint>
#include <string>
#include <string_view>

std::string integerText(uint32_t value, int base); // "FF"

// "  - 12x" is -12, "&h1F" 31, "&b101" 5; what is no number is 0.
uint32_t parseInteger(std::string_view text);

// The float's exact value, rounded to so many digits (1 to 160): "1.5" or "1.5e+000".
enum class FloatForm : uint8_t { shorter, exponent, plain };
std::string floatText(float value, FloatForm form, int digits);

// " +1.5e-3x" is 0.0015. The nearest float; beyond the largest one an infinity.
float parseFloat(std::string_view text);
