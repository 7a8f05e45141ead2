#pragma once
// Lists of small numbers as settings take and show them: "16,17,20".

#include "simulator/device/syscalls.h"

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

// As many as there are, at most `most`; anything but a number and a comma ends the list. Larger numbers become
// `maximum`.
std::vector<uint8_t> parseNumberList(std::string_view text, size_t most, uint8_t maximum);

// Writes the list to the string variable whose data address is the call's first argument.
void setResultNumberList(Syscall& call, std::span<const uint8_t> numbers);
