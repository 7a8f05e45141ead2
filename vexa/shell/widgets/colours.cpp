#include "vexa/shell/widgets/colours.h"

#include "common/look/look.h"
#include "vexa/core/settings_helper.h"

#include <QPainter>

namespace vexa {

QColor toQColor(uint32_t stored) { return {int(stored & 0xFF), int(stored >> 8 & 0xFF), int(stored >> 16 & 0xFF)}; }

uint32_t toStoredColour(const QColor& colour) {
    return uint32_t(colour.red() | colour.green() << 8 | colour.blue() << 16);
}

void exchangeColour(CSettingsHelper& section, const char* name, QColor& colour) {
    int stored = int(toStoredColour(colour));
    section(name, stored);
    colour = toQColor(uint32_t(stored));
}

QIcon swatch(const QColor& colour) {
    QPixmap picture(32, 32);
    picture.fill(look::colours::line);
    QPainter(&picture).fillRect(2, 2, 28, 28, colour);
    QIcon icon(picture);
    icon.addPixmap(picture, QIcon::Selected); // which Qt would tint
    return icon;
}

}
