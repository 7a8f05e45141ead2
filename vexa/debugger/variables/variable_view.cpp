#include "vexa/debugger/variables/variable_view.h"

#include "common/look/qt_text.h"
#include "system/calls.h"
#include "vexa/debugger/values/types.h"
#include "vexa/debugger/variables/contexts.h"
#include "vexa/debugger/variables/modifying.h"
#include "vexa/editor/tips/hover_tip.h"
#include "vexa/shell/application.h"
#include "vexa/shell/bars/blink.h"
#include "vexa/shell/frame/corner_buttons.h"

namespace vexa {

VariableView::VariableView(std::unique_ptr<VariableRows> ownRows, const QString& hint)
    : CTreeListCtrl(std::move(ownRows), hint) {
    addCornerButtons(this, PreferencesPage::watch);
    auto* delay = new QTimer(this); // a step, or a pause for a debug print, would only flicker
    delay->setSingleShot(true);
    delay->callOnTimeout([this] { showAge(true); });
    app().session.stateChanged.listen(listening_, [this, delay](State) {
        rows().endStop();
        const State state = app().session.state();
        if (!isDebugging(state) || hasStopped(state)) {
            delay->stop();
            showAge(!hasStopped(state));
        } else if (!delay->isActive()) {
            delay->start(blink);
        }
    });
    // At every stop in the program's code, and when another frame is chosen.
    app().executionPoint.changed.listen(listening_, [this] {
        if (app().executionPoint.place()) refreshWhenShown();
    });
    app().preferencesChanged.listen(listening_, [this] { scheduleDelayedItemsLayout(); });
}

void VariableView::showAge(bool areOld) {
    rows().areOld = areOld;
    viewport()->update();
}

void VariableView::refreshWhenShown() {
    isRefreshDue_ = !isVisible();
    if (!isRefreshDue_ && IsStoppedState(app().session.state()) && app().database) Refresh();
}

void VariableView::showEvent(QShowEvent* event) {
    CTreeListCtrl::showEvent(event);
    if (isRefreshDue_) app().attempt([this] { refreshWhenShown(); });
}

void VariableView::activateCell(const QModelIndex& cell) {
    if (cell.column() != VariableRows::value) return CTreeListCtrl::activateCell(cell);
    if (IsStoppedState(app().session.state())) modifyValue(rows(), rows().contextAt(cell), fromQt(accessibleName()));
}

// "point" of "type point", "RED" of "3 - &h03 - RED"
static std::string nameIn(const CVariableContext& row, int column) {
    const std::string text = row.text(column);
    const bool isLastWord =
        column == VariableRows::type || (column == VariableRows::value && KindOf(row.type()) == EKvType_Enum);
    return isLastWord ? text.substr(text.rfind(' ') + 1) : text;
}

bool VariableView::showTip(const QModelIndex& cell) {
    if (!IsStoppedState(app().session.state())) return false;
    const CVariableContext& row = rows().contextAt(cell);
    const LanguageDefinition& language = app().LanguageForWatches();
    if (cell.column() == VariableRows::value && KindOf(row.type()) == EKvType_String) {
        if (row.GetData().empty()) return false;
        GetMainHoverTip().ShowText(com::call(*language.formatter, &IKvLangFormatter::Format, row.type(),
                                             Bstr(row.name()), Bstr(row.valueText(EKvFormat_Html)), EKvFormat_Tooltip));
        return true;
    }
    std::optional<SourcePlace> place;
    if (const auto& stop = app().executionPoint.place(); stop && stop->line)
        place = SourcePlace{stop->line->path, stop->line->line};
    GetMainHoverTip().ShowForSourceItem(nameIn(row, cell.column()), place, language);
    return true;
}

}
