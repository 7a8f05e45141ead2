#include "vexa/panes/output/output_settings.h"

#include "common/look/look.h"
#include "vexa/shell/widgets/colours.h"

namespace vexa {

const std::array<OutputSettings::Slot, OutputSettings::slotCount> OutputSettings::colourSlots{{
    {"Output background", look::colours::window.rgb()},
    {"Output foreground", 0x000000},
    {"Debug messages (sys.debugprint)", 0xFDE69F},
    {"Debug messages (sys.debugprint) - secondary", 0xFEEFC2},
    {"Error messages", 0xFFC4C4},
    {"Error messages - secondary", 0xFFDDDD},
    {"Warning messages", 0xFFDE79},
    {"Warning messages - secondary", 0xFFCF3D},
    {"Compiler messages", 0xCBE7CA},
    {"Compiler messages - secondary", 0xA5E7A2},
    {"Find in files group 1", 0xD9EFFF},
    {"Find in files group 1 - secondary", 0xE8F5FF},
    {"Find in files group 2", 0xCCFFCC},
    {"Find in files group 2 - secondary", 0xE8FFE8},
}};

OutputSettings::OutputSettings() { std::ranges::transform(colourSlots, colours.begin(), &Slot::factoryColour); }

void OutputSettings::exchange(CSettingsHelper& preferences) {
    preferences("OutputShortPath", showsShortPaths);
    preferences("OutputColoring", isColoured);
    CSettingsHelper stored = preferences.subSection("Colors");
    for (size_t slot = 0; slot < slotCount; ++slot)
        exchangeColour(stored, colourSlots[slot].name, colours[slot]);
}

// Unused items are shown in the colours of matches.
QColor OutputSettings::colourOfStripe(int stripe) const {
    constexpr uint8_t slotOfStripe[stripeCount] = {2, 3, 10, 11, 12, 13, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13};
    return colours[isColoured ? size_t(slotOfStripe[stripe]) : size_t(background)];
}

}
