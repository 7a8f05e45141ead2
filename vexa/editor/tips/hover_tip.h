#pragma once
// Tips with a text, a declaration, or a value of the program that stands. Anchors are rectangles on the screen; without
// one the tip appears below the mouse. Asking for what is shown already does nothing.

#include "vexa/editor/items/code_items.h"
#include "vexa/editor/tips/html_tooltip.h"
#include "vexa/editor/tips/value_tip.h"

#include <QPointer>

namespace vexa {

// For what is not HTML: a message, a note, a description.
std::string plainTextAsHtml(std::string_view text);

class CHoverTip {
public:
    using Anchor = std::optional<QRect>;
    enum class Colours { normal, alternative };
    static constexpr int delay = 500; // milliseconds

    CHoverTip();
    explicit CHoverTip(QWidget* owner) : owner_(owner) {}
    ~CHoverTip() { delete window_; }

    // These three show the tip after the delay.
    void ShowText(const std::string& html, const Anchor& anchor = {});
    void ShowForSourceItem(const std::string& dottedName, const std::optional<SourcePlace>& place,
                           const LanguageDefinition& language, const Anchor& anchor = {});
    // `place` is where the expression stands in a source. False when it has no value that a tip can show.
    bool EvaluateExpression(const std::string& expression, const std::optional<SourcePlace>& place,
                            const LanguageDefinition& language, const Anchor& anchor = {});
    // At once; an evaluation goes on.
    void ShowAt(const QRect& anchor, const std::string& html, Colours colours = Colours::normal);
    void Hide();

private:
    CHtmlTooltip& window();
    void SetContent(const std::string& html, Colours colours = Colours::normal);
    void setAnchor(const Anchor& anchor);

    QWidget* const owner_;
    QPointer<CHtmlTooltip> window_; // made for the first tip
    std::string html_, itemName_, expression_;
    ValueTip value_;
};

// The one for all views of the main window.
CHoverTip& GetMainHoverTip();

}
