#pragma once
// A font: one of the application's resource files. Numbers have their high byte first, places count from its start.
//
//   .. .. .. 00 08 .. (9 bytes) ..     glyphs by rows, 8 pixels high
//   00 01                              1 range of characters:
//     00 41 00 1A  00 00 00 18         from "A" on, 26 characters, whose places begin at 0x18
//   00 00 00 80 ...                    place of "A"
//   05 20 50 88 ...                    "A": 5 pixels wide; the first row is ..#.....

#include <cstdint>
#include <optional>
#include <span>

// The first pixel of a row, or of a column, is the highest bit of its first byte.
struct Glyph {
    uint8_t width = 0, height = 0;
    bool byColumns = false;
    std::span<const uint8_t> bits;

    bool isSet(int column, int row) const {
        auto [line, place] = byColumns ? std::pair(column, row) : std::pair(row, column);
        size_t bytesOfLine = ((byColumns ? height : width) + 7u) / 8;
        return bits[size_t(line) * bytesOfLine + size_t(place / 8)] >> (7 - place % 8) & 1;
    }
};

class Font {
public:
    Font() = default; // without characters
    explicit Font(std::span<const uint8_t> file);

    uint8_t height() const { return height_; }
    uint8_t layout() const { return layout_; } // 0: by rows, 1: by columns
    // None for a character that the font doesn't have. Throws std::out_of_range when the file is damaged.
    std::optional<Glyph> glyph(uint8_t character) const;

private:
    std::span<const uint8_t> file_;
    uint8_t height_ = 0, layout_ = 0;
};
