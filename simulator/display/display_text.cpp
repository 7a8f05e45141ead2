#include "simulator/display/display_text.h"

#include <algorithm>
#include <vector>

namespace {

// The display as the reader of a text holds it: columns run along the line, rows from line to line.
class Sheet {
public:
    // With the place of its first column and row on the display.
    Sheet(Display& display, int x, int y) : display_(display), x_(x), y_(y) {}

    void fill(int column, int row, int width, int height, uint16_t colour) {
        if (width <= 0 || height <= 0) return;
        auto [x1, y1] = place(column, row);
        auto [x2, y2] = place(column + width - 1, row + height - 1);
        display_.FillRectangle(std::min(x1, x2), std::min(y1, y2), std::abs(x2 - x1) + 1, std::abs(y2 - y1) + 1,
                               colour);
    }
    void draw(const Glyph& glyph, int column, int row) {
        for (int glyphRow = 0; glyphRow < glyph.height; ++glyphRow)
            for (int glyphColumn = 0; glyphColumn < glyph.width; ++glyphColumn) {
                auto [x, y] = place(column + glyphColumn, row + glyphRow);
                display_.SetPixel(x, y, glyph.isSet(glyphColumn, glyphRow) ? display_.foreground : display_.background);
            }
    }

private:
    std::pair<int, int> place(int column, int row) const {
        switch (display_.textOrientation) {
        case Display::leftToRight: return {x_ + column, y_ + row};
        case Display::bottomToTop: return {x_ + row, y_ - column};
        case Display::rightToLeft: return {x_ - column, y_ - row};
        default: return {x_ - row, y_ + column};
        }
    }

    Display& display_;
    int x_, y_;
};

// Calls draw(glyph, column) for each character and returns the width of all.
template <class Draw> int layOut(const Display& display, std::string_view text, Draw draw) {
    int width = 0;
    for (char character : text) {
        auto glyph = display.font.glyph(uint8_t(character));
        if (!glyph) continue;
        if (width) width += display.horizontalSpacing;
        draw(*glyph, width);
        width += glyph->width;
    }
    return width;
}

int printLine(Display& display, Sheet& sheet, std::string_view text, int column, int row) {
    return layOut(display, text, [&](const Glyph& glyph, int distance) {
        int spacing = distance ? display.horizontalSpacing : 0;
        sheet.fill(column + distance - spacing, row, spacing, glyph.height, display.background);
        sheet.draw(glyph, column + distance, row);
    });
}

constexpr char lineEnd = '`';

bool isLetterOrDigit(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9'); }

// Takes from the text what fits on a line. It ends behind a character that is no letter or digit, or within a word that
// is too long for any line; a blank there is dropped. False: not even one character fits.
bool takeLine(const Display& display, std::string_view& text, int room, std::string_view& line) {
    size_t wordStart = 0, fitting = 0;
    for (; fitting < text.size() && text[fitting] != lineEnd; ++fitting) {
        if (TextWidth(display, text.substr(0, fitting + 1)) > room) {
            size_t end = text[fitting] == ' ' ? fitting + 1 : wordStart ? wordStart : fitting;
            if (!end) return false;
            line = text.substr(0, text[end - 1] == ' ' ? end - 1 : end);
            text.remove_prefix(end);
            // Blanks before the line's own end make no other line.
            size_t next = std::min(text.find_first_not_of(' '), text.size());
            if (next == text.size() || text[next] == lineEnd) text.remove_prefix(std::min(next + 1, text.size()));
            return true;
        }
        if (!isLetterOrDigit(text[fitting])) wordStart = fitting + 1;
    }
    line = text.substr(0, fitting);
    text.remove_prefix(std::min(fitting + 1, text.size()));
    return true;
}

}

int TextWidth(const Display& display, std::string_view text) {
    return layOut(display, text, [](const Glyph&, int) {});
}

int PrintText(Display& display, std::string_view text, int x, int y) {
    Sheet sheet(display, x, y);
    return printLine(display, sheet, text, 0, 0);
}

int PrintTextArea(Display& display, std::string_view text, int x, int y, int width, int height) {
    // The sheet begins in the corner of the box where the reader begins.
    uint8_t orientation = display.textOrientation;
    bool fromRight = orientation == Display::rightToLeft || orientation == Display::topToBottom;
    bool fromBottom = orientation == Display::rightToLeft || orientation == Display::bottomToTop;
    Sheet sheet(display, fromRight ? x + width - 1 : x, fromBottom ? y + height - 1 : y);
    if (orientation == Display::bottomToTop || orientation == Display::topToBottom) std::swap(width, height);

    int lineHeight = display.font.height();
    if (!lineHeight) return 0;
    std::vector<std::string_view> lines;
    int used = 0;
    for (std::string_view line; !text.empty(); lines.push_back(line)) {
        int next = used + (lines.empty() ? 0 : display.verticalSpacing) + lineHeight;
        if (next > height || !takeLine(display, text, width, line)) break;
        used = next;
    }

    int row = (height - used) * (display.textAlignment / 3) / 2;
    for (std::string_view line : lines) {
        int lineWidth = TextWidth(display, line);
        int column = (width - lineWidth) * (display.textAlignment % 3) / 2;
        sheet.fill(0, row, column, lineHeight, display.background);
        printLine(display, sheet, line, column, row);
        sheet.fill(column + lineWidth, row, width - column - lineWidth, lineHeight, display.background);
        row += lineHeight + display.verticalSpacing;
    }
    return used;
}
