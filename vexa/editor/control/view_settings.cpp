#include "vexa/editor/control/view_settings.h"

#include "vexa/shell/application.h"

namespace vexa {

void CSourceViewSettings::exchange(CSettingsHelper& preferences) {
    CSettingsHelper section = preferences.subSection("Colors");
    for (size_t index = 0; index < Colors.size(); ++index) {
        QColor& colour = Colors[index];
        int stored = colour.red() | colour.green() << 8 | colour.blue() << 16;
        section(colourNames[index], stored);
        colour.setRgb(stored & 0xFF, stored >> 8 & 0xFF, stored >> 16 & 0xFF);
    }
    preferences("HighlightCurrentLine", HighlightCurrentLine);
    preferences("IdenticalWordHighlighting", IdenticalWordHighlighting);
    preferences("LineNumbers", LineNumbers);
    preferences("BraceCompletion", BraceCompletion);
    preferences("IndentGuides", IndentGuides);
    preferences("TabWidth", TabWidth);
    preferences("LineSpacing", LineSpacing);
    preferences("BraceSkipHighlighting", BraceSkipHighlighting);
}

CSourceViewSettings& GetSourceViewSettings() { return app().one<CSourceViewSettings>(); }

}
