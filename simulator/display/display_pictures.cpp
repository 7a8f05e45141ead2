#include "simulator/display/display_pictures.h"

#include "simulator/display/write_cursor.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <vector>

namespace {

#pragma pack(push, 1)
struct PictureHeader {
    char signature[2];
    uint32_t fileSize, reserved, pixels; // place of the lowest row
    uint32_t headerSize, width, height;  // rows from top to bottom have a negative height
    uint16_t planes, bitsPerPixel;
    uint32_t compression, pixelsSize, columnsPerMeter, rowsPerMeter, colours, importantColours;
};
struct PaletteEntry {
    uint8_t blue, green, red, reserved;
};
#pragma pack(pop)

// The header's size counts from its own field on. Newer tools write longer headers, with more fields at the end.
constexpr size_t headerStart = offsetof(PictureHeader, headerSize);
uint64_t headerEnd(const PictureHeader& header) { return headerStart + uint64_t(header.headerSize); }

template <class Record> bool readRecord(const PictureReader& read, uint32_t offset, Record& record) {
    return read(offset, std::span(reinterpret_cast<uint8_t*>(&record), sizeof record));
}

bool isSupported(const PictureHeader& header) {
    bool knownDepth = header.bitsPerPixel == 1 || header.bitsPerPixel == 4 || header.bitsPerPixel == 8;
    return header.signature[0] == 'B' && header.signature[1] == 'M' && knownDepth && !header.compression &&
           headerEnd(header) >= sizeof header && header.width <= UINT16_MAX && header.height <= UINT16_MAX;
}

using Palette = std::array<Panel::Colour, 256>;

// A picture with two colours has those of the display.
bool readPalette(const Display& display, const PictureReader& read, const PictureHeader& header, Palette& palette) {
    palette[0] = widenColour(display.background);
    palette[1] = widenColour(display.foreground);
    if (header.bitsPerPixel == 1) return true;
    uint32_t most = 1u << header.bitsPerPixel, colours = header.colours ? header.colours : most;
    std::array<PaletteEntry, 256> entries;
    auto stored = std::span(entries).first(std::min(colours, most));
    if (!read(headerEnd(header), {reinterpret_cast<uint8_t*>(stored.data()), stored.size_bytes()})) return false;
    std::ranges::transform(stored, palette.begin(), [](const PaletteEntry& entry) {
        return widenColour(colourWord({entry.red, entry.green, entry.blue}));
    });
    return true;
}

}

bool ShowPicture(Display& display, const PictureReader& read, const PicturePart& part) {
    PictureHeader header;
    if (!readRecord(read, 0, header) || !isSupported(header)) return false;
    int pictureWidth = int(header.width), pictureHeight = int(header.height);
    int columns = std::min({part.mostColumns, pictureWidth - part.sourceX, display.columns() - part.x});
    int rows = std::min({part.mostRows, pictureHeight - part.sourceY, display.rows() - part.y});
    if (columns <= 0 || rows <= 0) return true;
    Palette palette;
    if (!readPalette(display, read, header, palette)) return false;

    // The lowest row comes first. Each begins at a multiple of 4 bytes.
    size_t bits = header.bitsPerPixel, rowSize = (header.width * bits + 31) / 32 * 4;
    size_t firstRow = size_t(pictureHeight - part.sourceY - rows), firstBit = size_t(part.sourceX) * bits;
    std::vector<uint8_t> pixels(size_t(rows - 1) * rowSize + (firstBit % 8 + size_t(columns) * bits + 7) / 8);
    if (!read(header.pixels + firstRow * rowSize + firstBit / 8, pixels)) return false;

    WriteCursor cursor(display.panel);
    cursor.SetWriteWindow(part.x, part.y, part.x + columns - 1, part.y + rows - 1, true);
    for (size_t row = 0; row < size_t(rows); ++row)
        for (size_t column = 0; column < size_t(columns); ++column) {
            size_t bit = row * rowSize * 8 + firstBit % 8 + column * bits;
            cursor.WritePixel(palette[pixels[bit / 8] >> (8 - bits - bit % 8) & ((1u << bits) - 1)]);
        }
    return true;
}
