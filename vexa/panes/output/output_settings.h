#pragma once

#include "vexa/core/settings_helper.h"

#include <QColor>
#include <array>

namespace vexa {

struct OutputSettings {
    struct Slot {
        const char* name; // in the preferences, and in the settings
        QRgb factoryColour;
    };
    enum { background, foreground, slotCount = 14 };
    static const std::array<Slot, slotCount> colourSlots;

    OutputSettings();
    void exchange(CSettingsHelper& preferences);
    QColor colourOfStripe(int stripe) const;

    static constexpr int stripeCount = 16;
    bool showsShortPaths = true, isColoured = true;
    std::array<QColor, slotCount> colours;
};

}
