// The commands about the name at the caret. Whether they are enabled takes a parse, so they belong on no bar.

#include "system/calls.h"
#include "vexa/editor/call_tree/call_tree.h"
#include "vexa/editor/control/source_edit_ctrl.h"
#include "vexa/shell/application.h"

namespace vexa {

void CSourceEditCtrl::addCommands() {
    CommandRouter& commands = app().commands;
    const auto asks = [&](Command command, EKvCodeAssist kind, LONG flags = 0) {
        commands.on(this, command, [=, this] { RequestCodeAssist(kind, flags | ask::byCommand); });
    };
    asks(Command::quickInfoTip, EKvCodeAssist_QuickInfo);
    asks(Command::argumentTip, EKvCodeAssist_ArgumentTip);
    asks(Command::autoComplete, EKvCodeAssist_AutoComplete);
    asks(Command::autoCompleteList, EKvCodeAssist_AutoComplete, ask::alwaysList);

    const auto forItem = [&](Command command, auto suits, auto run) {
        const auto suitableItem = [=, this] {
            const Ref<IKvSrcItem> item = itemAtCaret();
            return item && suits(*item) ? item : nullptr;
        };
        const auto runOnItem = [=] {
            if (const Ref<IKvSrcItem> item = suitableItem()) run(*item);
        };
        commands.on(this, command, runOnItem).enabledIf([=] { return bool(suitableItem()); });
    };
    forItem(Command::goToDefinition, [](IKvSrcItem&) { return true; }, GoToDefinition);
    forItem(
        Command::showInBrowser, [](IKvSrcItem& item) { return app().projectBrowser->hasItem(GetQualifiedName(item)); },
        [](IKvSrcItem& item) {
            app().projectBrowser->showItem(GetQualifiedName(item), primaryPlaceOf(item).value_or(SourcePlace()).path);
        });
    forItem(
        Command::showCallTree, [](IKvSrcItem& item) { return KindOf(item) == EKvSrcItem_Function; },
        [this](IKvSrcItem& item) { showCallTree(item); });

    commands.on(this, Command::addToWatch, [this] { app().watchList->AddToWatch(expressionAtCaret(), false); })
        .byState();
}

Ref<IKvSrcItem> CSourceEditCtrl::itemAtCaret() {
    const Ref<IKvQuickInfo> answer = questions_.quickInfoAt(GetCurrentPos());
    return answer ? com::get(*answer, &IKvQuickInfo::get_SrcItem) : nullptr;
}

std::string CSourceEditCtrl::expressionAtCaret() {
    if (hasSelection()) return GetSelText();
    const Ref<IKvQuickInfo> answer = questions_.quickInfoAt(GetCurrentPos());
    return answer && com::get(*answer, &IKvQuickInfo::get_SrcItem) ? GetText(questions_.rangeOf(*answer)) : "";
}

void CSourceEditCtrl::showCallTree(IKvSrcItem& procedure) {
    const QPoint below = PointFromPosition(GetCurrentPos()) + QPoint(5, TextHeight() + 5);
    GetCallTree().Show(viewport()->mapToGlobal(below), procedure);
}

Ref<IKvFunction> CSourceEditCtrl::GetScopeAtCaret() const {
    const Ref<IKvBrowserFile> file = questions_.file();
    if (!file || !com::get(*file, &IKvBrowserFile::get_IsModuleReady)) return nullptr;
    const Ref<IKvModule> module = com::get(*file, &IKvBrowserFile::get_Module);
    if (!module) return nullptr;
    Ref<IKvScope> scope =
        com::call(*com::get(*module, &IKvModule::get_ScopeMgr), &IKvScopeMgr::FindScopeBySrcPos,
                  Bstr(com::get(*file, &IKvBrowserFile::get_FilePath)), GetCurrentLine(), GetCaretColumn());
    for (; scope; scope = com::get(*scope, &IKvScope::get_Parent))
        if (const Ref<IKvFunction> function = com::get(*scope, &IKvScope::get_Function)) return function;
    return nullptr;
}

}
