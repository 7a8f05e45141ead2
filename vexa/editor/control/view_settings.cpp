#include "vexa/editor/control/view_settings.h"

#include "common/look/look.h"
#include "common/look/qt_text.h"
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
    preferences("TabWidth", TabWidth, 1, 100);
    preferences("LineSpacing", LineSpacing, 0, 10);
    preferences("BraceSkipHighlighting", BraceSkipHighlighting);
}

CSourceViewSettings& GetSourceViewSettings() { return app().one<CSourceViewSettings>(); }

QFont editorFont() {
    const CEditorFontSettings& settings = app().preferences.font;
    return look::fixedFont(toQt(settings.EditorFont), std::clamp(settings.EditorFontSize, 2, 500));
}

// Pages go by the settings for C, whatever their code is.
const CodeAssistSettings& assistanceFor(const LanguageDefinition& language) {
    return app().preferences.codeAssist(language.kind == EKvLang_Basic ? EKvLang_Basic : EKvLang_C);
}

TextSearch::Options searchBarOptions() {
    const SearchOptions& options = app().preferences.search;
    return {options.matchCase, options.mode == SearchOptions::wholeWord};
}

}
