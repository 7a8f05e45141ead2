#include "testing/devices/flash_disk_device.h"

#include <gtest/gtest.h>

namespace {

using Rows = std::vector<std::string>;
constexpr uint16_t red = 0x001F, blue = 0xF800, black = 0;

uint16_t word(int value) { return uint16_t(value); }

class DisplayTest : public testing::Test {
protected:
    FlashDiskDevice device;

    void SetUp() override {
        device.call(329, red);  // foreground
        device.call(331, blue); // background
    }
    // What the panel shows there: '#' foreground, '.' background, ' ' nothing.
    Rows shown(int x, int y, int width, int height) {
        uint32_t version = 0;
        std::vector<Panel::Colour> picture;
        device.panel.readLcd(version, picture);
        Rows rows;
        for (int row = y; row < y + height; ++row) {
            rows.emplace_back();
            for (int column = x; column < x + width; ++column) {
                Panel::Colour colour = picture[size_t(row * Panel::width + column)];
                rows.back() += colour.red ? '#' : colour.blue ? '.' : colour.green ? '?' : ' ';
            }
        }
        return rows;
    }
    void clear() {
        device.call(329, black);
        device.call(356, word(0), word(0), word(Panel::width), word(Panel::height));
        device.call(329, red);
    }
};

TEST_F(DisplayTest, ShapesCoverTheirEnds) {
    struct {
        const char* name;
        uint32_t number;
        uint8_t pen;
        std::vector<uint16_t> arguments;
        Rows rows; // from (10, 10) on
    } cases[] = {
        {"fill", 356, 3, {11, 11, 3, 2}, {"      ", " ###  ", " ###  ", "      "}},
        {"fill nothing", 356, 3, {11, 11, 0, 2}, {"      ", "      "}},
        {"horizontal", 358, 3, {15, 11, 11}, {" #####", " #####", " #####", "      "}},
        {"horizontal, even pen", 358, 2, {11, 12, 11}, {"      ", " ##   ", " ##   ", "      "}},
        {"vertical", 359, 3, {12, 13, 10}, {" ###  ", " ###  ", " ###  ", " ###  ", "      "}},
        {"rectangle", 360, 1, {15, 13, 10, 10}, {"######", "#    #", "#    #", "######"}},
        {"thick rectangle",
         360,
         2,
         {10, 10, 14, 13},
         {"###### ", "###### ", "##  ## ", "###### ", "###### ", "       "}},
        {"filled rectangle", 361, 1, {10, 10, 15, 13}, {"######", "#....#", "#....#", "######"}},
        {"small filled rectangle", 361, 3, {11, 11, 13, 12}, {"##### ", "##### ", "##### ", "##### ", "      "}},
    };
    for (auto& [name, number, pen, arguments, rows] : cases) {
        clear();
        device.call(363, pen);
        for (uint32_t i = 0; i < arguments.size(); ++i)
            device.memory.write(i * 2, arguments[i]);
        device.machine.DispatchSyscall(number);
        EXPECT_EQ(shown(10, 10, int(rows[0].size()), int(rows.size())), rows) << name;
    }
}

TEST_F(DisplayTest, LinesRunFromEndToEnd) {
    struct {
        uint8_t pen;
        uint16_t x1, y1, x2, y2;
        Rows rows; // from (10, 10) on
    } cases[] = {
        {1, 10, 10, 17, 12, {"##      ", "  ####  ", "      ##"}},
        {1, 17, 10, 10, 12, {"      ##", "  ####  ", "##      "}},
        {1, 10, 10, 12, 15, {"#  ", "#  ", " # ", " # ", "  #", "  #"}},
        {1, 11, 11, 11, 11, {"   ", " # ", "   "}},
        {3, 10, 10, 15, 15, {"###   ", "####  ", "##### ", " #####", "  ####", "   ###"}},
        {3, 11, 11, 11, 11, {"### ", "### ", "### ", "    "}},
        {3, 10, 11, 15, 11, {"######", "######", "######", "      "}},
        // A steep line that is narrower than its pen stays upright.
        {3, 11, 10, 12, 14, {"### ", "### ", "### ", "### ", "### ", "    "}},
    };
    for (auto& [pen, x1, y1, x2, y2, rows] : cases) {
        device.call(363, pen);
        for (bool turned : {false, true}) {
            clear();
            turned ? device.call(357, x2, y2, x1, y1) : device.call(357, x1, y1, x2, y2);
            EXPECT_EQ(shown(10, 10, int(rows[0].size()), int(rows.size())), rows)
                << "pen " << int(pen) << " to " << x2 << ", " << y2 << (turned ? " turned" : "");
        }
    }
}

TEST_F(DisplayTest, DrawingEndsAtTheEdges) {
    device.call(356, word(318), word(0), word(65535), word(1));
    device.call(363, uint8_t(5));
    device.call(358, word(0), word(1), word(0));
    device.call(359, word(0), word(65535), word(238));
    device.call(357, word(300), word(100), word(65535), word(65535));
    EXPECT_EQ(shown(0, 0, 4, 4), (Rows{"##  ", "##  ", "##  ", "    "}));
    EXPECT_EQ(shown(0, 236, 4, 4), (Rows{"    ", "    ", "### ", "### "}));
    EXPECT_EQ(shown(316, 0, 4, 2), (Rows{"  ##", "    "}));
    EXPECT_EQ(shown(319, 90, 1, 9), Rows(9, " "));

    clear();
    device.call(312, word(100));
    device.call(314, word(50));
    device.call(356, word(98), word(48), word(10), word(10));
    EXPECT_EQ(shown(97, 47, 5, 5), (Rows{"     ", " ##  ", " ##  ", "     ", "     "}));
}

TEST_F(DisplayTest, PixelsKeepTheirColour) {
    for (uint16_t colour : {0x001F, 0x07E0, 0xF800, 0x1234, 0xFFFF, 0}) {
        device.call(342, colour, word(5), word(6));
        EXPECT_EQ(device.result<uint16_t>(544, word(5), word(6)), colour);
    }
    device.call(342, red, word(5), word(6));
    EXPECT_EQ(device.panel.GetLcdPixel(5, 6), (Panel::Colour{255, 0, 0}));

    clear();
    device.call(347, word(0x050B), word(10), word(10)); // 5 pixels, bit 0 first
    device.call(348, word(0x038B), word(12), word(11)); // 3 pixels, bit 7 first
    device.call(347, word(0x00FF), word(10), word(12));
    EXPECT_EQ(shown(10, 10, 6, 4), (Rows{"##.#. ", "  #   ", "  .   ", "  .   "}));
    device.call(347, word(0xFFFF), word(10), word(20));
    EXPECT_EQ(shown(10, 20, 9, 1), Rows{"######## "});
}

TEST_F(DisplayTest, SettingsAreLimitedAndSomeFixedWhileEnabled) {
    struct {
        uint32_t getter, setter;
        uint8_t set, kept;
    } cases[] = {{362, 363, 0, 1}, {332, 333, 7, 3}, {334, 335, 200, 8}, {317, 318, 9, 1}, {336, 337, 255, 255}};
    for (auto& [getter, setter, set, kept] : cases) {
        device.call(setter, set);
        EXPECT_EQ(device.result<uint8_t>(getter), kept) << setter;
    }
    device.call(312, word(1000));
    device.call(314, word(0));
    device.call(322, device.stringVariable("1,60"));
    device.call(309, uint8_t(5));
    device.call(318, uint8_t(0));
    device.call(312, word(7));
    device.call(322, device.stringVariable("3"));
    EXPECT_EQ(device.result<uint8_t>(308), 1);
    EXPECT_EQ(device.result<uint8_t>(317), 1);
    EXPECT_EQ(device.result<uint16_t>(311), 864);
    EXPECT_EQ(device.result<uint16_t>(313), 1);
    EXPECT_EQ(device.text(321), "1,56");
}

TEST_F(DisplayTest, LockedUpdatesAreShownTogether) {
    device.call(340);
    device.call(340);
    device.call(342, red, word(10), word(10));
    device.call(341);
    EXPECT_EQ(device.result<uint8_t>(343), 1);
    EXPECT_EQ(shown(10, 10, 1, 1), Rows{" "});
    device.call(341);
    EXPECT_EQ(shown(10, 10, 1, 1), Rows{"#"});
    device.call(341);
    device.call(342, blue, word(10), word(10));
    EXPECT_EQ(shown(10, 10, 1, 1), Rows{"."});

    device.call(340);
    device.call(342, red, word(10), word(10));
    device.call(309, uint8_t(1)); // switching it on ends all locks
    EXPECT_EQ(shown(10, 10, 1, 1), Rows{"#"});
}

// The letters "F", 3 pixels wide, and "i" and "j", 1 and 9 pixels wide, of a font with 5 rows.
std::string font(bool byColumns) {
    std::string rows("\x03\xE0\x80\xC0\x80\x80", 6), i("\x01\x80\x00\x80\x80\x80", 6);
    std::string wide("\x09\xFF\x80\x00\x00\x00\x00\x00\x00\x00\x80", 11);
    if (byColumns) {
        rows = std::string("\x03\xF8\xA0\x80", 4);
        i = std::string("\x01\xB8", 2);
        wide = std::string("\x09\x80\x80\x80\x80\x80\x80\x80\x80\x88", 10);
    }
    std::string file = std::string("FNT") + char(byColumns) + char(5) + std::string(9, 0) + std::string("\0\2", 2);
    file += std::string("\0F\0\1\xEE\0\0\x20", 8) + std::string("\0i\0\2\xEE\0\0\x24", 8);
    for (size_t place : {size_t(0x2C), 0x2C + rows.size(), 0x2C + rows.size() + i.size()})
        file += std::string("\xEE\0\0", 3) + char(place);
    return file + rows + i + wide;
}

class DisplayText : public DisplayTest {
protected:
    void useFont(const std::string& file) {
        device.startWith(TestImage{.code = {pcode::RET}, .files = {{"font", file}}});
        device.call(52, device.stringVariable("font"));
        device.call(323);
    }
    int print(std::string_view text, int x, int y) {
        return device.result<uint16_t>(344, device.stringVariable(text), word(x), word(y));
    }
    int printArea(std::string_view text, int x, int y, int width, int height) {
        return device.result<uint8_t>(345, device.stringVariable(text), word(x), word(y), word(width), word(height));
    }
};

TEST_F(DisplayText, EveryOrientationReadsTheSame) {
    struct {
        uint8_t orientation;
        int x, y;
        Rows rows; // from (10, 10) on
    } cases[] = {
        {0, 10, 10, {"###.#", "#....", "##..#", "#...#", "#...#"}},
        {1, 10, 14, {"#.###", ".....", "#....", "#.#..", "#####"}},
        {2, 14, 14, {"#...#", "#...#", "#..##", "....#", "#.###"}},
        {3, 14, 10, {"#####", "..#.#", "....#", ".....", "###.#"}},
    };
    for (bool byColumns : {false, true}) {
        useFont(font(byColumns));
        EXPECT_EQ(device.result<uint8_t>(324), 5);
        EXPECT_EQ(device.result<uint8_t>(326), byColumns);
        for (auto& [orientation, x, y, rows] : cases) {
            clear();
            device.call(333, orientation);
            EXPECT_EQ(print("F?i", x, y), 5); // there is no "?"
            EXPECT_EQ(shown(10, 10, 5, 5), rows) << int(orientation) << (byColumns ? " by columns" : " by rows");
            EXPECT_EQ(shown(9, 9, 7, 1), Rows{"       "});
            EXPECT_EQ(shown(9, 15, 7, 1), Rows{"       "});
        }
    }
}

TEST_F(DisplayText, WidthCountsGlyphsAndWhatLiesBetween) {
    useFont(font(false));
    device.call(337, uint8_t(4));
    struct {
        std::string_view text;
        uint16_t width;
    } cases[] = {{"", 0}, {"F", 3}, {"Fi", 8}, {"?F??i?", 8}, {"??", 0}, {"jj", 22}};
    for (auto& [text, width] : cases) {
        EXPECT_EQ(device.result<uint16_t>(346, device.stringVariable(text)), width) << text;
        EXPECT_EQ(print(text, 10, 10), width) << text;
    }
}

TEST_F(DisplayText, AreaBreaksAndAlignsLines) {
    useFont(font(true));
    struct {
        const char* name;
        std::string_view text;
        uint8_t alignment;
        int width, height, used;
        std::string lines; // where they begin: row:column
    } cases[] = {
        {"one line", "Fi", 0, 9, 12, 5, "0:0"},
        {"centred", "Fi", 4, 9, 12, 5, "3:2"},
        {"lower right", "Fi", 8, 9, 12, 5, "7:4"},
        {"at a blank", "FF FF", 0, 9, 12, 11, "0:0 6:0"},
        {"blank is dropped", "F FF", 2, 7, 12, 11, "0:4 6:0"},
        {"behind a dash", "F-FF", 0, 7, 12, 11, "0:0 6:0"},
        {"within a word", "FFFF", 0, 8, 12, 11, "0:0 6:0"},
        {"where it is told", "F`F`", 0, 20, 20, 11, "0:0 6:0"},
        {"empty line", "F``F", 0, 20, 20, 17, "0:0 12:0"},
        {"too many lines", "F`F`F", 0, 20, 16, 11, "0:0 6:0"},
        {"too low", "F", 0, 20, 4, 0, ""},
        {"too narrow", "FF", 0, 2, 20, 0, ""},
    };
    for (auto& [name, text, alignment, width, height, used, lines] : cases) {
        clear();
        device.call(335, alignment);
        EXPECT_EQ(printArea(text, 10, 10, width, height), used) << name;
        Rows rows = shown(10, 10, width, height);
        std::string found;
        for (size_t row = 0; row < rows.size(); ++row) {
            size_t column = rows[row].find('#');
            if (column == std::string::npos) continue;
            found += (found.empty() ? "" : " ") + std::to_string(row) + ":" + std::to_string(column);
            EXPECT_EQ(rows[row].find(' '), std::string::npos) << name; // the rest of the line is background
            row += 4;
        }
        EXPECT_EQ(found, lines) << name;
    }
}

// A font in which every character is one pixel.
std::string pixels() {
    constexpr char characters = 0x60, places = 0x18;
    std::string file = std::string("FNT\0\1", 5) + std::string(9, 0) + std::string("\0\1\0 \0", 5) + characters +
                       std::string(3, 0) + places;
    for (int i = 0; i < characters; ++i)
        file += std::string("\0\0\1", 3) + char(places + characters * 4);
    return file + "\1\x80";
}

TEST_F(DisplayText, BlanksBehindAFullLineMakeNoOther) {
    useFont(pixels());
    const std::pair<const char*, int> cases[] = {{"ab cd", 3},   {"ab`cd", 3}, {"ab `cd", 3}, {"ab  `cd", 3},
                                                 {"ab ``cd", 5}, {"ab ", 1},   {"ab   ", 1},  {"ab `", 1}};
    for (auto& [text, used] : cases)
        EXPECT_EQ(printArea(text, 10, 10, 3, 20), used) << text;
}

TEST_F(DisplayText, AreaKeepsItsPlaceWhenTheTextTurns) {
    useFont(font(false));
    struct {
        uint8_t orientation;
        Rows rows;
    } cases[] = {
        {0, {"###......", "#........", "##.......", "#........", "#........", "         ", "         "}},
        {1, {".....    ", ".....    ", ".....    ", ".....    ", "#....    ", "#.#..    ", "#####    "}},
        {2, {"         ", "         ", "........#", "........#", ".......##", "........#", "......###"}},
        {3, {"    #####", "    ..#.#", "    ....#", "    .....", "    .....", "    .....", "    ....."}},
    };
    for (auto& [orientation, rows] : cases) {
        clear();
        device.call(333, orientation);
        EXPECT_EQ(printArea("F", 10, 10, 9, 7), 5);
        EXPECT_EQ(shown(10, 10, 9, 7), rows) << int(orientation);
    }
}

TEST_F(DisplayText, DamagedFontsStopNothingElse) {
    std::string whole = font(false);
    for (size_t size = 0; size < whole.size(); ++size) {
        useFont(whole.substr(0, size));
        uint32_t result = device.valueVariable(uint16_t(0));
        uint8_t status = device.call(344, device.stringVariable("Fij"), word(0), word(0), result);
        EXPECT_EQ(status, size ? statusOutOfRange : statusDone) << size;
        EXPECT_EQ(printArea("Fij", 0, 0, 100, 100), 0) << size;
    }
}

// A picture of 3 x 2 pixels: the first row has the colours 1 2 1, the one below 0 1 2.
std::string bitmap(uint8_t bits, uint32_t headerSize = 40) {
    std::string file = std::string("BM") + std::string(8, 0);
    auto add = [&](uint32_t value, int size = 4) { file.append(reinterpret_cast<char*>(&value), size_t(size)); };
    uint32_t colours = bits == 1 ? 2 : 3;
    for (uint32_t value : {14 + headerSize + colours * 4, headerSize, 3u, 2u})
        add(value);
    add(1, 2);
    add(bits, 2);
    for (uint32_t value : {0u, 0u, 0u, 0u, colours, 0u})
        add(value);
    file.resize(14 + headerSize);
    add(0xFF0000);
    add(0x0000FF);
    if (colours == 3) add(0x00FF00);
    switch (bits) {
    case 1: return file + std::string("\x40\0\0\0\xA0\0\0\0", 8); // 0 1 0 below 1 0 1
    case 4: return file + std::string("\x01\x20\0\0\x12\x10\0\0", 8);
    default: return file + std::string("\0\1\2\0\1\2\1\0", 8);
    }
}

class DisplayPictures : public DisplayTest {
protected:
    int show(const std::string& file, std::array<uint16_t, 6> part = {10, 10, 0, 0, 99, 99}) {
        device.startWith(TestImage{.code = {pcode::RET}, .files = {{"picture", file}}});
        device.call(52, device.stringVariable("picture"));
        auto address = device.result<uint32_t>(61);
        auto [x, y, sourceX, sourceY, width, height] = part;
        return device.result<uint8_t>(364, address, x, y, sourceX, sourceY, width, height);
    }
};

TEST_F(DisplayPictures, EveryDepthIsShownBehindEveryHeader) {
    // Colour 0 is red, 1 blue, 2 green; with two colours they are those of the display.
    for (auto& [bits, rows] : {std::pair(1, Rows{"#.# ", ".#. "}), {4, {".?. ", "#.? "}}, {8, {".?. ", "#.? "}}}) {
        for (uint32_t headerSize : {40, 108, 124}) {
            clear();
            EXPECT_EQ(show(bitmap(uint8_t(bits), headerSize)), 0);
            EXPECT_EQ(shown(10, 10, 4, 2), rows) << bits << " " << headerSize;
        }
    }
}

TEST_F(DisplayPictures, PartIsCutToPictureAndDisplay) {
    struct {
        std::array<uint16_t, 6> part;
        int x, y;
        Rows rows;
    } cases[] = {
        {{10, 10, 1, 1, 99, 99}, 10, 10, {".? ", "   "}}, {{10, 10, 1, 0, 1, 9}, 10, 10, {"? ", ". ", "  "}},
        {{10, 10, 0, 0, 2, 1}, 10, 10, {".? ", "   "}},   {{10, 10, 3, 0, 9, 9}, 10, 10, {"  ", "  "}},
        {{319, 239, 0, 0, 9, 9}, 318, 238, {"  ", " ."}}, {{400, 10, 0, 0, 9, 9}, 318, 10, {"  ", "  "}},
    };
    for (auto& [part, x, y, rows] : cases) {
        clear();
        EXPECT_EQ(show(bitmap(4), part), 0);
        EXPECT_EQ(shown(x, y, int(rows[0].size()), int(rows.size())), rows) << part[0] << " " << part[2];
    }
}

TEST_F(DisplayPictures, OthersDrawNothing) {
    struct {
        const char* name;
        size_t place;
        char value;
    } cases[] = {{"24 bits", 28, 24},
                 {"compressed", 30, 1},
                 {"no bitmap", 0, 'b'},
                 {"header too short", 14, 12},
                 {"header beyond the end", 17, '\xFF'},
                 {"from top to bottom", 25, '\xFF'},
                 {"pixels elsewhere", 12, 15}};
    for (auto& [name, place, value] : cases) {
        std::string file = bitmap(8);
        file[place] = value;
        EXPECT_EQ(show(file), 1) << name;
        EXPECT_EQ(shown(10, 10, 3, 2), (Rows{"   ", "   "})) << name;
    }
}

TEST_F(DisplayPictures, FileOnTheFlashDiskKeepsItsPointer) {
    auto show = [&] {
        return device.result<uint8_t>(19, uint32_t(0), word(10), word(10), word(0), word(0), word(99), word(99));
    };
    EXPECT_EQ(show(), 1);
    device.format();
    FlashFiles& files = device.files;
    files.FileCreate("picture");
    files.FileOpen("picture");
    std::string file = bitmap(8);
    device.append(file.substr(0, file.size() - 1));
    EXPECT_EQ(show(), 0); // only what fills up the last row is missing
    files.FileSetSize(uint32_t(file.size() - 2));
    files.FileSetPointer(3);
    clear();
    EXPECT_EQ(show(), 1);
    EXPECT_EQ(shown(10, 10, 3, 2), (Rows{"   ", "   "}));
    EXPECT_EQ(files.pointer(), 3u);
}

}
