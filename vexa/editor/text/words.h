#pragma once
// Words are made of underscores and of the letters and digits of every alphabet.

#include "vexa/editor/text/text_range.h"

#include <string>

namespace vexa {

// The length in bytes of the character that begins, or ends, at the position; 0 when it belongs to no word.
int wordCharacterAt(std::string_view text, int position);
int wordCharacterBefore(std::string_view text, int position);

TextRange wordAround(std::string_view text, int position); // empty between two other characters

// "ser.baudrate", when the character before the column is part of it.
std::string DottedWordAt(std::string_view line, int column);

}
