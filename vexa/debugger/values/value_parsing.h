#pragma once
// From what the user types to the bytes that the device stores. The buffer comes with the present value, and stays as
// it is when the text is refused.

#include "interfaces/modra.h"

#include <vector>

namespace vexa {

// "-5", "0x1F", "&h1f", "&b101", "true", "2.5", or the characters of a string. A number ends where its digits do, so
// "21 (&h0015)" is 21, and is cut to the buffer's size.
bool ParseValueForType(std::string_view text, IKvType& type, std::vector<BYTE>& buffer);

// 'A' or `A`
bool ParseCharLiteralValue(std::string_view text, IKvType& type, std::vector<BYTE>& buffer);

// Keeps the buffer's capacity byte.
void storeString(std::span<const BYTE> characters, size_t capacity, std::vector<BYTE>& buffer);

}
