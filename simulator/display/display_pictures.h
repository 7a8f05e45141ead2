#pragma once
// Pictures on the display: bitmap files with 1, 4 or 8 bits for a pixel.

#include "simulator/display/display.h"

#include <functional>

// Reads bytes of the picture's file; false when there aren't as many.
using PictureReader = std::function<bool(uint64_t offset, std::span<uint8_t> bytes)>;

struct PicturePart {
    int x, y; // on the display
    int sourceX, sourceY, mostColumns, mostRows;
};

// False, with nothing drawn: the file is no such picture, or isn't whole.
bool ShowPicture(Display& display, const PictureReader& read, const PicturePart& part);
