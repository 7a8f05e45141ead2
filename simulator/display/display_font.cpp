#include "simulator/display/display_font.h"

#include "system/big_endian.h"
#include "system/bytes.h"

#include <stdexcept>

namespace {

struct FontHeader {
    uint8_t signature[3], layout, height, reserved[9];
    Big16 ranges;
};

struct CharacterRange {
    Big16 first, count;
    Big32 places;
};

constexpr uint32_t placeMask = 0xFFFFFF;

}

Font::Font(std::span<const uint8_t> file) : file_(file) {
    auto header = ByteReader(file).read<FontHeader>();
    height_ = header.height;
    layout_ = header.layout;
}

std::optional<Glyph> Font::glyph(uint8_t character) const {
    if (file_.empty()) return std::nullopt;
    ByteReader reader(file_);
    for (uint16_t ranges = reader.read<FontHeader>().ranges; ranges && !reader.failed(); --ranges) {
        auto range = reader.read<CharacterRange>();
        if (character < range.first || character - range.first >= range.count) continue;
        reader.seek((range.places & placeMask) + (character - range.first) * 4u);
        reader.seek(reader.read<Big32>() & placeMask);
        Glyph glyph{.width = reader.read<uint8_t>(), .height = height_, .byColumns = layout_ == 1, .bits = {}};
        auto [lines, length] = glyph.byColumns ? std::pair(glyph.width, height_) : std::pair(height_, glyph.width);
        glyph.bits = reader.readBytes(lines * ((length + 7u) / 8));
        if (!reader.failed()) return glyph;
    }
    if (reader.failed()) throw std::out_of_range("the font is damaged");
    return std::nullopt;
}
