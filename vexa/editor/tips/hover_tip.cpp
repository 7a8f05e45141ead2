#include "vexa/editor/tips/hover_tip.h"

#include "common/look/qt_text.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

namespace vexa {

std::string plainTextAsHtml(std::string_view text) { return fromQt(toQt(text).toHtmlEscaped().replace('\n', "<br>")); }

CHoverTip& GetMainHoverTip() { return app().one<CHoverTip>(); }

CHoverTip::CHoverTip() : CHoverTip(&app().frame()) {}

CHtmlTooltip& CHoverTip::window() {
    if (!window_) window_ = new CHtmlTooltip(owner_);
    return *window_;
}

void CHoverTip::ShowText(const std::string& html, const Anchor& anchor) {
    if (html == html_) return;
    Hide();
    SetContent(html);
    setAnchor(anchor);
    window().RestartTimer(delay);
}

void CHoverTip::ShowForSourceItem(const std::string& dottedName, const std::optional<SourcePlace>& place,
                                  const LanguageDefinition& language, const Anchor& anchor) {
    if (dottedName == itemName_) return;
    Hide();
    if (const Ref<IKvSrcItem> item = GetExpressionAtPosition(dottedName, place))
        ShowText(declarationTip(*item, language, app().preferences.WatchValueFormat), anchor);
    itemName_ = dottedName;
}

bool CHoverTip::EvaluateExpression(const std::string& expression, const std::optional<SourcePlace>& place,
                                   const LanguageDefinition& language, const Anchor& anchor) {
    if (expression == expression_) return true;
    Hide();
    setAnchor(anchor);
    const bool hasStarted = value_.start(expression, place, language, [this](const std::string& html) {
        window().HideNow();
        SetContent(html);
        window().RestartTimer(delay);
    });
    if (hasStarted) expression_ = expression;
    return hasStarted;
}

void CHoverTip::ShowAt(const QRect& anchor, const std::string& html, Colours colours) {
    if (html == html_) return;
    SetContent(html, colours);
    window().SetAnchorRect(anchor);
    window().ShowSoon();
}

void CHoverTip::Hide() {
    if (window_) window_->HideNow();
    value_.cancel();
    html_ = itemName_ = expression_ = {};
}

void CHoverTip::SetContent(const std::string& html, Colours colours) {
    html_ = html;
    window().SetColors(Qt::white, QColor(colours == Colours::normal ? 0xCADAEF : 0xEFEFCA));
    window().LayOut(toQt(html));
}

void CHoverTip::setAnchor(const Anchor& anchor) {
    if (anchor)
        window().SetAnchorRect(*anchor);
    else
        window().SetAnchorPoint(QCursor::pos() + QPoint(0, 10));
}

}
