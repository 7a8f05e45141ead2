#include "simulator/network/dotted_text.h"

#include <array>

std::string DottedText(std::span<const uint8_t> bytes) {
    std::string text;
    for (uint8_t byte : bytes)
        text += (text.empty() ? "" : ".") + std::to_string(byte);
    return text;
}

size_t DottedParse(std::string_view text, std::span<uint8_t> bytes) {
    size_t count = 0;
    uint8_t number = 0;
    bool inNumber = false;
    for (char c : text) {
        if (count == bytes.size()) return count;
        if (c >= '0' && c <= '9') {
            number = uint8_t(number * 10 + c - '0');
            inNumber = true;
        } else if (c == '.') {
            bytes[count++] = number;
            number = 0;
            inNumber = false;
        } else {
            break;
        }
    }
    if (inNumber && count < bytes.size()) bytes[count++] = number;
    return count;
}

void parseDottedIp(std::string_view text, uint32_t& ip) {
    std::array<uint8_t, 4> bytes{uint8_t(ip >> 24), uint8_t(ip >> 16), uint8_t(ip >> 8), uint8_t(ip)};
    DottedParse(text, bytes);
    ip = uint32_t(bytes[0]) << 24 | uint32_t(bytes[1]) << 16 | uint32_t(bytes[2]) << 8 | bytes[3];
}
