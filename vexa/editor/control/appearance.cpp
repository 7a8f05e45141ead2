// Fonts, colours and margins. All of it is set anew whenever a preference or the read-only state changes.

#include "common/look/look.h"
#include "vexa/editor/component/lexer_host.h"
#include "vexa/editor/control/colours.h"
#include "vexa/editor/control/edit_ctrl_base.h"
#include "vexa/editor/control/scroll_bar_overlay.h"
#include "vexa/editor/control/view_settings.h"

namespace vexa {

using Settings = CSourceViewSettings;

void CSourceEditCtrlBase::ApplySettings() {
    applyStyles();
    applyIndicators();
    if (isEmbedded()) return;
    const Settings& settings = GetSourceViewSettings();
    send(SCI_SETTABWIDTH, settings.TabWidth);
    send(SCI_SETEXTRAASCENT, settings.LineSpacing);
    send(SCI_SETEXTRADESCENT, settings.LineSpacing);
    send(SCI_SETINDENTATIONGUIDES, settings.IndentGuides);
    applyMargins();
    fitScrollWidth();
    highlightLastMatches();
}

void CSourceEditCtrlBase::SetReadOnlyLook(bool isReadOnly) {
    SetReadOnly(isReadOnly);
    if (std::exchange(looksReadOnly_, isReadOnly) == isReadOnly) return;
    applyStyles();
    applyMargins();
}

QColor CSourceEditCtrlBase::paper() const { return looksReadOnly_ ? look::colours::window : look::colours::paper; }

void CSourceEditCtrlBase::styleUpTo(int position) {
    if (lexer_) lexer_->styleUpTo(position);
}

TextKind CSourceEditCtrlBase::kindOfCharacterAt(int position) {
    if (!language_) return TextKind::script;
    styleUpTo(position + 1);
    return textKindOf(language_->kind, GetStyleAt(position));
}

bool CSourceEditCtrlBase::isInComment(int position) {
    const TextKind kind = kindOfCharacterAt(position);
    return kind == TextKind::lineComment || kind == TextKind::blockComment;
}

int CSourceEditCtrlBase::codeBefore(int position) {
    do
        --position;
    while (position >= 0 && (std::isspace(uint8_t(GetCharAt(position))) || isInComment(position)));
    return position;
}

void CSourceEditCtrlBase::applyStyles() {
    setStyleFont(STYLE_DEFAULT, isEmbedded() ? font() : editorFont());
    send(SCI_STYLESETBACK, STYLE_DEFAULT, paper());
    send(SCI_STYLECLEARALL);
    for (const StyleRow& row : language_ ? language_->styles : std::span<const StyleRow>()) {
        send(SCI_STYLESETFORE, row.style, QColor(row.colour));
        send(SCI_STYLESETBOLD, row.style, row.isBold);
    }

    const auto& colours = GetSourceViewSettings().Colors;
    const auto unlessGrey = [this](const QColor& colour) { return looksReadOnly_ || isEmbedded() ? paper() : colour; };
    send(SCI_STYLESETBACK, STYLE_LINENUMBER, unlessGrey(colours[Settings::lineNumbersBackground]));
    send(SCI_STYLESETFORE, STYLE_LINENUMBER, colours[Settings::lineNumbersForeground]);
    for (const int style : {STYLE_BRACELIGHT, STYLE_BRACEBAD}) {
        send(SCI_STYLESETBOLD, style, true);
        send(SCI_STYLESETBACK, style, unlessGrey(colours[Settings::currentLine]));
    }
    send(SCI_STYLESETFORE, STYLE_BRACEBAD, colours[Settings::unbalancedBrace]);
    send(SCI_STYLESETFORE, STYLE_INDENTGUIDE, look::colours::line);
    send(SCI_STYLESETBACK, margin::codeStripStyle, QColor(Qt::magenta));
}

void CSourceEditCtrlBase::applyIndicators() {
    const Settings& settings = GetSourceViewSettings();
    const auto define = [this](int which, int style, const QColor& colour) {
        send(SCI_INDICSETSTYLE, which, style);
        send(SCI_INDICSETFORE, which, colour);
    };
    define(indicator::match, INDIC_ROUNDBOX, settings.Colors[Settings::searchMatches]);
    send(SCI_INDICSETALPHA, indicator::match, 70);
    send(SCI_INDICSETOUTLINEALPHA, indicator::match, 130);
    matchMarks_->SetColour(settings.Colors[Settings::searchMatches]);
    define(indicator::definitionLink, INDIC_PLAIN, look::colours::accent);
    define(indicator::closer, settings.BraceSkipHighlighting ? INDIC_STRAIGHTBOX : INDIC_HIDDEN,
           settings.Colors[Settings::nearestClosingBrace]);
    send(SCI_INDICSETALPHA, indicator::closer, 50);
    send(SCI_INDICSETOUTLINEALPHA, indicator::closer, 255);
    define(indicator::hit, INDIC_STRAIGHTBOX, look::colours::accent);
    send(SCI_INDICSETOUTLINEALPHA, indicator::hit, 255);
    define(indicator::error, INDIC_SQUIGGLE, Qt::red);
}

void CSourceEditCtrlBase::applyMargins() {
    send(SCI_SETMARGINLEFT, 0, 8);
    send(SCI_SETMARGINTYPEN, margin::lineNumbers, SC_MARGIN_NUMBER);
    lineNumberDigits_ = 0;
    fitLineNumbers();
    if (!language_) return;

    send(SCI_SETMARGINTYPEN, margin::symbols, SC_MARGIN_SYMBOL);
    send(SCI_SETMARGINMASKN, margin::symbols, -1);
    send(SCI_SETMARGINWIDTHN, margin::symbols, 20);
    send(SCI_SETMARGINCURSORN, margin::symbols, SC_CURSORARROW);
    send(SCI_SETMARGINSENSITIVEN, margin::symbols, true);
    const QColor face = AdjustColorBrightness(look::colours::window, looksReadOnly_ ? -5 : 0);
    send(SCI_SETFOLDMARGINCOLOUR, true, face);
    send(SCI_SETFOLDMARGINHICOLOUR, true, face);

    send(SCI_SETMARGINTYPEN, margin::codeStrip, SC_MARGIN_TEXT);
    send(SCI_SETMARGINWIDTHN, margin::codeStrip, isPage() ? 2 : 0);
}

void CSourceEditCtrlBase::fitLineNumbers() {
    const size_t digits = std::max<size_t>(std::to_string(GetLineCount()).size(), 4);
    if (isEmbedded() || std::exchange(lineNumberDigits_, digits) == digits) return;
    const std::string widest = "_" + std::string(digits, '9');
    send(SCI_SETMARGINWIDTHN, margin::lineNumbers,
         GetSourceViewSettings().LineNumbers ? send(SCI_TEXTWIDTH, STYLE_LINENUMBER, widest.c_str()) : 0);
}

}
