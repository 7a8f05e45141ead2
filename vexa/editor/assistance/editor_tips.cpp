#include "vexa/editor/assistance/editor_tips.h"

#include "system/properties.h"
#include "vexa/editor/tips/hover_tip.h"
#include "vexa/shell/application.h"

#include <QApplication>

namespace vexa {

EditorTips::EditorTips(CSourceEditCtrlBase& editor, Questions& questions) : editor_(editor), questions_(questions) {
    timer_.setSingleShot(true);
    timer_.callOnTimeout([this] { QApplication::activePopupWidget() ? hide() : show(); });
}

void EditorTips::ShowQuickInfo(IKvQuickInfo* answer, bool atOnce) {
    cancelAll();
    if (!answer) return;
    const TextRange range = questions_.rangeOf(*answer);
    if (showValue(*answer, range))
        tip_ = {.kind = Kind::quickInfo, .isImmediate = atOnce};
    else if (const std::string html = htmlOf(*answer); !html.empty())
        schedule({Kind::quickInfo, html, anchorOf(range), atOnce}, atOnce ? 0 : CHoverTip::delay);
}

bool EditorTips::showValue(IKvQuickInfo& answer, TextRange range) {
    return IsStoppedState(app().session.state()) && range.length() > 0 &&
           editor_.LineFromPosition(range.start) == editor_.LineFromPosition(range.end) &&
           GetMainHoverTip().EvaluateExpression(editor_.GetText(range),
                                                placeOf(*com::get(answer, &IKvCodeAssist::get_SrcPos)),
                                                *editor_.language(), anchorOf(range));
}

std::string EditorTips::htmlOf(IKvQuickInfo& answer) const {
    if (com::get(answer, &IKvQuickInfo::get_QuickInfoKind) == EKvQuickInfo_Text)
        return plainTextAsHtml(com::get(answer, &IKvQuickInfo::get_Text));
    const Ref<IKvSrcItem> item = com::get(answer, &IKvQuickInfo::get_SrcItem);
    return item ? declarationTip(*item, *editor_.language(), app().preferences.WatchValueFormat) : "";
}

// Below the call's parenthesis, but never over the lines of its arguments.
void EditorTips::ShowArgumentTip(IKvArgumentTip* answer, bool atOnce) {
    const Ref<IKvFunction> function = answer ? com::get(*answer, &IKvArgumentTip::get_Function) : nullptr;
    if (!function) return cancelAll();
    const int start = questions_.startOf(*answer);
    const int linesDown = std::max(0, editor_.GetCurrentLine() - editor_.LineFromPosition(start));
    const auto argument = LONG(com::get(*answer, &IKvArgumentTip::get_ArgumentIndex));
    schedule({Kind::arguments, declarationTip(*function, *editor_.language(), 0, argument),
              anchorOf({start, start}).translated(0, linesDown * editor_.TextHeight()), atOnce},
             0);
}

QRect EditorTips::anchorOf(TextRange range) const {
    const QPoint start = editor_.PointFromPosition(range.start);
    const QSize size(std::max(0, editor_.PointFromPosition(range.end).x() - start.x()), editor_.TextHeight());
    return QRect(editor_.viewport()->mapToGlobal(start), size).adjusted(0, -10, 0, 10);
}

// A tip that only changes its text stays on the screen.
void EditorTips::schedule(const Tip& tip, int delay) {
    if (tip.kind != tip_.kind || tip.anchor != tip_.anchor) cancelAll();
    tip_ = tip;
    if (delay)
        timer_.start(delay);
    else
        show();
}

void EditorTips::show() {
    GetMainHoverTip().ShowAt(tip_.anchor, tip_.html,
                             showsArguments() ? CHoverTip::Colours::alternative : CHoverTip::Colours::normal);
}

void EditorTips::hide() {
    timer_.stop();
    if (std::exchange(tip_, {}).kind != Kind::none) GetMainHoverTip().Hide();
}

void EditorTips::cancelAll() {
    questions_.cancel(EKvCodeAssist_QuickInfo);
    questions_.cancel(EKvCodeAssist_ArgumentTip);
    hide();
}

void EditorTips::cancelQuickInfo() {
    questions_.cancel(EKvCodeAssist_QuickInfo);
    if (!showsArguments()) hide();
}

}
