#pragma once
// Margins, header and footer of printed pages.

#include "vexa/core/settings_helper.h"

#include <array>

namespace vexa {

// A font as the settings hold it. Without a face it is the font of the windows.
struct StoredFont {
    int32_t height = 0; // in pixels at 96 to the inch, negative
    int32_t unused[3] = {};
    int32_t weight = 400; // 700 is bold
    uint8_t isItalic = 0, isUnderlined = 0, isStruckOut = 0;
    uint8_t unusedFlags[5] = {};
    char face[32] = {}; // need not end with a zero
};
static_assert(sizeof(StoredFont) == 60);

struct PageSetup {
    struct Line {
        std::string format;
        bool isOutlined = false;
        uint32_t colour = 0; // 0xBBGGRR
        StoredFont font = {};
    };
    std::array<int32_t, 4> margins{12, 12, 12, 12}; // in the order of the dialog
    Line header, footer{"%f%r%p", true};

    void exchange(CSettingsHelper section);
};

struct PageHeader {
    std::string left, centre, right;
    bool operator==(const PageHeader&) const = default;
};
// "%f%r%p" puts the file's name at the left and the page's number at the right.
PageHeader FormatPageHeader(std::string_view format, std::string_view path, int page);

}
