#pragma once
// Text on the display, in its font, colours and orientation. Characters that the font doesn't have are left out.

#include "simulator/display/display.h"

#include <string_view>

int TextWidth(const Display& display, std::string_view text);

// From (x, y) on, where the first character has its upper left corner for somebody who reads it. Returns the width.
int PrintText(Display& display, std::string_view text, int x, int y);

// Broken into lines that fit the box, and aligned in it; "`" ends a line. Returns the height of all lines.
int PrintTextArea(Display& display, std::string_view text, int x, int y, int width, int height);
