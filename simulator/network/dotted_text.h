#pragma once
// Addresses as the application writes them: "192.168.1.10", six numbers for a MAC address.

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

std::string DottedText(std::span<const uint8_t> bytes);
// Fills the bytes from the start and returns how many the text names; the others stay. Numbers count modulo 256, and
// anything but a digit or a dot ends the text.
size_t DottedParse(std::string_view text, std::span<uint8_t> bytes);

// The same for an IP address as a number, which network::ipText() turns back into a text.
void parseDottedIp(std::string_view text, uint32_t& ip);
