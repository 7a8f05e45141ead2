#include "vexa/editor/control/view_settings.h"

#include "vexa/shell/application.h"
#include "vexa/shell/widgets/colours.h"

namespace vexa {

void CSourceViewSettings::exchange(CSettingsHelper& preferences) {
    CSettingsHelper section = preferences.subSection("Colors");
    for (size_t index = 0; index < Colors.size(); ++index)
        exchangeColour(section, colourNames[index], Colors[index]);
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
