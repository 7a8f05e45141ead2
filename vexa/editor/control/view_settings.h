#pragma once
// What the user prefers for all editors.

#include "vexa/core/settings_helper.h"
#include "vexa/editor/text/text_search.h"

#include <QColor>
#include <QFont>
#include <array>

namespace vexa {

struct CodeAssistSettings;
struct LanguageDefinition;

struct CSourceViewSettings {
    enum Colour {
        currentLine,
        currentLineAnimation,
        searchMatches,
        lineNumbersBackground,
        lineNumbersForeground,
        nearestClosingBrace,
        unbalancedBrace,
        colourCount,
    };
    static constexpr const char* colourNames[colourCount] = {
        "Current line",
        "Current line animation",
        "Search matches",
        "Line numbers background",
        "Line numbers foreground",
        "Nearest closing brace",
        "Unbalanced brace",
    };

    std::array<QColor, colourCount> Colors{
        {{247, 247, 247}, {255, 207, 67}, {0, 255, 0}, {255, 255, 255}, {43, 145, 175}, {255, 193, 6}, {255, 0, 0}}};
    bool HighlightCurrentLine = true;
    bool IdenticalWordHighlighting = true;
    bool LineNumbers = true;
    bool BraceCompletion = true;
    int IndentGuides = 0; // the component's mode
    int TabWidth = 4;
    int LineSpacing = 0; // pixels above and below each line
    bool BraceSkipHighlighting = false;

    void exchange(CSettingsHelper& preferences);
};

CSourceViewSettings& GetSourceViewSettings();

QFont editorFont();
const CodeAssistSettings& assistanceFor(const LanguageDefinition& language);
TextSearch::Options searchBarOptions();

}
