#include "simulator/display/display_shapes.h"

#include <algorithm>
#include <cstdlib>

void WritePixelRow(Display& display, uint16_t pattern, int x, int y) {
    for (int i = 0; i < std::min(pattern >> 8, 8); ++i)
        display.SetPixel(x + i, y, pattern >> i & 1 ? display.foreground : display.background);
}

void WritePixelColumn(Display& display, uint16_t pattern, int x, int y) {
    for (int i = 0; i < std::min(pattern >> 8, 8); ++i)
        display.SetPixel(x, y + i, pattern >> (7 - i) & 1 ? display.foreground : display.background);
}

namespace {

// From the middle of a pen to its upper or left edge.
int halfPen(const Display& display) { return (display.penWidth - 1) / 2; }

}

void HorizontalLine(Display& display, int x1, int x2, int y) {
    display.FillRectangle(std::min(x1, x2), y - halfPen(display), std::abs(x2 - x1) + 1, display.penWidth,
                          display.foreground);
}

void VerticalLine(Display& display, int x, int y1, int y2) {
    display.FillRectangle(x - halfPen(display), std::min(y1, y2), display.penWidth, std::abs(y2 - y1) + 1,
                          display.foreground);
}

void Rectangle(Display& display, int x1, int y1, int x2, int y2) {
    int pen = display.penWidth;
    int left = std::min(x1, x2) - halfPen(display), width = std::abs(x2 - x1) + pen;
    int top = std::min(y1, y2) - halfPen(display), height = std::abs(y2 - y1) + pen;
    display.FillRectangle(left, top, width, pen, display.foreground);
    display.FillRectangle(left, top + height - pen, width, pen, display.foreground);
    display.FillRectangle(left, top, pen, height, display.foreground);
    display.FillRectangle(left + width - pen, top, pen, height, display.foreground);
}

void FilledRectangle(Display& display, int x1, int y1, int x2, int y2) {
    Rectangle(display, x1, y1, x2, y2);
    int inset = display.penWidth - halfPen(display);
    display.FillRectangle(std::min(x1, x2) + inset, std::min(y1, y2) + inset, std::abs(x2 - x1) - display.penWidth,
                          std::abs(y2 - y1) - display.penWidth, display.background);
}

namespace {

// A line is drawn by a square pen, whose upper left corner goes from one place to another. Between the line's ends is
// only so much way for it; a pen that is wider stands still in the middle.
void keepPenBetween(int& a, int& b, int pen) {
    if (std::abs(b - a) < pen - 1 || a == b)
        a = b = (a + b) / 2 - (pen - 1) / 2;
    else
        (a < b ? b : a) -= pen - 1;
}

struct Run {
    int64_t first, last;
};

// The pixels in one row of a thin line from the origin down to (dx, dy).
Run rowOfThinLine(int64_t dx, int64_t dy, int64_t row) {
    if (dx <= dy) {
        int64_t nearest = (2 * row * dx + dy) / (2 * dy);
        return {nearest, nearest};
    }
    auto beginOfRow = [&](int64_t row) { return ((2 * row - 1) * dx + 2 * dy - 1) / (2 * dy); };
    return {row ? beginOfRow(row) : 0, row == dy ? dx : beginOfRow(row + 1) - 1};
}

}

void Line(Display& display, int x1, int y1, int x2, int y2) {
    int pen = display.penWidth;
    keepPenBetween(x1, x2, pen);
    keepPenBetween(y1, y2, pen);
    if (y1 > y2) std::swap(x1, x2), std::swap(y1, y2);
    int dx = std::abs(x2 - x1), dy = y2 - y1;
    if (!dx || !dy) return display.FillRectangle(std::min(x1, x2), y1, dx + pen, dy + pen, display.foreground);

    // The pen covers a row from the moment when its lower edge reaches it until its upper edge leaves it.
    int lastRow = std::min(dy + pen, display.rows() - y1) - 1;
    for (int row = std::max(0, -y1); row <= lastRow; ++row) {
        int64_t first = rowOfThinLine(dx, dy, std::max(row - (pen - 1), 0)).first;
        int64_t last = rowOfThinLine(dx, dy, std::min(row, dy)).last;
        int64_t left = x1 < x2 ? x1 + first : x1 - last;
        display.FillRectangle(int(left), y1 + row, int(last - first) + pen, 1, display.foreground);
    }
}
