#pragma once

#include <QColor>
#include <QIcon>

namespace vexa {

class CSettingsHelper;

// The settings hold a colour as 0xBBGGRR.
QColor toQColor(uint32_t stored);
uint32_t toStoredColour(const QColor& colour);
void exchangeColour(CSettingsHelper& section, const char* name, QColor& colour);

QIcon swatch(const QColor& colour);

}
