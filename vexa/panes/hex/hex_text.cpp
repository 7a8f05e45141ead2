#include "vexa/panes/hex/hex_text.h"

#include "system/text.h"

namespace vexa {

std::string hexText(std::span<const uint8_t> bytes) {
    constexpr char digits[] = "0123456789ABCDEF";
    std::string text;
    text.reserve(3 * bytes.size());
    for (const uint8_t byte : bytes)
        text += {digits[byte >> 4], digits[byte & 15], ' '};
    return text;
}

int hexDigitValue(char32_t character) {
    const size_t value =
        character < 128 ? std::string_view("0123456789abcdef").find(text::lowerLetter(char(character))) : size_t(-1);
    return int(value);
}

std::vector<uint8_t> bytesOfHexText(std::string_view text) {
    std::vector<uint8_t> bytes;
    bool wantsSecondDigit = false;
    for (const char character : text) {
        const int digit = hexDigitValue(uint8_t(character));
        if (digit < 0 && std::string_view(" \t\r\n\v\f").find(character) == std::string_view::npos) break;
        if (digit >= 0 && wantsSecondDigit) bytes.back() = uint8_t(bytes.back() << 4 | digit);
        if (digit >= 0 && !wantsSecondDigit) bytes.push_back(uint8_t(digit));
        wantsSecondDigit = digit >= 0 && !wantsSecondDigit;
    }
    return bytes;
}

}
