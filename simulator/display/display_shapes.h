#pragma once
// Pixels in a row, lines and rectangles.

#include "simulator/display/display.h"

// Up to 8 pixels: their count in the high byte, in the low one a bit for each that has the foreground colour.
void WritePixelRow(Display& display, uint16_t pattern, int x, int y);    // to the right, from bit 0 on
void WritePixelColumn(Display& display, uint16_t pattern, int x, int y); // downward, from bit 7 on

// Drawn with the display's pen in its foreground colour. End points belong to them.

void HorizontalLine(Display& display, int x1, int x2, int y);
void VerticalLine(Display& display, int x, int y1, int y2);
void Line(Display& display, int x1, int y1, int x2, int y2);
void Rectangle(Display& display, int x1, int y1, int x2, int y2);
void FilledRectangle(Display& display, int x1, int y1, int x2, int y2); // inside it has the background colour
